import { jsonRecord } from '@/core/storage/jsonEntry';
import { pendingCustomers } from '@/records/customers';
import { isPendingId, presentId, registerStepRunner } from '@/records/queue';

/** Which event of the phone's calendar belongs to a customer's next follow-up: at most one for each customer. */
export type CalendarSyncMap = Record<string, { eventId: string; at: number }>;

type CustomerId = string | number;

const stored = jsonRecord<CalendarSyncMap>('calendar_sync_map_v1', { unreadableIsEmpty: true });

/** Empty when it cannot be read. */
export const getCalendarSyncMap = stored.read;

const entryOf = (map: CalendarSyncMap | null | undefined, customerId: CustomerId) => {
  const id = presentId(String(customerId));
  return map && Object.hasOwn(map, id) ? map[id] : undefined;
};

/** The empty text when none is recorded. */
export const eventIdOf = (map: CalendarSyncMap | null | undefined, customerId: CustomerId): string =>
  String(entryOf(map, customerId)?.eventId || '');

export const isSynced = (map: CalendarSyncMap | null | undefined, customerId: CustomerId): boolean =>
  eventIdOf(map, customerId) !== '';

/** A customer made without network gets another id later; its event goes with it. */
const EVENT_STEP = 'calendarEvent';

registerStepRunner(EVENT_STEP, async (customerId, { pendingId }) => {
  await stored.change((map) => {
    const { [pendingId as string]: entry, ...others } = map;
    return entry ? { ...others, [customerId]: entry } : map;
  });
});

/** Answers the new map, an empty one when it could not be stored. */
export async function markCalendarSynced(customerId: CustomerId, eventId: string): Promise<CalendarSyncMap> {
  const id = presentId(String(customerId));
  try {
    const map = await stored.change((all) => ({
      ...all,
      [id]: { eventId: String(eventId ?? ''), at: Date.now() },
    }));
    if (!isPendingId(id)) return map;
    await pendingCustomers.addStep(id, { kind: EVENT_STEP, key: id, data: { pendingId: id } });
    // It may have been sent while the map was written.
    return presentId(id) === id ? map : await markCalendarSynced(id, eventId);
  } catch {
    return {};
  }
}

/** Answers the new map, an empty one when it could not be stored. */
export async function clearCalendarSync(customerId: CustomerId): Promise<CalendarSyncMap> {
  const id = presentId(String(customerId));
  try {
    return await stored.change(({ [id]: _, ...others }) => others);
  } catch {
    return {};
  }
}
