import { delay, newestLoad } from '@/core/lib/async';
import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { hasValue } from '@/records/base/fields';
import { type FuelRecord, type FuelSettings, readFuelRecords, TRIP_CACHE } from '@/records/driving';
import { answerOrCached, forgetAnswers } from '@/records/base/answers/lateAnswers';
import { cacheApiResponse, getCachedResponse } from '@/records/older/offlineCache';

/**
 * All trips as they were last read: in memory, so that one opens at once, and on the phone for when the next read
 * fails. Either serves only the edition and account that read them.
 */
interface TripLog {
  account: string;
  records: readonly FuelRecord[];
  /** Settings used for the totals; missing when only a substitute was available. */
  settings?: FuelSettings;
  /** Whether the log was read from the phone, which doesn't store the change history of trips. */
  isSlimmed?: boolean;
}

/** Each piece is the JSON text of up to `PIECE` trips. */
type CachedLog = Omit<TripLog, 'records'> & { pieces: string[] };
const QUESTION = 'fuel trips';
const PIECE = 100;
const DRAWN_AFTER_MS = 300;

let last: TripLog | null = null;
const reads = newestLoad();
const writes = newestLoad();

registerMemoryCache(() => {
  reads.stop();
  writes.stop();
  last = null;
});

/** Reads all trips. Throws when they can't be read completely. */
async function readLog(): Promise<TripLog> {
  const isNewest = reads.start();
  const log = { account: await currentAccount(), records: await readFuelRecords() };
  if (isNewest()) last = log;
  return log;
}

/**
 * Returns the log for screens. While the backend doesn't answer, this is the cached one, and `isWhole` is
 * false. Throws when there is nothing to show.
 */
export async function readShownLog({ withChanges = false } = {}): Promise<{
  log: TripLog;
  isWhole: boolean;
}> {
  const waits = (await getAppMode()) === 'offline';
  const cached = withChanges ? () => (last?.isSlimmed ? null : last) : readCachedLog;
  const { value, isAnswered } = await answerOrCached(QUESTION, readLog, cached, { waits });
  return { log: value, isWhole: isAnswered };
}

/** Removes empty values and the change history, which is most of a log's size. */
const slimmed = (trip: FuelRecord) =>
  Object.fromEntries(
    Object.entries(trip).filter(([name, value]) => hasValue(value) && name !== 'change_history'),
  );

/**
 * Stores the log on the phone. Waits until the screen is drawn and works in pieces, so that the app stays
 * responsive.
 */
export async function cacheLog({ records, ...log }: TripLog): Promise<void> {
  const isNewest = writes.start();
  await delay(DRAWN_AFTER_MS);
  const pieces: string[] = [];
  for (let at = 0; at < records.length && isNewest(); at += PIECE) {
    await delay(0);
    pieces.push(JSON.stringify(records.slice(at, at + PIECE).map(slimmed)));
  }
  if (isNewest()) await cacheApiResponse(TRIP_CACHE, { ...log, pieces } satisfies CachedLog);
}

async function readCache(account: string): Promise<TripLog | null> {
  const stored = await getCachedResponse<CachedLog>(TRIP_CACHE);
  if (stored?.account !== account) return null;
  try {
    const { pieces, ...log } = stored;
    return { ...log, isSlimmed: true, records: pieces.flatMap((piece) => JSON.parse(piece) as FuelRecord[]) };
  } catch {
    return null;
  }
}

async function readCachedLog(): Promise<TripLog | null> {
  const account = await currentAccount();
  const cached = await readCache(account);
  last = last?.account === account ? { ...last, settings: last.settings ?? cached?.settings } : cached;
  return last;
}

export const findTrip = (log: TripLog | null, id: string): FuelRecord | undefined =>
  log?.records.find((trip) => String(trip.id) === id);

export const findCachedTrip = async (id: string): Promise<FuelRecord | undefined> =>
  (await currentAccount()) === last?.account ? findTrip(last, id) : undefined;

/**
 * Adds, changes or deletes (null) a trip in the log, so that it is right even if the next read is slow or
 * fails.
 */
export function updateCachedTrip(id: string, trip: FuelRecord | null): void {
  reads.stop();
  forgetAnswers(QUESTION);
  if (!last) return;
  const at = last.records.findIndex((other) => String(other.id) === String(id));
  const records = last.records.toSpliced(Math.max(0, at), at < 0 ? 0 : 1, ...(trip ? [trip] : []));
  last = { ...last, records };
}
