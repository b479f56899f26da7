import { jsonList, UnreadableEntryError } from '@/core/storage/jsonEntry';

import { withoutReplaced } from './decisions';
import { type IdPair, storeWithIds } from './recordIds';
import { isOlder, type OlderSave, type Part, type Save } from './saves';

export interface StoredOptions {
  /** The key-value entry. */
  key: string;
  /** What the version before this queue stored, as it is sent now. */
  partsOfOlder: (older: OlderSave) => Part[];
  /** How personal data is written. */
  seal?: <Item>(record: Item) => Item;
}

/** A list of so many saves is long: it is written when this share of them has changed. */
const LONG = 50;
const SHARE = 0.1;

/** A save after an answer: gone, shorter, or with what was refused split off. */
type Answered = [saveKey: string, left: Save[]];
type Outcome = { all: Save[] } | { answered: Answered[] } | null;

/**
 * The saves of one queue as they lie on the phone: sealed, and those of all accounts. An import leaves a thousand of them
 * waiting, and each answer would write the whole list anew. So answers are noted in a short list, which is laid over the
 * long one; any other change writes that whole and empties the short one. Should the short one be lost, no save is: what
 * it named is looked for on the backend, and sent again if need be.
 */
export function storedSaves({ key, partsOfOlder, seal = <Item>(record: Item) => record }: StoredOptions) {
  type Stored = (Save | OlderSave)[];
  const entry = jsonList<Save | OlderSave>(key, { asideKey: `${key}_unreadable`, keepsParsed: true });
  const answers = jsonList<Answered>(`${key}_answered`, { unreadableIsEmpty: true, keepsParsed: true });

  const fromOlder = (older: OlderSave): Save => {
    const { id, view, createdAt: time, tries = 0 } = older;
    const parts = partsOfOlder(older);
    // The view said itself that it waits, also once it was refused.
    return { key: parts[0]!.key, id, time, parts, tries, view: view && { ...view, _pendingSync: undefined } };
  };
  const asSaves = (stored: Stored): Save[] =>
    stored.some(isOlder)
      ? stored.map((save) => (isOlder(save) ? fromOlder(save) : save))
      : (stored as Save[]);

  const laidOver = (saves: Save[], answered: readonly Answered[]): Save[] => {
    if (answered.length === 0) return saves;
    const left = new Map(answered);
    return saves.flatMap((save) => left.get(save.key) ?? [save]);
  };

  /** The short list is read first: the long one may be written meanwhile, and then holds what it said. */
  const readBy = (readAnswers: () => Promise<Answered[]>, read: () => Promise<Stored>) => async () => {
    const answered = await readAnswers();
    return laidOver(asSaves(await read()), answered);
  };

  /** One write, or none. Ids made by the backend are stored with it. */
  async function changeBy(
    work: (stored: Save[], answered: readonly Answered[]) => Outcome | Promise<Outcome>,
    made: readonly IdPair[],
  ): Promise<void> {
    let emptied: (readonly [string, string])[] = [];
    let isStored = false;
    const store = async (...entries: (readonly [string, string])[]) => {
      await storeWithIds(entries, made);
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
        if (answered.length > 0) emptied = [[answers.key, '[]']];
        const sealed = new Set<unknown>([...stored, ...answered.flatMap(([, left]) => left)]);
        return outcome.all.map((save) => (sealed.has(save) ? save : seal(save)));
      },
      (name, text) => store(...emptied, [name, text]),
    );
    if (!isStored && made.length > 0) await store();
  }

  return {
    /** Never fails. */
    read: readBy(answers.read, entry.read),

    /** Text that is no queue holds up nothing: the next write puts it aside. */
    readStrict: readBy(answers.readStrict, () =>
      entry.readStrict().catch((error: unknown) => {
        if (error instanceof UnreadableEntryError) return [];
        throw error;
      }),
    ),

    /** In its turn among the changes. */
    async readInTurn(): Promise<Save[]> {
      let saves: Save[] = [];
      await changeBy((stored, answered) => {
        saves = laidOver(stored, answered);
        return null;
      }, []);
      return saves;
    },

    /** Writes nothing when the work leaves every save as it is. */
    change: (work: (saves: Save[]) => Save[] | Promise<Save[]>): Promise<void> =>
      changeBy(async (stored, answered) => {
        const before = laidOver(stored, answered);
        const after = withoutReplaced(await work(before));
        const isSame = after.length === before.length && after.every((save, at) => save === before[at]);
        return isSame ? null : { all: after };
      }, []),

    /** For what an answer changes. A visit that was saved twice stands in two saves with this key. */
    changeOne: (saveKey: string, work: (save: Save) => Save[], made: readonly IdPair[]): Promise<void> =>
      changeBy((stored, answered) => {
        const known = new Map(answered);
        const leftOf = (save: Save) => known.get(save.key) ?? [save];
        const isIt = (save: Save) => save.key === saveKey;
        const own = stored.filter((save) => leftOf(save).some(isIt));
        if (own.length === 0) return null;
        const left = own.map((save) =>
          leftOf(save).flatMap((one) => (isIt(one) ? work(one).map(seal) : [one])),
        );
        const all = stored.flatMap((save) => left[own.indexOf(save)] ?? leftOf(save));
        const after = withoutReplaced(all);
        known.set(own[0]!.key, left[0]!);
        const isLong = stored.length >= LONG && known.size <= stored.length * SHARE;
        return isLong && own.length === 1 && after === all ? { answered: [...known] } : { all: after };
      }, made),

    /** To be called when a run has ended: no text stays that names what was sent. */
    tidy: (): Promise<void> =>
      changeBy((stored, answered) => (answered.length > 0 ? { all: laidOver(stored, answered) } : null), []),
  };
}
