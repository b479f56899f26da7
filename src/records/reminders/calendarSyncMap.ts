import { currentAccount, isOwn, OFFLINE, type Owned } from '@/core/session/account';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { presentId, registerIdFollower } from '@/records/queue';

/** The phone's calendar events for the next follow-ups, at most one per customer. */
export type CalendarSyncMap = Record<string, Owned & { eventId: string; at: number }>;

type CustomerId = string | number;

const stored = jsonRecord<CalendarSyncMap>('calendar_sync_map_v1', { unreadableIsEmpty: true });

/** Returns an empty map when it can't be read. */
export const getCalendarSyncMap = stored.read;

/**
 * Leaves out events of network accounts, since a backup may have given the offline edition a customer with the
 * same id.
 */
export const getOfflineCalendarSyncMap = async (): Promise<CalendarSyncMap> =>
  Object.fromEntries(Object.entries(await getCalendarSyncMap()).filter(([, event]) => isOwn(OFFLINE)(event)));

const entryOf = (map: CalendarSyncMap | null | undefined, customerId: CustomerId) => {
  const id = presentId(String(customerId));
  return map && Object.hasOwn(map, id) ? map[id] : undefined;
};

/** Returns an empty string when there is no event. */
export const eventIdOf = (map: CalendarSyncMap | null | undefined, customerId: CustomerId): string =>
  String(entryOf(map, customerId)?.eventId || '');

/** Returns when the event was written; 0 when there is none. */
export const eventTimeOf = (map: CalendarSyncMap, customerId: CustomerId): number =>
  Number(entryOf(map, customerId)?.at) || 0;

export const isSynced = (map: CalendarSyncMap | null | undefined, customerId: CustomerId): boolean =>
  eventIdOf(map, customerId) !== '';

/** A customer created on this phone gets another id later, and the event must follow. */
registerIdFollower(() =>
  stored.change((map) => {
    const ids = Object.keys(map);
    if (ids.every((id) => presentId(id) === id)) return map;
    return Object.fromEntries(ids.map((id) => [presentId(id), map[id]!]));
  }),
);

/** Returns the new map, or an empty one when it couldn't be stored. */
export async function markCalendarSynced(customerId: CustomerId, eventId: string): Promise<CalendarSyncMap> {
  const id = presentId(String(customerId));
  try {
    const account = await currentAccount();
    return await stored.change((all) => ({
      ...all,
      [id]: { eventId: String(eventId ?? ''), at: Date.now(), account },
    }));
  } catch {
    return {};
  }
}

/** Returns the new map, or an empty one when it couldn't be stored. */
export async function clearCalendarSync(customerId: CustomerId): Promise<CalendarSyncMap> {
  const id = presentId(String(customerId));
  try {
    return await stored.change(({ [id]: _, ...others }) => others);
  } catch {
    return {};
  }
}

/**
 * Changes both customers in one write, so that no event ever belongs to two. Throws when it can't be stored.
 */
export async function moveCalendarSync(fromId: CustomerId, toId: CustomerId): Promise<void> {
  const [from, to] = [fromId, toId].map((id) => presentId(String(id))) as [string, string];
  await stored.change((all) => {
    const { [from]: event, ...others } = all;
    return event ? { ...others, [to]: event } : all;
  });
}
