import { isOwn, presentAccount } from '@/core/session/account';
import { markListsChanged } from '@/records/base/answers/networkListCache';

import { isOfRecord, type Test, without, withoutRecord, withParts, withUndone } from './decisions';
import { noteFresh } from './fresh';
import { withGiven, withKnown } from './overtaken';
import { isCreate, kindOf, makesRecord, partStaysHere } from './parts';
import { type IdPair, recordIdsRead, registerIdFollower, storeWithIds, withPresentIds } from './recordIds';
import { type Body, isSamePart, type Part, type Save } from './saves';
import { type StoredOptions, storedSaves } from './storedSaves';

interface StoreOptions extends StoredOptions {
  /** Names the queue on the console. */
  tag: string;
  /** Called before anything is sealed or opened. */
  prepare?: () => Promise<unknown>;
  /** How personal data is read. */
  open?: <Item>(record: Item) => Item;
  /** Saves that are to stay on the phone; unless given, those with nothing but parts that are. */
  staysHere?: Test;
}

const isRefused: Test = ({ refused }) => refused !== undefined;
const hasParts: Test = ({ parts }) => parts.length > 0;

export type NewSave = Omit<Save, 'tries' | 'account' | 'key'>;

/** The saves of one kind of record that the backend has not taken yet. */
export function saveStore({ tag, ...options }: StoreOptions) {
  const { prepare = async () => undefined, open = <Item>(record: Item) => record } = options;
  const { staysHere = ({ parts, refused }) => refused === undefined && parts.every(partStaysHere) } = options;
  const stored = storedSaves(options);
  /** For the time of one attempt: what a full phone could not store. */
  const unstored = new Map<string, Save>();

  const listBy =
    (read: () => Promise<Save[]>) =>
    async (passes: Test = () => true, given?: string): Promise<Save[]> => {
      await Promise.all([prepare(), recordIdsRead().catch(() => undefined)]);
      const isMine = isOwn(given ?? (await presentAccount()));
      const saves = (await read()).filter((save) => isMine(save) && passes(save));
      return saves.map(open);
    };

  async function writing(write: () => Promise<void>): Promise<void> {
    try {
      // Without the ids, a follow-up deleted right after the start would count as never sent, and stay on the backend.
      await Promise.all([prepare(), recordIdsRead()]);
      await write();
    } catch (error) {
      console.error(`[${tag}] 写入队列失败:`, error);
      throw error;
    } finally {
      markListsChanged();
    }
  }

  /** An account's saves that pass the test, in the order of the queue. Never fails. */
  const list = listBy(stored.read);

  /** The work gets everybody's saves as they are stored. */
  const change = (work: (saves: Save[]) => Save[] | Promise<Save[]>): Promise<void> =>
    writing(() => stored.change(work));

  // A photo may wait for months until uploads are switched on: the pair of its customer's ids is forgotten by then.
  registerIdFollower(() => change((saves) => withPresentIds(saves, 'id')));

  const asSave = (save: NewSave, account: string): Save => {
    noteFresh(save.parts);
    return { ...save, key: save.parts[0]!.key, account, tries: 0 };
  };

  /** Lays a change over the save with this key, as it is stored by now; null takes it out. */
  function rewrite(
    saveKey: string,
    work: (save: Save) => Save | Save[] | null,
    made: readonly IdPair[] = [],
  ): Promise<void> {
    const left = (save: Save) => [work(save) ?? []].flat();
    const known = unstored.get(saveKey);
    if (!known)
      return writing(() => stored.changeOne(saveKey, (save) => left(open(save)).filter(hasParts), made));
    // A full phone has no room for what was refused beside the rest.
    const after = left(known).at(-1);
    if (after && hasParts(after)) unstored.set(saveKey, after);
    else unstored.delete(saveKey);
    return storeWithIds([], made).catch(() => undefined);
  }

  return {
    tag,
    staysHere,

    list,

    /** Fails when the storage cannot be read: a merge that took that for an empty queue would leave visits behind. */
    listStrict: listBy(stored.readStrict),

    /** Reads after the changes that are under way: a visit that is just being deleted is not sent. */
    listToSend: listBy(async () => [...(await stored.readInTurn()), ...unstored.values()]),

    /** Those of an account that are still to be sent: not what was refused, nor what hangs on that. */
    listWaiting: async (account?: string): Promise<Save[]> =>
      without(await list(undefined, account), isRefused).filter((save) => !staysHere(save)),

    /** Those of all accounts that stay here, as they are stored. */
    listStaying: async (): Promise<Save[]> => (await stored.readStrict()).filter(staysHere),

    changeStaying: (work: (staying: Save[]) => Promise<Save[]>): Promise<void> =>
      change(async (saves) => {
        const before = saves.filter(staysHere);
        const after = await work(before);
        return after === before ? saves : [...saves.filter((save) => !staysHere(save)), ...after];
      }),

    /** Stores saves as they are, many at once in one write, with lasting copies of the files that they name. */
    async add(added: readonly NewSave[]): Promise<Save[]> {
      await Promise.all([prepare(), recordIdsRead()]);
      const account = await presentAccount();
      let saves: Save[] = [];
      for (const save of added) {
        const parts: Part[] = [];
        for (const part of save.parts) {
          const { keep = (data) => data } = kindOf(part);
          parts.push({ ...part, data: await keep(part.data) });
        }
        saves.push(asSave({ ...save, parts }, account));
      }
      await change((before) => {
        // In its turn: the answer to an earlier change of the same number is known by now, or finds these in the queue.
        saves = saves.map((save) => withKnown(save, before, open));
        return [...before, ...saves];
      });
      return saves;
    },

    /** Of a full phone, for one attempt. */
    async addUnstored(added: readonly NewSave[]): Promise<Save[]> {
      const account = await presentAccount();
      const saves = added.map((save) => ({ ...asSave(save, account), isUnstored: true }));
      for (const save of saves) unstored.set(save.key, save);
      return saves;
    },

    /** Ends that attempt, and tells whether something of the save has found no answer. */
    dropUnstored: (saveKey: string): boolean => unstored.delete(saveKey),

    rewrite,

    /** A part leaves its save only when the backend has taken it, with the id of what was made. */
    finish(save: Save, part: Part, madeId: string | void): Promise<void> {
      // Were the draft's id last, a number typed while its visit is sent would send that visit twice.
      const names = isCreate(part) && save.draft ? [save.draft, part.key] : [part.key];
      const made: IdPair[] = madeId ? names.map((name) => [name, madeId]) : [];
      // A visit that was deleted while it was on its way has arrived: it stays, to be deleted there next.
      const isLeft = (other: Part) => !isSamePart(other, part) || (other.isUndone === true && !part.isUndone);
      return rewrite(save.key, (present) => ({ ...present, parts: present.parts.filter(isLeft) }), made);
    },

    tidy: stored.tidy,

    /**
     * Lays a correction over a refused save, and takes in what waits behind it for the same thing: a number typed before
     * the correction would be sent after it, and undo it.
     */
    takeIn: (
      saveKey: string,
      work: (save: Save, taken: readonly Part[]) => Save,
      isTaken: (part: Part) => boolean,
    ): Promise<void> =>
      change((saves) => {
        const own = saves.find(({ key }) => key === saveKey);
        if (!own) return saves;
        const isBehind = (save: Save) => save !== own && !isRefused(save) && isOfRecord(own.id)(save);
        const taken = saves.filter(isBehind).flatMap((save) => open(save).parts.filter(isTaken));
        return saves.flatMap((save) => {
          if (save === own) return [withKnown(work(open(own), taken), saves, open)];
          return isBehind(save) ? withParts(save, (part) => (isTaken(part) ? [] : part)) : [save];
        });
      }),

    /** Takes the account's own saves out, with all that has no meaning without them. */
    async drop(passes: Test): Promise<void> {
      const isMine = isOwn(await presentAccount());
      await change((saves) => without(saves, (save) => isMine(save) && passes(save)));
    },

    /** Takes back a part, as a deleted visit. False when it does not wait, or not any more. */
    async undo(partKey: string): Promise<boolean> {
      let isFound = false;
      await change((saves) => {
        isFound = saves.some(({ parts }) => parts.some(({ key }) => key === partKey));
        return isFound ? withUndone(saves, partKey) : saves;
      });
      return isFound;
    },

    /** The same for a new customer or lead. */
    async dropCreate(id: string): Promise<boolean> {
      const [isIt, isMine] = [isOfRecord(id), isOwn(await presentAccount())];
      let made: Save | undefined;
      await change((saves) => {
        made = saves.find((save) => isMine(save) && isIt(save) && makesRecord(save));
        return made ? withoutRecord(saves, made) : saves;
      });
      return made !== undefined;
    },

    /** Lays a change over each part that waits, whatever save it stands in; an empty list takes the part out. */
    changeParts: (work: (part: Part, save: Save) => Part | Part[]): Promise<void> =>
      change((saves) => saves.flatMap((save) => withParts(save, (part) => work(part, save)))),

    /** To be told of a change that the backend has taken, before it leaves the queue. */
    noteGiven: (id: string, given: Part): Promise<void> =>
      change((saves) =>
        saves.flatMap((save) =>
          isOfRecord(id)(save) ? withParts(save, (part) => withGiven(part, given)) : [save],
        ),
      ),

    /** In a merge, the visits that wait for one customer go to the other. They stand last: he may have to be made first. */
    handOver: (fromId: string, toId: string, isHanded: (part: Part, save: Save) => boolean): Promise<void> =>
      change((saves) => {
        const isFrom = isOfRecord(fromId);
        const handed = saves.filter(isFrom).flatMap((save) => {
          const parts = save.parts.filter((part) => isHanded(part, save));
          if (parts.length === 0) return [];
          const { key } = parts[0]!;
          // Pictures that only hung on a refused visit were not refused themselves.
          const refused = key === save.parts[0]!.key ? save.refused : undefined;
          return [{ ...save, key, id: toId, parts, refused, view: undefined }];
        });
        if (handed.length === 0) return saves;
        const left = saves.flatMap((save) => {
          if (!isFrom(save)) return [save];
          const others = withParts(save, (part) => (isHanded(part, save) ? [] : part));
          return others.map((own) => (own === save ? save : { ...own, key: own.parts[0]!.key }));
        });
        return [...left, ...handed];
      }),

    /** A new customer whose photos still wait is shown from their save after a restart: with the number sent since. */
    async renewViews(view: Body, arrived: string): Promise<void> {
      const isMine = isOwn(await presentAccount());
      const isOld = (save: Save) =>
        save.view !== undefined &&
        isMine(save) &&
        isOfRecord(String(view.id))(save) &&
        save.parts.some(({ key }) => key !== arrived);
      await change((saves) => saves.map((save) => (isOld(save) ? { ...save, view } : save)));
    },
  };
}

export type SaveStore = ReturnType<typeof saveStore>;
