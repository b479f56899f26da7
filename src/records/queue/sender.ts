import { delay, inTurn, mapInPool } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { presentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { encryptField } from '@/records/base/piiCrypto';
import { isRefusal, isUnanswered, RefusedError } from '@/records/base/requests';
import { refuseSealedText, SealedTextError, withoutSealed } from '@/records/base/sealedText';

import { isOfRecord, without } from './decisions';
import { takeFresh } from './fresh';
import { hasWaited, type Overtaken, overtakenBy } from './overtaken';
import { isCreate, isKnown, kindOf, StaysHereError } from './parts';
import { followIds, inRecordTurn, presentId, recordIdsRead } from './recordIds';
import { isSamePart, type Part, partName, type Save } from './saves';
import { type NewSave, type SaveStore } from './store';

/** Sends what the queues hold, and says what became of it. */

/**
 * A save that the user looks on at waits no longer than this, with all that stands before it: its form is to say within
 * three seconds that it is saved, and has a little to do before and after.
 */
export const PATIENCE_MS = 2000;
/** Enough to use the line, few enough for a phone. */
const REQUESTS_AT_ONCE = 4;

/** How the sending of a record has ended; after *silent* no request of the same run would find an answer. */
type End = 'done' | 'held' | 'silent';

export interface PartFailure extends Pick<Part, 'kind' | 'data'> {
  reason: string;
  /** It stays on the phone until its user decides. */
  isKept?: boolean;
}

/** Whoever looks on hears of refusals here, and not by a message. */
interface Onlooker extends Omit<Sent, 'isWaiting'> {
  failures: PartFailure[];
  /** The save was refused before: it stays on the phone when it is refused again. */
  keeps?: boolean;
}
const onlookers = new Map<string, Onlooker>();
/** Saves that are not to be sent yet: something may speak against them. */
const held = new Set<string>();

interface Refused {
  name: string;
  reason: string;
}
const sendListeners = new Set<(refused: readonly Refused[]) => void>();
let news: Refused[] | null = null;

/** Hears of each run that has brought something to the backend, and of what was refused while nobody looked on. */
export function onSent(listener: (refused: readonly Refused[]) => void): () => void {
  sendListeners.add(listener);
  return () => void sendListeners.delete(listener);
}

let runs = 0;
/** How many such runs have ended. */
export const sentRuns = (): number => runs;

/** Hears of the next such run alone; at once when one has ended since `since`, while what waits was read. */
export function onNextSent(work: () => unknown, since: number): void {
  if (since !== runs) return void work();
  const end = onSent(() => {
    end();
    work();
  });
}

function tell(): void {
  const refused = news;
  news = null;
  if (!refused) return;
  runs += 1;
  sendListeners.forEach((listener) => listener(refused));
}

async function endRun(stores: readonly SaveStore[]): Promise<void> {
  tell();
  for (const store of stores) await store.tidy().catch(() => undefined);
}

/** Also after a start: the last run may have ended too soon. */
let areIdsOld = true;

async function followNewIds(): Promise<void> {
  if (!areIdsOld) return;
  areIdsOld = false;
  await followIds();
}

class SomebodyElseError extends Error {}

/**
 * The next text of a record, or its next file when it has no text left. A visit saved while photos upload must go first:
 * its own photos name it.
 */
function nextStep(
  saves: readonly Save[],
  areFiles: boolean,
  passed: ReadonlySet<string>,
): { save: Save; part: Part } | undefined {
  const isStuck = ({ refused, key }: Save) => refused !== undefined || held.has(key);
  const steps = without(saves, isStuck).flatMap((save) => save.parts.map((part) => ({ save, part })));
  const left = steps.filter(({ part }) => !passed.has(partName(part)));
  return left.find(({ part }) => !kindOf(part).isFile) ?? (areFiles ? left[0] : undefined);
}

/** Sends one part; a refusal takes it out of the way. */
async function sendPart(
  store: SaveStore,
  save: Save,
  part: Part,
  account: string,
): Promise<End | 'staysHere'> {
  const check = async () => {
    if ((await presentAccount()) !== account) throw new SomebodyElseError();
  };
  const { send, undo, compared } = kindOf(part);
  const mayBeDone = !takeFresh(part);
  try {
    await check();
    refuseSealedText(part.data);
    const id = presentId(save.id);
    const present = compared && hasWaited(save, part) ? await compared.read(id) : null;
    const overtaken = present && overtakenBy(part, present);
    if (present) await check();
    if (overtaken) {
      await hold(store, save, part, overtaken);
      return 'done';
    }
    const occasion = { id, part, time: save.time, mayBeDone, check };
    const known = presentId(part.key);
    // Made before, when the queue could not be written.
    const isMade = undo !== undefined && known !== part.key;
    const made = part.isUndone ? await undo?.(occasion) : isMade ? known : await send(occasion);
    if (compared) await store.noteGiven(id, part);
    await store.finish(save, part, made);
    news ??= [];
    if (isCreate(part)) areIdsOld = true;
    return 'done';
  } catch (error) {
    console.warn(`[${store.tag}] ${part.kind} ${save.id}:`, error);
    const onlooker = onlookers.get(save.key);
    if (onlooker) onlooker.error = error;
    // Whoever has signed in since may have been refused in this user's place.
    if (error instanceof SomebodyElseError || (await presentAccount()) !== account) return 'silent';
    if (error instanceof StaysHereError) return 'staysHere';
    if (isRefusal(error) || (error instanceof SealedTextError && error.isFinal)) {
      await refuse(store, save, part, error, onlooker);
      return 'done';
    }
    await store
      .rewrite(save.key, (present) => ({ ...present, tries: present.tries + 1 }))
      .catch(() => undefined);
    return isUnanswered(error) ? 'silent' : 'held';
  }
}

/** A part as a refused save of its own. */
const setAside = (save: Save, part: Part, refused: string): Save => ({
  ...save,
  key: part.key,
  parts: [part],
  view: undefined,
  refused,
});

/** The save with what is left of a part that is set aside, and keeps the key. */
function withOther(save: Save, part: Part, left: Part | null = null): Save {
  const parts = save.parts.flatMap((other) => (isSamePart(other, part) ? (left ?? []) : other));
  return { ...save, key: save.key === part.key ? (parts[0]?.key ?? '') : save.key, parts };
}

/** What somebody else has changed meanwhile stays as it is until the user decides. The reason may name a telephone number. */
async function hold(store: SaveStore, save: Save, part: Part, { held: kept, left, reason }: Overtaken) {
  const onlooker = onlookers.get(save.key);
  // Before the write: the form may stop waiting while that goes on.
  if (onlooker?.keeps && kept.key === save.key) onlooker.refusal = new RefusedError(reason, 409);
  else onlooker?.failures.push({ kind: part.kind, data: kept.data, reason, isKept: true });
  await store.rewrite(save.key, (present) =>
    present.parts.some((other) => isSamePart(other, part))
      ? [setAside(present, kept, encryptField(reason)), withOther(present, part, left)]
      : present,
  );
  if (!onlooker) (news ??= []).push({ name: withoutSealed(save).name || '未命名', reason });
}

/** What was refused is kept for its user, unless the form that it comes from is still open. */
async function refuse(store: SaveStore, save: Save, part: Part, error: Error, onlooker?: Onlooker) {
  const reason = messageOf(error);
  // Nothing is known to hang on a part that nobody knows.
  const isWhole = part.key === save.key && isKnown(part);
  /** Nobody needs to hear of what its user has deleted meanwhile. */
  let isWanted = part.isUndone;
  const rewrite = (work: (present: Save) => Save | Save[] | null) =>
    store.rewrite(save.key, (present) => {
      isWanted = present.parts.some((other) => isSamePart(other, part) && !other.isUndone);
      return isWanted ? work(present) : withOther(present, part);
    });
  if (part.isUndone) {
    await store.finish(save, part);
  } else if (isWhole && onlooker) {
    onlooker.refusal = error;
    await rewrite((present) => (onlooker.keeps ? { ...present, refused: reason } : null));
    return;
  } else if (isWhole) {
    await rewrite((present) => ({ ...present, refused: reason }));
  } else {
    // Before the write: the form may stop waiting while that goes on.
    onlooker?.failures.push({ kind: part.kind, data: part.data, reason, isKept: !save.isUnstored });
    await rewrite((present) => [setAside(present, part, reason), withOther(present, part)]);
    if (onlooker) return;
  }
  if (isWanted) (news ??= []).push({ name: withoutSealed(save).name || '未命名', reason });
}

/** Sends what waits for one record, its texts or its files, one request at a time. */
const sendRecord = (store: SaveStore, id: string, account: string, areFiles: boolean): Promise<End> =>
  inRecordTurn(id, async () => {
    const passed = new Set<string>();
    for (;;) {
      const isIt = isOfRecord(id);
      const waiting = await store.listToSend((save) => isIt(save) && !store.staysHere(save), account);
      const step = nextStep(waiting, areFiles, passed);
      if (!step) return 'done';
      const end = await sendPart(store, step.save, step.part, account);
      if (end === 'staysHere') passed.add(partName(step.part));
      else if (end !== 'done') return end;
    }
  });

/** Fails when the queue cannot be read. Ends at the first request without an answer. */
async function sendRecords(
  records: readonly { store: SaveStore; id: string }[],
  account: string,
  atOnce = 1,
): Promise<void> {
  const skipped = new Set<string>();
  let isSilent = false;
  for (const areFiles of [false, true]) {
    await mapInPool(records, atOnce, async ({ store, id }) => {
      if (isSilent || skipped.has(id)) return;
      const end = await sendRecord(store, id, account, areFiles);
      if (end !== 'done') skipped.add(id);
      if (end === 'silent') isSilent = true;
    });
    await followNewIds();
  }
}

export interface FlushResult {
  total: number;
  done: number;
  failed: number;
}

/** Sends all that waits, what was tried least first. One run at a time; never fails itself. */
export const sendWaiting = (stores: readonly SaveStore[]): Promise<FlushResult> =>
  inTurn('send what waits', async () => {
    const result: FlushResult = { total: 0, done: 0, failed: 0 };
    try {
      if ((await getAppMode()) !== 'network') return result;
      await recordIdsRead();
      const account = await presentAccount();
      const waiting: { store: SaveStore; id: string; key: string; tries: number }[] = [];
      for (const store of stores) {
        const saves = await store.listWaiting(account);
        waiting.push(...saves.map(({ id, key, tries }) => ({ store, id, key, tries })));
      }
      const records = new Map(
        [...waiting].sort((one, other) => one.tries - other.tries).map((save) => [presentId(save.id), save]),
      );
      await sendRecords([...records.values()], account);
      const left = new Set<string>();
      for (const store of stores)
        for (const { key } of await store.listStrict(() => true, account)) left.add(key);
      result.total = waiting.length;
      result.failed = waiting.filter(({ key }) => left.has(key)).length;
      result.done = result.total - result.failed;
    } catch (error) {
      console.error('[pendingSync] flush 异常:', error);
    } finally {
      await endRun(stores);
    }
    return result;
  });

/** Sends what waits for one record, all but its files, for something that is to name it. */
export async function sendFirst(store: SaveStore, id: string): Promise<void> {
  await sendRecord(store, id, await presentAccount(), false);
  await followNewIds();
  await endRun([store]);
}

/**
 * What may speak against a new record. It answers how to ask the user, null when there is nothing; the question tells
 * whether to send the record all the same. One that comes too late can only be told.
 */
export type Doubt = () => Promise<((isLate: boolean) => Promise<boolean>) | null>;

/** Stands at a record that its user was asked about: it is not sent, and after a restart this is all that is known. */
const UNFINISHED = '保存未完成，请打开后重新保存';

/** Null when there is none; *late* when none is known in time. */
async function questionOf(doubt: Doubt, patienceMs: number) {
  const looking = doubt().catch((error: unknown) => {
    console.warn('[pendingSync] Duplicate check failed:', error);
    return null;
  });
  const isLate = delay(Math.max(0, patienceMs)).then(() => 'late' as const);
  const ask = await Promise.race([looking, isLate]);
  if (ask === 'late') void looking.then((question) => question?.(true));
  return ask;
}

/**
 * Settles what speaks against a stored save before it is sent, and answers how long it may still be waited for: the
 * user's own time does not count. Null when the user has taken it back.
 */
async function settle(
  store: SaveStore,
  { key }: Save,
  doubts: readonly Doubt[],
  patienceMs: number,
): Promise<number | null> {
  let endsAt = Date.now() + patienceMs;
  held.add(key);
  try {
    for (const doubt of doubts) {
      const ask = await questionOf(doubt, endsAt - Date.now());
      if (!ask || ask === 'late') continue;
      const askedAt = Date.now();
      await store.rewrite(key, (save) => ({ ...save, refused: UNFINISHED }));
      const isWanted = await ask(false);
      await store.rewrite(key, (save) => (isWanted ? { ...save, refused: undefined } : null));
      if (!isWanted) return null;
      endsAt += Date.now() - askedAt;
    }
  } finally {
    held.delete(key);
  }
  return endsAt - Date.now();
}

export interface Sent {
  /** Not all of it has arrived yet; it is on the phone and follows by itself. */
  isWaiting: boolean;
  /** What the backend has refused beside the record or visit itself. */
  failures: readonly PartFailure[];
  /** The backend has refused it; it is not on the phone any more. */
  refusal?: Error;
  /** Why something waits. */
  error?: unknown;
  /** The user was asked about it and has taken it back. */
  isTakenBack?: boolean;
}

/** Records that a form has waited for in vain, as long as that sending goes on. */
const slow = new Set<string>();

/**
 * Sends saves of the form that the user looks on at, and tells after three seconds at the latest how far each has come;
 * the sending goes on. Who has waited for a record in vain does not wait for it once more.
 */
async function deliver(
  store: SaveStore,
  saves: readonly Save[],
  patienceMs = PATIENCE_MS,
  refusedKey?: string,
): Promise<Sent[]> {
  const account = await presentAccount();
  const looking = saves.map(({ key }) => {
    const onlooker: Onlooker = { failures: [], keeps: key === refusedKey };
    onlookers.set(key, onlooker);
    return onlooker;
  });
  const ids = [...new Set(saves.map(({ id }) => id))];
  const records = ids.map((id) => ({ store, id }));
  const work = sendRecords(records, account, REQUESTS_AT_ONCE)
    .catch((error: unknown) => console.warn(`[${store.tag}] 发送失败:`, error))
    .then(() => endRun([store]));
  const patience = ids.some((id) => slow.has(id)) ? 0 : Math.max(0, patienceMs);
  const late = delay(patience).then(() => 'late');
  if ((await (patienceMs === Infinity ? work : Promise.race([work, late]))) === 'late') {
    for (const id of ids) slow.add(id);
    const end = () => ids.forEach((id) => slow.delete(id));
    work.then(end, end);
  }
  for (const { key } of saves) onlookers.delete(key);
  const left = new Set((await store.list((save) => !store.staysHere(save), account)).map(({ key }) => key));
  return saves.map(({ key }, index) => ({ ...looking[index]!, isWaiting: left.has(key) }));
}

/** What was sent for saves that could be neither stored nor answered. */
const unheard = new Map<string, readonly Part[]>();

/**
 * Stores saves and sends them; doubts are about a single one. A phone too full to store them sends them all the same, and
 * waits for the answer; when none comes it fails, and another try with the same keys looks first for what has arrived.
 */
export async function storeAndSend(
  store: SaveStore,
  added: readonly NewSave[],
  doubts: readonly Doubt[] = [],
): Promise<Sent[]> {
  if (added.length === 0) return [];
  const began = Date.now();
  const news = added.map((save) => {
    const before = unheard.get(save.parts[0]!.key) ?? [];
    const parts = save.parts.map((part) => {
      const sent = before.find((other) => isSamePart(other, part))?.data;
      return sent ? { ...part, sent } : part;
    });
    return { ...save, parts };
  });
  let problem: unknown;
  const saves: readonly Save[] = await store.add(news).catch((error: unknown) => {
    problem = error ?? new Error('not stored');
    return store.addUnstored(news);
  });
  const left = PATIENCE_MS - (Date.now() - began);
  // What an earlier try has sent would only speak against itself.
  const open = unheard.has(saves[0]!.key) ? [] : doubts;
  const settled = open.length === 0 ? left : await settle(store, saves[0]!, open, left);
  if (settled === null) return [{ isWaiting: false, failures: [], isTakenBack: true }];
  const sent = await deliver(store, saves, problem ? Infinity : settled);
  for (const { parts } of news) unheard.delete(parts[0]!.key);
  if (!problem) return sent;
  const [lost] = sent.filter((_, index) => store.dropUnstored(saves[index]!.key));
  if (!lost) return sent;
  for (const { key, parts } of saves) unheard.set(key, parts);
  throw lost.error ?? problem;
}

/**
 * Tries a refused save again, as `work` has changed it: a new customer whose number was corrected also takes in the changes
 * that wait behind it. What the same press saves besides is stored `behind` it first. Refused once more, it stays and the
 * call fails; only a form that is about something else, as the binding of a photo, `hears` nothing of it.
 */
export async function sendAgain(
  store: SaveStore,
  saveKey: string,
  work = (save: Save, _taken: readonly Part[]): Save => save,
  isTaken: (part: Part) => boolean = () => false,
  { behind, hears = true }: { behind?: NewSave; hears?: boolean } = {},
): Promise<Pick<Sent, 'isWaiting' | 'failures'>> {
  const added = behind && behind.parts.length > 0 ? await store.add([behind]) : [];
  await store.takeIn(saveKey, (save, taken) => ({ ...work(save, taken), refused: undefined }), isTaken);
  const saves = hears ? await store.listStrict(({ key }) => key === saveKey) : [];
  const sent = await deliver(store, [...saves, ...added], undefined, saveKey);
  for (const { refusal } of sent) if (refusal) throw refusal;
  return {
    isWaiting: sent.some(({ isWaiting }) => isWaiting),
    failures: sent.flatMap(({ failures }) => failures),
  };
}
