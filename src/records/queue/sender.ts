import { inTurn, mapInPool } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { encryptField } from '@/records/base/piiCrypto';
import { isRefusal, isUnanswered, RefusedError } from '@/records/base/requests';
import { refuseSealedText, SealedTextError } from '@/records/base/sealedText';

import { type Conflict, findConflict, hasWaited } from './conflicts';
import { isOfRecord, without } from './decisions';
import { takeFirstAttempt } from './neverSent';
import { isCreate, isKnown, kindOf, StaysHereError } from './parts';
import { followIds, inRecordTurn, presentId, recordIdsRead } from './recordIds';
import { endRun, noteArrival, noteRefusal } from './runs';
import { isSamePart, type Part, partName, type Save } from './saves';
import type { SaveStore } from './store';

/** Sends the saves in the queues, record by record. */

export interface PartFailure extends Pick<Part, 'kind' | 'data'> {
  reason: string;
  /** The part stays on the phone until the user decides. */
  isKept?: boolean;
}

/** What a form learns about its save while it is open. */
export interface FormOutcome {
  /** Refused parts other than the record or visit itself. */
  failures: PartFailure[];
  /** Why the record or visit itself was refused. */
  refusal?: Error;
  /** Why something is still waiting. */
  error?: unknown;
}

/** Open forms by the key of their save. What a form learns isn't reported by a message as well. */
export const openForms = new Map<string, FormOutcome & { isSecondTry: boolean }>();

/**
 * Keys of new customers that must not be sent yet: duplicates are being looked for, or the user is asked about
 * one.
 */
export const inDoubt = new Set<string>();

/**
 * Whether stores may still have temporary ids. True after a start, since the app may have ended before they
 * were updated.
 */
let areIdsOld = true;

async function followNewIds(): Promise<void> {
  if (!areIdsOld) return;
  areIdsOld = false;
  await followIds();
}

/**
 * Returns the next part of a record: a text, or a file if there are no texts left. A visit that is saved while
 * photos are uploaded has to go first, because its own photos refer to it.
 */
function nextStep(
  saves: readonly Save[],
  areFiles: boolean,
  passed: ReadonlySet<string>,
): { save: Save; part: Part } | undefined {
  const isStuck = ({ refused, key }: Save) => refused !== undefined || inDoubt.has(key);
  const steps = without(saves, isStuck).flatMap((save) => save.parts.map((part) => ({ save, part })));
  const left = steps.filter(({ part }) => !passed.has(partName(part)));
  return left.find(({ part }) => !kindOf(part).isFile) ?? (areFiles ? left[0] : undefined);
}

class SomebodyElseError extends Error {}

/**
 * `later`: the record has to wait for the next run. `stop`: all records have to, since the backend doesn't
 * answer or somebody else has signed in.
 */
type End = 'done' | 'staysHere' | 'later' | 'stop';

async function sendPart(store: SaveStore, save: Save, part: Part, account: string): Promise<End> {
  const check = async () => {
    // After the end of a session, a request would be sent in the name of whoever signs in next.
    if (!(await isNetLoggedIn()) || (await currentAccount()) !== account) throw new SomebodyElseError();
  };
  const { send, undo, comparison } = kindOf(part);
  const mayBeDone = !takeFirstAttempt(part);
  try {
    await check();
    refuseSealedText(part.data);
    const id = presentId(save.id);
    const present = comparison && hasWaited(save, part) ? await comparison.read(id) : null;
    const conflict = present && findConflict(part, present);
    if (present) await check();
    if (conflict) {
      await setAside(store, save, part, conflict);
      return 'done';
    }
    const context = { id, part, time: save.time, mayBeDone, check };
    const known = presentId(part.key);
    // If the phone was full when the answer came, the queue still has the save of a record that was created.
    const isCreated = undo !== undefined && known !== part.key;
    const createdId = part.isUndone ? await undo?.(context) : isCreated ? known : await send(context);
    if (comparison) await store.noteAccepted(id, part, account);
    await store.finish(save, part, createdId);
    noteArrival();
    if (isCreate(part)) areIdsOld = true;
    return 'done';
  } catch (error) {
    console.warn(`[${store.tag}] ${part.kind} ${save.id}:`, error);
    const form = openForms.get(save.key);
    if (form) form.error = error;
    // The refusal may be meant for a colleague who has signed in since, and who has no access to this customer.
    if (error instanceof SomebodyElseError || (await currentAccount()) !== account) return 'stop';
    if (error instanceof StaysHereError) return 'staysHere';
    if (isRefusal(error) || (error instanceof SealedTextError && error.isFinal)) {
      await refuse(store, save, part, error);
      return 'done';
    }
    await store
      .rewrite(save.key, (present) => ({ ...present, tries: present.tries + 1 }))
      .catch(() => undefined);
    return isUnanswered(error) ? 'stop' : 'later';
  }
}

/**
 * Changes the save of a refused part if its user still wants it: a visit that was deleted while it was being
 * sent must not come back as refused. Returns whether the user wants it.
 */
async function rewriteWanted(
  store: SaveStore,
  save: Save,
  part: Part,
  work: (present: Save) => Save | Save[] | null,
): Promise<boolean> {
  let isWanted = false;
  await store.rewrite(save.key, (present) => {
    isWanted = present.parts.some((other) => isSamePart(other, part) && !other.isUndone);
    return isWanted ? work(present) : withOther(present, part);
  });
  return isWanted;
}

/** Replaces a part by what is left of it. If it was the first part, the save gets a new key. */
function withOther(save: Save, part: Part, left: Part | null = null): Save {
  const parts = save.parts.flatMap((other) => (isSamePart(other, part) ? (left ?? []) : other));
  return { ...save, key: save.key === part.key ? (parts[0]?.key ?? '') : save.key, parts };
}

/** Turns a part into a refused save of its own, which waits for the user without holding up the others. */
async function setAside(store: SaveStore, save: Save, part: Part, { aside, left, reason }: Conflict) {
  const form = openForms.get(save.key);
  // Before the write, because the form may stop waiting while that is in progress.
  if (form?.isSecondTry && aside.key === save.key) form.refusal = new RefusedError(reason, 409);
  else form?.failures.push({ kind: part.kind, data: aside.data, reason, isKept: !save.isUnstored });
  // The reason may contain a telephone number.
  const own = { key: aside.key, parts: [aside], view: undefined, refused: encryptField(reason) };
  const isWanted = await rewriteWanted(store, save, part, (present) => [
    { ...present, ...own },
    withOther(present, part, left),
  ]);
  if (isWanted && !form) noteRefusal(save, reason);
}

/**
 * Handles a refused part. If it is the first one, the whole save is kept as refused, unless its form is still
 * open and has the data.
 */
async function refuse(store: SaveStore, save: Save, part: Part, error: Error): Promise<void> {
  const reason = messageOf(error);
  if (part.isUndone) {
    await store.finish(save, part);
    return noteRefusal(save, reason);
  }
  // A visit doesn't depend on what a newer version of the app has saved along with it.
  if (part.key !== save.key || !isKnown(part))
    return setAside(store, save, part, { aside: part, left: null, reason });
  const form = openForms.get(save.key);
  if (form) form.refusal = error;
  const isKept = !form || form.isSecondTry;
  const isWanted = await rewriteWanted(store, save, part, (present) =>
    isKept ? { ...present, refused: reason } : null,
  );
  if (isWanted && !form) noteRefusal(save, reason);
}

/** Sends what is waiting for one record, one request at a time: everything, or only its texts. */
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

/**
 * Sends what is waiting for these records, and stops at the first request without an answer. Fails if the queue
 * can't be read.
 */
export async function sendRecords(
  records: readonly { store: SaveStore; id: string }[],
  account: string,
  atOnce = 1,
): Promise<void> {
  const skipped = new Set<string>();
  let isStopped = false;
  for (const areFiles of [false, true]) {
    await mapInPool(records, atOnce, async ({ store, id }) => {
      if (isStopped || skipped.has(id)) return;
      const end = await sendRecord(store, id, account, areFiles);
      if (end !== 'done') skipped.add(id);
      if (end === 'stop') isStopped = true;
    });
    await followNewIds();
  }
}

export interface FlushResult {
  total: number;
  done: number;
  failed: number;
}

/**
 * Sends everything that is waiting, beginning with what was tried least often. Runs one at a time and never
 * fails.
 */
export const sendWaiting = (stores: readonly SaveStore[]): Promise<FlushResult> =>
  inTurn('send waiting saves', async () => {
    const result: FlushResult = { total: 0, done: 0, failed: 0 };
    try {
      if ((await getAppMode()) !== 'network') return result;
      await recordIdsRead();
      const account = await currentAccount();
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

/** Sends the texts that are waiting for one record, so that something else can refer to it. */
export async function sendFirst(store: SaveStore, id: string): Promise<void> {
  await sendRecord(store, id, await currentAccount(), false);
  await followNewIds();
  await endRun([store]);
}
