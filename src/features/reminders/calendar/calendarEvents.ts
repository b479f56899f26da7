import { delay } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { calendar } from '@/platform/calendar';
import type { CalendarEvent, DeviceCalendar } from '@/platform/calendar/types';
import { openSystemSettings } from '@/platform/linking';
import { deleteEvent, eventStart, noteEventMoment } from '@/records/reminders';
import { showAlert } from '@/ui/dialogs';

/**
 * Planned visits in the phone's own calendar, which also reminds of them when the app isn't running. Only the
 * two plain permission functions throw; the others return an error for their callers to show.
 */

export interface CalendarEventInput {
  customerId: string;
  shopSignName: string;
  companyName?: string;
  contactName: string;
  contactPhone?: string;
  address?: string;
  /** "YYYY-MM-DD" */
  followUpDate: string;
  /** "HH:mm" */
  followUpTime: string;
  notes?: string;
  /** The customer's status or the kind of visit. */
  status?: string;
}

export interface CalendarOpResult {
  success: boolean;
  eventId?: string;
  /** Message for the user. */
  error?: string;
}

const HOUR_MS = 3_600_000;
/** When an event's alarms ring, in minutes before its start. */
const ALARMS = [1440, 0];
/** Time to change the permission on the settings page before it is looked at again. */
const SETTINGS_MS = 2000;

const optional = (label: string, value?: string) => (value ? [`${label}：${value}`] : []);

const aboutCustomer = (event: CalendarEventInput): string =>
  [
    '客户信息：',
    `门头名称：${event.shopSignName || ''}`,
    ...optional('工商全称', event.companyName),
    `联系人：${event.contactName || ''}`,
    ...optional('电话', event.contactPhone),
    ...optional('地址', event.address),
  ].join('\n');
/** Matches the part of the notes about the customer, and captures name and address. */
const ABOUT_CUSTOMER = /^客户信息：\n门头名称：(.*)[^]*?(?:\n地址：([^]*?))?(?=\n(?:状态：|备注：|\n))/;

const notesOf = (event: CalendarEventInput): string =>
  [
    aboutCustomer(event),
    ...optional('状态', event.status),
    ...optional('备注', event.notes),
    '',
    '来源：KelvaneAPP',
  ].join('\n');

const titleOf = (shopSignName: string): string => `【Kelvane】拜访 - ${shopSignName || ''}`;

function timeZone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone || 'Asia/Shanghai';
  } catch {
    return 'Asia/Shanghai';
  }
}

function eventFrom(input: CalendarEventInput): CalendarEvent | null {
  const startAt = eventStart(input.followUpDate, input.followUpTime);
  return (
    startAt && {
      title: titleOf(input.shopSignName),
      notes: notesOf(input),
      location: input.address || '',
      startAt,
      endAt: new Date(startAt.getTime() + HOUR_MS),
      timeZone: timeZone(),
      alarms: ALARMS,
    }
  );
}

const remindsHere = ({ allowsModifications, allowedAlarms }: DeviceCalendar): boolean =>
  allowsModifications &&
  (allowedAlarms.length === 0 || allowedAlarms.some((kind) => kind === 'alert' || kind === 'default'));

/**
 * Returns the calendar to write to. If all are read-only it returns one of them, as its error tells the user
 * more than no calendar at all.
 */
async function getDefaultCalendarId(): Promise<string | undefined> {
  const calendars = await calendar.calendars().catch(() => []);
  const chosen =
    calendars.find(remindsHere) ?? calendars.find((one) => one.allowsModifications) ?? calendars[0];
  return chosen?.id;
}

/**
 * Runs a calendar operation and returns its result. A text returned by `work` is the reason why it wasn't done.
 */
async function resultOf(
  failure: string,
  work: () => Promise<string | { eventId?: string }>,
): Promise<CalendarOpResult> {
  try {
    const done = await work();
    return typeof done === 'string' ? { success: false, error: done } : { success: true, ...done };
  } catch (error) {
    return { success: false, error: reasonOf(error, failure) };
  }
}

const NO_PERMISSION = 'no_permission';
const NO_START = '预约日期或时间无效，请重新选择后再同步日历';

/** Returns whether calendar controls are shown. */
export const isNativePlatform = (): boolean => true;

/** Offered to screens; none calls it. */
export const checkCalendarPermission = (): Promise<boolean> => calendar.hasPermission();

/** Asks for the permission and returns "granted" or "denied". */
export const requestCalendarPermission = async (): Promise<string> =>
  (await calendar.askPermission()) ? 'granted' : 'denied';

/** Adds an event. Doesn't ask for the permission. */
export const addCalendarEvent = (input: CalendarEventInput): Promise<CalendarOpResult> =>
  resultOf('添加日历事件失败', async () => {
    if (!(await calendar.hasPermission())) return NO_PERMISSION;
    const calendarId = await getDefaultCalendarId();
    if (!calendarId) return '无法找到可用日历';
    const event = eventFrom(input);
    if (!event) return NO_START;
    const eventId = await calendar.createEvent(calendarId, event);
    await noteEventMoment(eventId, event.startAt);
    return { eventId };
  });

/** Offered to screens; none calls it. */
export const updateCalendarEvent = (eventId: string, input: CalendarEventInput): Promise<CalendarOpResult> =>
  resultOf('更新日历事件失败', async () => {
    if (!(await calendar.hasPermission())) return NO_PERMISSION;
    const event = eventFrom(input);
    if (!event) return NO_START;
    await calendar.updateEvent(eventId, event);
    await noteEventMoment(eventId, event.startAt);
    return { eventId };
  });

/**
 * Updates the customer's details in an event, but neither its time nor the notes on the visit. A title or place
 * that differs from the customer's details in the notes is the user's own and stays, too.
 */
export const correctCalendarEvent = (eventId: string, input: CalendarEventInput): Promise<CalendarOpResult> =>
  resultOf('更新日历事件失败', async () => {
    await calendar.rewordEvent(eventId, ({ title, location, notes }) => {
      const [, name = '', address = ''] = notes.match(ABOUT_CUSTOMER) ?? [];
      return {
        title: title === titleOf(name) ? titleOf(input.shopSignName) : title,
        location: location === address ? input.address || '' : location,
        notes: notes.replace(ABOUT_CUSTOMER, () => aboutCustomer(input)),
      };
    });
    return { eventId };
  });

/** Deletes an event. One that is gone already counts as deleted. */
export const deleteCalendarEvent = (eventId: string): Promise<CalendarOpResult> =>
  resultOf('删除日历事件失败', async () => {
    await deleteEvent(eventId);
    return {};
  });

/** Writes a new event, and deletes the old one only if that worked. */
export async function syncCalendarEvent(
  input: CalendarEventInput,
  oldEventId?: string | null,
): Promise<CalendarOpResult> {
  const added = await addCalendarEvent(input);
  if (added.success && oldEventId) await deleteCalendarEvent(oldEventId);
  return added;
}

/**
 * Adds an event after a backup was restored. Reuses one that the calendar still has, from before a
 * reinstallation or synced through its account. `known` are the events of other appointments.
 */
export async function restoreCalendarEvent(
  input: CalendarEventInput,
  known: ReadonlySet<string>,
): Promise<CalendarOpResult> {
  const event = eventFrom(input);
  const present = event ? await calendar.eventsWithin(event.startAt, event.endAt).catch(() => []) : [];
  const own = present.find(({ id, title }) => title === event?.title && !known.has(id));
  if (!event || !own) return addCalendarEvent(input);
  await noteEventMoment(own.id, event.startAt);
  return { success: true, eventId: own.id };
}

/**
 * Asks for the permission, then offers to open the system settings. Resolves however the user closes that
 * dialog.
 */
export async function requestPermissionWithFallback(): Promise<boolean> {
  if ((await calendar.hasPermission()) || (await calendar.askPermission())) return true;
  return new Promise((answer) => {
    const refuse = () => answer(false);
    const openSettings = async () => {
      try {
        await openSystemSettings();
      } catch {
        showAlert('提示', '无法打开设置页面，请手动前往系统设置开启日历权限。');
        return false;
      }
      await delay(SETTINGS_MS);
      return calendar.hasPermission().catch(() => false);
    };
    showAlert(
      '需要日历权限',
      '将预约提醒同步到手机系统日历后，即使APP未运行，也能在预约时间收到系统提醒。\n\n请前往系统设置，允许Kelvane访问您的日历。',
      [
        { text: '取消', style: 'cancel', onPress: refuse },
        { text: '打开设置', onPress: () => void openSettings().then(answer) },
      ],
      { onDismiss: refuse, onLost: refuse },
    );
  });
}
