import { delay } from '@/core/lib/async';
import { currentAccount } from '@/core/session/account';

import { inRecordTurn } from './recordIds';
import { endRun } from './runs';
import { isSamePart, type Part, type Save } from './saves';
import { type FormOutcome, inDoubt, openForms, sendRecords } from './sender';
import type { NewSave, SaveStore } from './store';

/**
 * Handles the save of a form: it is stored, the user may be asked about duplicates, it is sent, and the form
 * waits a moment.
 */

/**
 * The longest time that a form waits for its save, including everything that has to be sent before it. Users
 * should learn within three seconds that the form is saved, and it has a little more to do before and after.
 */
export const FORM_WAIT_MS = 2000;
/** Number of parallel requests, to make good use of the connection without overloading the phone. */
const REQUESTS_AT_ONCE = 4;

/**
 * Looks for something that speaks against a new customer, such as a duplicate. Returns null if there is
 * nothing, otherwise a function that asks the user and returns whether to send the customer anyway. With
 * `isLate`, it only informs the user.
 */
export type DuplicateCheck = () => Promise<((isLate: boolean) => Promise<boolean>) | null>;

/**
 * The reason stored with a new customer while the user is asked about a duplicate. If the app ends during the
 * question, the next start then doesn't send the customer.
 */
const UNFINISHED = '保存未完成，请打开后重新保存';

/** Returns the question to ask, null if there is none, or 'late' if it isn't known in time. */
async function questionOf(searching: ReturnType<DuplicateCheck>, waitMs: number) {
  const isLate = delay(Math.max(0, waitMs)).then(() => 'late' as const);
  const ask = await Promise.race([searching, isLate]);
  if (ask === 'late') void searching.then((question) => question?.(true));
  return ask;
}

/**
 * Ends the doubt about a new customer when the search for duplicates is over. On a slow connection, its form
 * closes before that. If the customer were sent then, it would be found as its own duplicate. So this takes
 * the record's turn, which delays the sending, but not the form.
 */
const endChecks = ({ key, id }: Save, searches: readonly Promise<unknown>[]): Promise<void> =>
  inRecordTurn(id, async () => {
    await Promise.all(searches);
    inDoubt.delete(key);
  });

/**
 * Looks for duplicates and asks the user about them before a stored save is sent. Returns how long the form may
 * still wait, not counting the time the user took to answer. Returns null if the user has withdrawn the save.
 */
async function checkDuplicates(
  store: SaveStore,
  save: Save,
  duplicateChecks: readonly DuplicateCheck[],
  waitMs: number,
): Promise<number | null> {
  const { key } = save;
  let endsAt = Date.now() + waitMs;
  const searches: ReturnType<DuplicateCheck>[] = [];
  inDoubt.add(key);
  try {
    for (const check of duplicateChecks) {
      const searching = check().catch((error: unknown) => {
        console.warn('[pendingSync] Duplicate check failed:', error);
        return null;
      });
      searches.push(searching);
      const ask = await questionOf(searching, endsAt - Date.now());
      if (!ask || ask === 'late') continue;
      const askedAt = Date.now();
      await store.rewrite(key, (stored) => ({ ...stored, refused: UNFINISHED }));
      const isWanted = await ask(false);
      await store.rewrite(key, (stored) => (isWanted ? { ...stored, refused: undefined } : null));
      if (!isWanted) return null;
      endsAt += Date.now() - askedAt;
    }
  } finally {
    void endChecks(save, searches);
  }
  return endsAt - Date.now();
}

export interface Sent extends Readonly<FormOutcome> {
  /** Part of the save hasn't reached the backend yet. It is stored on the phone and sent automatically. */
  isWaiting: boolean;
  /** The user was asked about a duplicate and has withdrawn the save. */
  isWithdrawn?: boolean;
}

/**
 * Ids of records that a form has waited for in vain. While they are still being sent, the next form closes at
 * once.
 */
const slow = new Set<string>();

/**
 * Sends saves. Returns how far each one has come when all are sent or the time is over; sending then continues
 * in the background.
 */
async function deliver(
  store: SaveStore,
  saves: readonly Save[],
  waitMs = FORM_WAIT_MS,
  refusedKey?: string,
): Promise<Sent[]> {
  const account = await currentAccount();
  const outcomes = saves.map(({ key }) => {
    const form = { failures: [], isSecondTry: key === refusedKey };
    openForms.set(key, form);
    return form;
  });
  const ids = [...new Set(saves.map(({ id }) => id))];
  const records = ids.map((id) => ({ store, id }));
  const work = sendRecords(records, account, REQUESTS_AT_ONCE)
    .catch((error: unknown) => console.warn(`[${store.tag}] 发送失败:`, error))
    .then(() => endRun([store]));
  if (waitMs === Infinity) await work;
  else {
    const maxWaitMs = ids.some((id) => slow.has(id)) ? 0 : Math.max(0, waitMs);
    const isLate = await Promise.race([work.then(() => false), delay(maxWaitMs).then(() => true)]);
    if (isLate) {
      for (const id of ids) slow.add(id);
      const end = () => ids.forEach((id) => slow.delete(id));
      work.then(end, end);
    }
  }
  for (const { key } of saves) openForms.delete(key);
  const left = new Set((await store.list((save) => !store.staysHere(save), account)).map(({ key }) => key));
  return saves.map(({ key }, index) => ({ ...outcomes[index]!, isWaiting: left.has(key) }));
}

/**
 * Parts that a full phone has sent without storing them, and without getting an answer. If the form is saved
 * again, they are looked for on the backend before they are sent once more.
 */
const unanswered = new Map<string, readonly Part[]>();

/**
 * Stores saves and sends them. `duplicateChecks` are only possible for a single one. If the phone is too full
 * to store them, they are sent anyway: this then waits for the answer, and fails if there is none.
 */
export async function storeAndSend(
  store: SaveStore,
  added: readonly NewSave[],
  duplicateChecks: readonly DuplicateCheck[] = [],
): Promise<Sent[]> {
  if (added.length === 0) return [];
  const began = Date.now();
  const newSaves = added.map((save) => {
    const before = unanswered.get(save.parts[0]!.key) ?? [];
    const parts = save.parts.map((part) => {
      const sent = before.find((other) => isSamePart(other, part))?.data;
      return sent ? { ...part, sent } : part;
    });
    return { ...save, parts };
  });
  let problem: unknown;
  const saves: readonly Save[] = await store.add(newSaves).catch((error: unknown) => {
    problem = error ?? new Error('not stored');
    return store.addUnstored(newSaves);
  });
  const left = FORM_WAIT_MS - (Date.now() - began);
  // After a first attempt without an answer, the customer would be found as its own duplicate.
  const open = unanswered.has(saves[0]!.key) ? [] : duplicateChecks;
  const remainingMs = open.length === 0 ? left : await checkDuplicates(store, saves[0]!, open, left);
  if (remainingMs === null) return [{ isWaiting: false, failures: [], isWithdrawn: true }];
  const sent = await deliver(store, saves, problem ? Infinity : remainingMs);
  for (const { parts } of newSaves) unanswered.delete(parts[0]!.key);
  if (!problem) return sent;
  const [lost] = sent.filter((_, index) => store.dropUnstored(saves[index]!.key));
  if (!lost) return sent;
  for (const { key, parts } of saves) unanswered.set(key, parts);
  throw lost.error ?? problem;
}

/**
 * Sends a refused save again, possibly corrected and with parts of later saves. If it is refused once more, it
 * stays. `behind` is a further save for the record, such as a visit to a refused customer, and is sent after
 * it. Without `reportsRefusal`, that counts as saved even if the record is refused again.
 */
export async function sendAgain(
  store: SaveStore,
  saveKey: string,
  work = (save: Save, _taken: readonly Part[]): Save => save,
  isTaken: (part: Part) => boolean = () => false,
  { behind, reportsRefusal = true }: { behind?: NewSave; reportsRefusal?: boolean } = {},
): Promise<Pick<Sent, 'isWaiting' | 'failures'>> {
  const added = behind && behind.parts.length > 0 ? await store.add([behind]) : [];
  await store.correctRefused(
    saveKey,
    (save, taken) => ({ ...work(save, taken), refused: undefined }),
    isTaken,
  );
  const saves = reportsRefusal ? await store.listStrict(({ key }) => key === saveKey) : [];
  const sent = await deliver(store, [...saves, ...added], undefined, saveKey);
  for (const { refusal } of sent) if (refusal) throw refusal;
  return {
    isWaiting: sent.some(({ isWaiting }) => isWaiting),
    failures: sent.flatMap(({ failures }) => failures),
  };
}
