import { delay, newestLoad } from '@/core/lib/async';
import { isNetworkMode } from '@/core/session/connectionMode';
import { userPhone } from '@/core/session/signedIn';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { type FuelRecord, type FuelSettings, readFuelRecords } from '@/records/driving';
import { cacheApiResponse, getCachedResponse } from '@/records/older/offlineCache';
import { signedInAccount } from '@/records/queue';

/**
 * All trips as they were last read: in memory, so that one opens at once, and on the phone for when the next read
 * fails. Either serves only the edition and account that read them.
 */
export interface TripLog {
  reader: string;
  records: readonly FuelRecord[];
  /** What they were summed with, where those were the store's own. */
  settings?: FuelSettings;
}

const CACHE = 'fuel_cost_records';
const DRAWN_AFTER_MS = 300;

let last: TripLog | null = null;
const reads = newestLoad();

registerMemoryCache(() => {
  reads.stop();
  last = null;
});

const presentReader = async (): Promise<string> =>
  (await isNetworkMode()) ? `network ${await signedInAccount()}` : `offline ${await userPhone.read()}`;

/** Fails unless the log could be read whole. */
export async function readLog(): Promise<TripLog> {
  const isNewest = reads.start();
  const log = { reader: await presentReader(), records: await readFuelRecords() };
  if (isNewest()) last = log;
  return log;
}

/** After the screen is drawn, and without the trips' changes, which are most of a log's size. */
export async function cacheLog({ records, ...log }: TripLog): Promise<void> {
  await delay(DRAWN_AFTER_MS);
  // Signed out or wiped meanwhile.
  if (!last) return;
  await cacheApiResponse(CACHE, {
    ...log,
    records: records.map((trip) => ({ ...trip, change_history: undefined })),
  });
}

export async function recallLog(): Promise<TripLog | null> {
  const reader = await presentReader();
  const stored = await getCachedResponse<TripLog>(CACHE);
  const cached = stored?.reader === reader && Array.isArray(stored.records) ? stored : null;
  last = last?.reader === reader ? { ...cached, ...last } : cached;
  return last;
}

export const findTrip = (log: TripLog | null, id: string): FuelRecord | undefined =>
  log?.records.find((trip) => String(trip.id) === id);

export const recallTrip = async (id: string): Promise<FuelRecord | undefined> =>
  (await presentReader()) === last?.reader ? findTrip(last, id) : undefined;

/** A trip was added, changed or (null) deleted: that holds also when the next read is slow or fails. */
export function noteTrip(id: string, trip: FuelRecord | null): void {
  reads.stop();
  if (!last) return;
  const at = last.records.findIndex((other) => String(other.id) === String(id));
  const records = last.records.toSpliced(Math.max(0, at), at < 0 ? 0 : 1, ...(trip ? [trip] : []));
  last = { ...last, records };
}
