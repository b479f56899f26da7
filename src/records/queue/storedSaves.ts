import { jsonList, UnreadableEntryError } from '@/core/storage/jsonEntry';
import { encryptWaiting } from '@/records/base/piiCrypto';

import { withoutReplaced } from './decisions';
import { type IdPair, storeWithIds } from './recordIds';
import { isOlder, type OlderSave, type Part, type Save } from './saves';

export interface StoredOptions {
  /** The key-value entry. */
  key: string;
  /** Converts a change that the version before this queue stored. */
  partsOfOlder: (older: OlderSave) => Part[];
}

/**
 * From this number of saves on, a list counts as long. It is only rewritten when this share of them has
 * changed.
 */
const LONG = 50;
const SHARE = 0.1;

/**
 * What the answers have left of a stored save: nothing if it has arrived, fewer parts if its photos are still to
 * be sent, and two saves if a refused part has become one of its own.
 */
type Answered = [saveKey: string, left: Save[]];
/** What a change writes: the long list, only the short one, or nothing. */
type Outcome = { all: Save[] } | { answered: Answered[] } | null;

/**
 * Stores the saves of one queue, encrypted and for all accounts. After an import, a thousand of them may be
 * waiting, and each answer would rewrite the whole list. So answers are recorded in a short list, which is
 * applied to the long one when reading. Any other change rewrites the long list and empties the short one. If
 * the short list is lost, no save is lost: what it recorded is looked for on the backend, and sent again if
 * necessary.
 */
export function storedSaves({ key, partsOfOlder }: StoredOptions) {
  type Stored = (Save | OlderSave)[];
  const entry = jsonList<Save | OlderSave>(key, { asideKey: `${key}_unreadable`, keepsParsed: true });
  const answers = jsonList<Answered>(`${key}_answered`, { unreadableIsEmpty: true, keepsParsed: true });

  const fromOlder = (older: OlderSave): Save => {
    const { id, view, createdAt: time, tries = 0 } = older;
    const parts = partsOfOlder(older);
    // In that version, the view itself was marked as waiting, even after a refusal.
    return { key: parts[0]!.key, id, time, parts, tries, view: view && { ...view, _pendingSync: undefined } };
  };
  const asSaves = (stored: Stored): Save[] =>
    stored.some(isOlder)
      ? stored.map((save) => (isOlder(save) ? fromOlder(save) : save))
      : (stored as Save[]);

  const updated = (saves: Save[], answered: readonly Answered[]): Save[] => {
    if (answered.length === 0) return saves;
    const left = new Map(answered);
    return saves.flatMap((save) => left.get(save.key) ?? [save]);
  };

  /**
   * Reads the short list first. If the long one is written in the meantime, it includes what the short one
   * recorded.
   */
  const readBy = (readAnswers: () => Promise<Answered[]>, read: () => Promise<Stored>) => async () => {
    const answered = await readAnswers();
    return updated(asSaves(await read()), answered);
  };

  /** Changes the queue with at most one write, which also stores new ids from the backend. */
  async function changeBy(
    work: (stored: Save[], answered: readonly Answered[]) => Outcome | Promise<Outcome>,
    newIds: readonly IdPair[],
  ): Promise<void> {
    let emptiedAnswers: (readonly [string, string])[] = [];
    let isStored = false;
    const store = async (...entries: (readonly [string, string])[]) => {
      await storeWithIds(entries, newIds);
      isStored = true;
    };
    await entry.change(
      async (stored) => {
        const answered = await answers.readStrict();
        const outcome = await work(asSaves(stored), answered);
        if (outcome === null) return stored;
        if ('answered' in outcome) {
          await store([answers.key, JSON.stringify(outcome.answered)]);
          return stored;
        }
        if (answered.length > 0) emptiedAnswers = [[answers.key, '[]']];
        const encrypted = new Set<unknown>([...stored, ...answered.flatMap(([, left]) => left)]);
        return outcome.all.map((save) => (encrypted.has(save) ? save : encryptWaiting(save)));
      },
      (name, text) => store(...emptiedAnswers, [name, text]),
    );
    // The ids are needed even if the save has left the queue meanwhile.
    if (!isStored && newIds.length > 0) await store();
  }

  return {
    /** Never fails. */
    read: readBy(answers.read, entry.read),

    /**
     * Fails if the storage can't be read. Text that isn't a queue counts as an empty one, and is set aside by
     * the next write.
     */
    readStrict: readBy(answers.readStrict, () =>
      entry.readStrict().catch((error: unknown) => {
        if (error instanceof UnreadableEntryError) return [];
        throw error;
      }),
    ),

    /** Waits for changes in progress, then reads. */
    async readInTurn(): Promise<Save[]> {
      let saves: Save[] = [];
      await changeBy((stored, answered) => {
        saves = updated(stored, answered);
        return null;
      }, []);
      return saves;
    },

    /** Writes nothing if `work` changes no save. */
    change: (work: (saves: Save[]) => Save[] | Promise<Save[]>): Promise<void> =>
      changeBy(async (stored, answered) => {
        const before = updated(stored, answered);
        const after = withoutReplaced(await work(before));
        const isSame = after.length === before.length && after.every((save, at) => save === before[at]);
        return isSame ? null : { all: after };
      }, []),

    /** Changes a save after an answer. If a visit was saved twice, there are two saves with this key. */
    changeOne: (saveKey: string, work: (save: Save) => Save[], newIds: readonly IdPair[]): Promise<void> =>
      changeBy((stored, answered) => {
        const isIt = (save: Save) => save.key === saveKey;
        const earlier = new Map(answered);
        const changed: Answered[] = [];
        const all = stored.flatMap((save) => {
          const present = earlier.get(save.key) ?? [save];
          if (!present.some(isIt)) return present;
          const left = present.flatMap((one) => (isIt(one) ? work(one).map(encryptWaiting) : [one]));
          changed.push([save.key, left]);
          return left;
        });
        if (changed.length === 0) return null;
        const after = withoutReplaced(all);

        // The short list can only record the answer if nothing else has changed.
        const isOnlyChange = changed.length === 1 && after === all;
        const recorded = [...new Map([...answered, ...changed])];
        const isWorthwhile = stored.length >= LONG && recorded.length <= stored.length * SHARE;
        return isOnlyChange && isWorthwhile ? { answered: recorded } : { all: after };
      }, newIds),

    /**
     * Writes the recorded answers into the long list, so that it no longer refers to files that were sent. Call
     * this when a run has ended.
     */
    tidy: (): Promise<void> =>
      changeBy((stored, answered) => (answered.length > 0 ? { all: updated(stored, answered) } : null), []),
  };
}
