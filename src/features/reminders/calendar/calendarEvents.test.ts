import { expect, it, vi } from 'vitest';

import { calendarBook } from '@/platform/calendar/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { openedLinks } from '@/platform/linking/index.node';
import { permissionAnswers, permissionStates } from '@/platform/permissions/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import {
  eventIdOf,
  getCalendarSyncMap,
  isSynced,
  markCalendarSynced,
} from '@/records/reminders/calendarSyncMap';

import {
  addCalendarEvent,
  type CalendarEventInput,
  requestPermissionWithFallback,
  updateCalendarEvent,
} from './calendarEvents';
import { correctFollowUpEvent, removeFollowUpEvent, syncFollowUpEvent } from './followUpEvents';

const visit: CalendarEventInput = {
  customerId: '15',
  shopSignName: '天山超市',
  contactName: '张经理',
  contactPhone: '13800138000',
  followUpDate: '2026-03-05',
  followUpTime: '9:30',
  notes: '带合同',
};
const events = () => [...calendarBook.events.values()];
const local = (date: Date) =>
  `${date.getMonth() + 1}-${date.getDate()} ${date.getHours()}:${date.getMinutes()}`;

it('creates a one-hour event with two alarms, in a calendar that supports alarms', async () => {
  const calendar = { title: '', allowsModifications: true };
  calendarBook.calendars = [
    { ...calendar, id: 'read', allowsModifications: false, allowedAlarms: [] },
    { ...calendar, id: 'mail', allowedAlarms: ['email'] },
    { ...calendar, id: 'best', allowedAlarms: ['email', 'default'] },
  ];
  const { success, eventId } = await addCalendarEvent({
    ...visit,
    followUpTime: '23:30',
    address: '人民东路',
  });
  expect(success).toBe(true);
  const event = calendarBook.events.get(eventId!)!;
  expect(event).toMatchObject({
    calendarId: 'best',
    title: '【Kelvane】拜访 - 天山超市',
    location: '人民东路',
    alarms: [1440, 0],
    timeZone: 'Asia/Shanghai',
    notes:
      '客户信息：\n门头名称：天山超市\n联系人：张经理\n电话：13800138000\n地址：人民东路\n备注：带合同\n\n来源：KelvaneAPP',
  });
  expect([event.startAt, event.endAt].map(local)).toEqual(['3-5 23:30', '3-6 0:30']);
  expect(await updateCalendarEvent(eventId!, visit)).toEqual({ success: true, eventId });
  expect(events().map(({ startAt }) => local(startAt))).toEqual(['3-5 9:30']);
});

it.each(['00:00', '24:00', '7:5', ''])(
  'the time %j becomes 9:00 in the calendar event',
  async (followUpTime) => {
    await addCalendarEvent({ ...visit, followUpTime });
    expect(local(events()[0]!.startAt)).toBe('3-5 9:0');
  },
);

it('says why no event could be created', async () => {
  const added = async (changes: Partial<CalendarEventInput> = {}) =>
    (await addCalendarEvent({ ...visit, ...changes })).error;
  for (const followUpDate of ['2026-02-30', '2026-3-5']) {
    expect(await added({ followUpDate })).toBe('预约日期或时间无效，请重新选择后再同步日历');
  }
  calendarBook.calendars = [];
  expect(await added()).toBe('无法找到可用日历');
  permissionStates.set('calendar', 'denied');
  expect(await added()).toBe('no_permission');
  expect(events()).toEqual([]);
});

it("keeps a customer's event until a new one is written or the old one is really gone", async () => {
  storedEntries.set('calendar_sync_map_v1', '[torn');
  const older = (await addCalendarEvent(visit)).eventId!;
  const { eventId } = await syncFollowUpEvent({ ...visit, followUpTime: '10:00' }, older);
  expect([...calendarBook.events.keys()]).toEqual([eventId]);
  expect(eventIdOf(await getCalendarSyncMap(), 15)).toBe(eventId);

  calendarBook.failure = '日历忙';
  expect(await syncFollowUpEvent(visit)).toMatchObject({ success: false });
  expect(await removeFollowUpEvent('15')).toEqual({ success: false, error: '日历忙' });
  calendarBook.failure = null;
  expect([...calendarBook.events.keys()]).toEqual([eventId]);
  expect(isSynced(await getCalendarSyncMap(), '15')).toBe(true);

  calendarBook.events.clear();
  expect(await removeFollowUpEvent('15')).toEqual({ success: true });
  expect(await getCalendarSyncMap()).toEqual({});
  expect(await markCalendarSynced('16', '')).toMatchObject({ 16: { eventId: '' } });
  expect(isSynced(await getCalendarSyncMap(), '16')).toBe(false);
});

it("updates an event's title and location until the user edits them", async () => {
  await syncFollowUpEvent(visit);
  const correct = async (changes: Partial<CalendarEventInput>) => {
    await correctFollowUpEvent({ ...visit, ...changes });
    return events()[0]!;
  };
  for (const [shopSignName, address] of [
    ['天山超市', '人民东路\n2 楼'],
    ['天山酒店', '团结路'],
  ] as const)
    expect(await correct({ shopSignName, address })).toMatchObject({
      title: `【Kelvane】拜访 - ${shopSignName}`,
      location: address,
    });

  const own = { title: '带合同去天山', location: '路口茶馆' };
  Object.assign(events()[0]!, own);
  const { notes, ...event } = await correct({ shopSignName: '天山大酒店', address: '解放路' });
  expect(event).toMatchObject(own);
  expect(notes).toMatch(/天山大酒店[^]*地址：解放路\n备注：带合同\n/);
});

it('asking for the permission ends in an answer, whatever the user does with the dialog', async () => {
  expect(await requestPermissionWithFallback()).toBe(true);
  permissionStates.set('calendar', 'undetermined');
  permissionAnswers.set('calendar', 'blocked');
  const dialog = async () => {
    const answer = requestPermissionWithFallback();
    const count = shownAlerts.length;
    await vi.waitFor(() => expect(shownAlerts.length).toBeGreaterThan(count));
    return { answer, ...shownAlerts.at(-1)! };
  };
  const left = await dialog();
  expect(left.title).toBe('需要日历权限');
  left.onDismiss!();
  expect(await left.answer).toBe(false);
  const opened = await dialog();
  opened.buttons![1]!.onPress!();
  permissionStates.set('calendar', 'granted');
  expect(await opened.answer).toBe(true);
  expect(openedLinks).toEqual(['settings:']);
});
