import { delay } from '@/core/lib/async';
import { presentAccount } from '@/core/session/account';

import { inRecordTurn } from './recordIds';
import { endRun } from './runs';
import { isSamePart, type Part, type Save } from './saves';
import { type Heard, inDoubt, openForms, sendRecords } from './sender';
import type { NewSave, SaveStore } from './store';

/** The way of a save out of its form: it is stored, its user may be asked, it is sent, and the form waits a moment. */

/**
 * A save that the user looks on at waits no longer than this, with all that stands before it: its form is to say within
 * three seconds that it is saved, and has a little to do before and after.
 */
export const PATIENCE_MS = 2000;
/** Enough to use the line, few enough for a phone. */
const REQUESTS_AT_ONCE = 4;

/**
 * Looks for something that speaks against a new customer, as a double does. It answers how to ask the user, null when
 * there is nothing; the question tells whether to send the customer all the same. One that comes too late is only told.
 */
export type Doubt = () => Promise<((isLate: boolean) => Promise<boolean>) | null>;

/** An app that ends while it asks about a double must not send that customer at its next start: he waits with this. */
const UNFINISHED = '保存未完成，请打开后重新保存';

/** Null when there is none; *late* when none is known in time. */
async function questionOf(looking: ReturnType<Doubt>, patienceMs: number) {
  const isLate = delay(Math.max(0, patienceMs)).then(() => 'late' as const);
  const ask = await Promise.race([looking, isLate]);
  if (ask === 'late') void looking.then((question) => question?.(true));
  return ask;
}

/**
 * On a slow line the form closes while doubles are still looked for. Sent before that has ended, the new customer would be
 * found as his own double: so his record's turn is taken until then. That holds back the sending, not the form.
 */
const endDoubt = ({ key, id }: Save, looks: readonly Promise<unknown>[]): Promise<void> =>
  inRecordTurn(id, async () => {
    await Promise.all(looks);
    inDoubt.delete(key);
  });

/**
 * Settles what speaks against a stored save before it is sent, and answers how long it may still be waited for: the
 * user's own time does not count. Null when the user has taken it back.
 */
async function settle(
  store: SaveStore,
  save: Save,
  doubts: readonly Doubt[],
  patienceMs: number,
): Promise<number | null> {
  const { key } = save;
  let endsAt = Date.now() + patienceMs;
  const looks: ReturnType<Doubt>[] = [];
  inDoubt.add(key);
  try {
    for (const doubt of doubts) {
      const looking = doubt().catch((error: unknown) => {
        console.warn('[pendingSync] Duplicate check failed:', error);
        return null;
      });
      looks.push(looking);
      const ask = await questionOf(looking, endsAt - Date.now());
      if (!ask || ask === 'late') continue;
      const askedAt = Date.now();
      await store.rewrite(key, (stored) => ({ ...stored, refused: UNFINISHED }));
      const isWanted = await ask(false);
      await store.rewrite(key, (stored) => (isWanted ? { ...stored, refused: undefined } : null));
      if (!isWanted) return null;
      endsAt += Date.now() - askedAt;
    }
  } finally {
    void endDoubt(save, looks);
  }
  return endsAt - Date.now();
}

export interface Sent extends Readonly<Heard> {
  /** Not all of it has arrived yet; it is on the phone and follows by itself. */
  isWaiting: boolean;
  /** The user was asked about it and has taken it back. */
  isTakenBack?: boolean;
}

/** Records that a form has waited for in vain: while that sending goes on, the next form closes at once. */
const slow = new Set<string>();

/** Sends saves, and tells how far each has come when all is sent or the patience ends; the sending goes on. */
async function deliver(
  store: SaveStore,
  saves: readonly Save[],
  patienceMs = PATIENCE_MS,
  refusedKey?: string,
): Promise<Sent[]> {
  const account = await presentAccount();
  const heard = saves.map(({ key }) => {
    const form = { failures: [], isSecondTry: key === refusedKey };
    openForms.set(key, form);
    return form;
  });
  const ids = [...new Set(saves.map(({ id }) => id))];
  const records = ids.map((id) => ({ store, id }));
  const work = sendRecords(records, account, REQUESTS_AT_ONCE)
    .catch((error: unknown) => console.warn(`[${store.tag}] 发送失败:`, error))
    .then(() => endRun([store]));
  if (patienceMs === Infinity) await work;
  else {
    const patience = ids.some((id) => slow.has(id)) ? 0 : Math.max(0, patienceMs);
    const isLate = await Promise.race([work.then(() => false), delay(patience).then(() => true)]);
    if (isLate) {
      for (const id of ids) slow.add(id);
      const end = () => ids.forEach((id) => slow.delete(id));
      work.then(end, end);
    }
  }
  for (const { key } of saves) openForms.delete(key);
  const left = new Set((await store.list((save) => !store.staysHere(save), account)).map(({ key }) => key));
  return saves.map(({ key }, index) => ({ ...heard[index]!, isWaiting: left.has(key) }));
}

/**
 * Parts that a full phone could neither store nor hear an answer to. Pressed again, the same visit is looked for on the
 * backend before it is made once more.
 */
const unheard = new Map<string, readonly Part[]>();

/**
 * Stores saves and sends them; doubts are about a single one. A phone too full to store them sends them all the same, and
 * waits for the answer; without one it fails.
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
  // The customer of an unheard first press would be found as a double of himself.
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
 * Tries a refused save again, maybe corrected, with what it takes in. Refused once more, it stays. A visit to a refused
 * customer is stored `behind` him first, and is saved even then, unless its form `hears` of it.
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
