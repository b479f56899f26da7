import { isOwn, OFFLINE, type Owned, presentAccount } from '@/core/session/account';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { presentId, registerIdFollower } from '@/records/queue';

/** Which event of the phone's calendar belongs to a customer's next follow-up: at most one for each customer. */
export type CalendarSyncMap = Record<string, Owned & { eventId: string; at: number }>;

type CustomerId = string | number;

const stored = jsonRecord<CalendarSyncMap>('calendar_sync_map_v1', { unreadableIsEmpty: true });

/** Empty when it cannot be read. */
export const getCalendarSyncMap = stored.read;

/** Without those of accounts: a backup may have brought the offline edition a customer with the same id. */
export const getOfflineCalendarSyncMap = async (): Promise<CalendarSyncMap> =>
  Object.fromEntries(Object.entries(await getCalendarSyncMap()).filter(([, event]) => isOwn(OFFLINE)(event)));

const entryOf = (map: CalendarSyncMap | null | undefined, customerId: CustomerId) => {
  const id = presentId(String(customerId));
  return map && Object.hasOwn(map, id) ? map[id] : undefined;
};

/** The empty text when none is recorded. */
export const eventIdOf = (map: CalendarSyncMap | null | undefined, customerId: CustomerId): string =>
  String(entryOf(map, customerId)?.eventId || '');

/** When the event was written; 0 when none is recorded. */
export const eventTimeOf = (map: CalendarSyncMap, customerId: CustomerId): number =>
  Number(entryOf(map, customerId)?.at) || 0;

export const isSynced = (map: CalendarSyncMap | null | undefined, customerId: CustomerId): boolean =>
  eventIdOf(map, customerId) !== '';

/** A customer that was new on this phone gets another id later; its event goes with it. */
registerIdFollower(() =>
  stored.change((map) => {
    const ids = Object.keys(map);
    if (ids.every((id) => presentId(id) === id)) return map;
    return Object.fromEntries(ids.map((id) => [presentId(id), map[id]!]));
  }),
);

/** Answers the new map, an empty one when it could not be stored. */
export async function markCalendarSynced(customerId: CustomerId, eventId: string): Promise<CalendarSyncMap> {
  const id = presentId(String(customerId));
  try {
    const account = await presentAccount();
    return await stored.change((all) => ({
      ...all,
      [id]: { eventId: String(eventId ?? ''), at: Date.now(), account },
    }));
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

/** In one write, so that no event ever belongs to two customers. Fails when it could not be stored. */
export async function moveCalendarSync(fromId: CustomerId, toId: CustomerId): Promise<void> {
  const [from, to] = [fromId, toId].map((id) => presentId(String(id))) as [string, string];
  await stored.change((all) => {
    const { [from]: event, ...others } = all;
    return event ? { ...others, [to]: event } : all;
  });
}
