import { currentAccount, isOwn } from '@/core/session/account';
import { markListsChanged } from '@/records/base/answers/networkListCache';
import { decryptWaiting, preparePiiKey } from '@/records/base/piiCrypto';

import { withAccepted, withKnownValues } from './conflicts';
import { isOfRecord, type Test, without, withMoved, withoutRecord, withParts, withUndone } from './decisions';
import { markNeverSent } from './neverSent';
import { createsRecord, isCreate, kindOf, partStaysHere } from './parts';
import { type IdPair, recordIdsRead, registerIdFollower, storeWithIds, withPresentIds } from './recordIds';
import { type Body, isSamePart, type Part, type Save } from './saves';
import { type StoredOptions, storedSaves } from './storedSaves';

interface StoreOptions extends StoredOptions {
  /** Names the queue on the console. */
  tag: string;
  /** Tells whether a save is to stay on the phone. By default, it is if all its parts are. */
  staysHere?: Test;
}

const isRefused: Test = ({ refused }) => refused !== undefined;
const hasParts: Test = ({ parts }) => parts.length > 0;

export type NewSave = Omit<Save, 'tries' | 'account' | 'key'>;

/** Creates the queue for one kind of record. It has the saves that the backend hasn't accepted yet. */
export function saveStore({ tag, ...options }: StoreOptions) {
  const { staysHere = ({ parts, refused }) => refused === undefined && parts.every(partStaysHere) } = options;
  const stored = storedSaves(options);
  /** Saves that a full phone couldn't store, for the time of one attempt. */
  const unstored = new Map<string, Save>();

  const listBy =
    (read: () => Promise<Save[]>) =>
    async (passes: Test = () => true, given?: string): Promise<Save[]> => {
      await Promise.all([preparePiiKey(), recordIdsRead().catch(() => undefined)]);
      const isMine = isOwn(given ?? (await currentAccount()));
      const saves = (await read()).filter((save) => isMine(save) && passes(save));
      return saves.map(decryptWaiting);
    };

  async function writing(write: () => Promise<void>): Promise<void> {
    try {
      // Without the ids, a follow-up deleted right after the start would count as never sent, and stay on the
      // backend.
      await Promise.all([preparePiiKey(), recordIdsRead()]);
      await write();
    } catch (error) {
      console.error(`[${tag}] 写入队列失败:`, error);
      throw error;
    } finally {
      markListsChanged();
    }
  }

  /** Returns the account's saves that pass the test, in the order of the queue. Never fails. */
  const list = listBy(stored.read);

  /** Changes the queue. `work` gets the saves of all accounts as stored. */
  const change = (work: (saves: Save[]) => Save[] | Promise<Save[]>): Promise<void> =>
    writing(() => stored.change(work));

  // A photo may wait for months until uploads are switched on. By then, its customer's temporary id is
  // forgotten.
  registerIdFollower(() => change((saves) => withPresentIds(saves, 'id')));

  const asSave = (save: NewSave, account: string): Save => {
    markNeverSent(save.parts);
    return { ...save, key: save.parts[0]!.key, account, tries: 0 };
  };

  /** Changes the save with this key, as it is stored now; null removes it. */
  function rewrite(
    saveKey: string,
    work: (save: Save) => Save | Save[] | null,
    newIds: readonly IdPair[] = [],
  ): Promise<void> {
    const left = (save: Save) => [work(save) ?? []].flat();
    const known = unstored.get(saveKey);
    if (!known)
      return writing(() =>
        stored.changeOne(saveKey, (save) => left(decryptWaiting(save)).filter(hasParts), newIds),
      );
    // A full phone has no room for refused parts as saves of their own.
    const after = left(known).at(-1);
    if (after && hasParts(after)) unstored.set(saveKey, after);
    else unstored.delete(saveKey);
    return storeWithIds([], newIds).catch(() => undefined);
  }

  return {
    tag,
    staysHere,

    list,

    /**
     * Like `list`, but fails if the storage can't be read. A merge that found an empty queue then would leave
     * visits behind.
     */
    listStrict: listBy(stored.readStrict),

    /** Waits for changes in progress, so that a visit that is just being deleted isn't sent. */
    listToSend: listBy(async () => [...(await stored.readInTurn()), ...unstored.values()]),

    /** Returns an account's saves that are still to be sent, without refused ones and what depends on them. */
    listWaiting: async (account?: string): Promise<Save[]> =>
      without(await list(undefined, account), isRefused).filter((save) => !staysHere(save)),

    /** Returns the saves of all accounts that are to stay on the phone, as stored. */
    listStaying: async (): Promise<Save[]> => (await stored.readStrict()).filter(staysHere),

    changeStaying: (work: (staying: Save[]) => Promise<Save[]>): Promise<void> =>
      change(async (saves) => {
        const before = saves.filter(staysHere);
        const after = await work(before);
        return after === before ? saves : [...saves.filter((save) => !staysHere(save)), ...after];
      }),

    /** Stores saves in one write, with lasting copies of the files that they refer to. */
    async add(added: readonly NewSave[]): Promise<Save[]> {
      await Promise.all([preparePiiKey(), recordIdsRead()]);
      const account = await currentAccount();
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
        // Must happen within the change: the answer to an earlier change of the same field is then either known
        // already, or finds these saves in the queue.
        saves = saves.map((save) => withKnownValues(save, before));
        return [...before, ...saves];
      });
      return saves;
    },

    /** Adds saves that a full phone can't store, for one attempt. */
    async addUnstored(added: readonly NewSave[]): Promise<Save[]> {
      const account = await currentAccount();
      const saves = added.map((save) => ({ ...asSave(save, account), isUnstored: true }));
      for (const save of saves) unstored.set(save.key, save);
      return saves;
    },

    /** Ends the attempt of `addUnstored`. Returns whether part of the save got no answer. */
    dropUnstored: (saveKey: string): boolean => unstored.delete(saveKey),

    rewrite,

    /** Removes a part that the backend has accepted, and stores the id of what was created. */
    finish(save: Save, part: Part, createdId: string | void): Promise<void> {
      // The draft's id must not be last: a change saved while the draft's visit is being sent would then send
      // that visit twice.
      const names = isCreate(part) && save.draft ? [save.draft, part.key] : [part.key];
      const newIds: IdPair[] = createdId ? names.map((name) => [name, createdId]) : [];
      // A visit that was deleted while it was being sent has arrived. It stays in the queue, to be deleted on
      // the backend next.
      const isLeft = (other: Part) => !isSamePart(other, part) || (other.isUndone === true && !part.isUndone);
      return rewrite(save.key, (present) => ({ ...present, parts: present.parts.filter(isLeft) }), newIds);
    },

    tidy: stored.tidy,

    /**
     * Corrects a refused save, and moves waiting changes of the same thing into it. For example, the backend
     * refuses a new customer while a change of its telephone number is waiting. If that change stayed a save of
     * its own, it would be sent after the correction and undo a number corrected there.
     */
    correctRefused: (
      saveKey: string,
      work: (save: Save, taken: readonly Part[]) => Save,
      isTaken: (part: Part) => boolean,
    ): Promise<void> =>
      change((saves) => {
        const refused = saves.find(({ key }) => key === saveKey);
        if (!refused) return saves;
        const isWaiting = (save: Save) =>
          save !== refused && !isRefused(save) && isOfRecord(refused.id)(save);
        const taken = saves.filter(isWaiting).flatMap((save) => decryptWaiting(save).parts.filter(isTaken));
        const corrected = withKnownValues(work(decryptWaiting(refused), taken), saves);
        return saves.flatMap((save) => {
          if (save === refused) return [corrected];
          return isWaiting(save) ? withParts(save, (part) => (isTaken(part) ? [] : part)) : [save];
        });
      }),

    /** Removes the account's own saves that pass the test, along with everything that depends on them. */
    async drop(passes: Test): Promise<void> {
      const isMine = isOwn(await currentAccount());
      await change((saves) => without(saves, (save) => isMine(save) && passes(save)));
    },

    /** Takes back a part, such as a deleted visit. Returns false if it isn't waiting any more. */
    async undo(partKey: string): Promise<boolean> {
      let isFound = false;
      await change((saves) => {
        isFound = saves.some(({ parts }) => parts.some(({ key }) => key === partKey));
        return isFound ? withUndone(saves, partKey) : saves;
      });
      return isFound;
    },

    /** Takes back a new customer or lead. Returns false if it isn't waiting any more. */
    async dropCreate(id: string): Promise<boolean> {
      const [isIt, isMine] = [isOfRecord(id), isOwn(await currentAccount())];
      let creation: Save | undefined;
      await change((saves) => {
        creation = saves.find((save) => isMine(save) && isIt(save) && createsRecord(save));
        return creation ? withoutRecord(saves, creation) : saves;
      });
      return creation !== undefined;
    },

    /** Changes every waiting part, whichever save it belongs to. An empty list removes the part. */
    changeParts: (work: (part: Part, save: Save) => Part | Part[]): Promise<void> =>
      change((saves) => saves.flatMap((save) => withParts(save, (part) => work(part, save)))),

    /**
     * Updates the account's other waiting changes of a record after the backend has accepted one. Call this before
     * that one leaves the queue. For a colleague who shares the phone, the accepted change may be a conflict.
     */
    noteAccepted(id: string, given: Part, account: string): Promise<void> {
      const [isIt, isMine] = [isOfRecord(id), isOwn(account)];
      return change((saves) =>
        saves.flatMap((save) =>
          isMine(save) && isIt(save) ? withParts(save, (part) => withAccepted(part, given)) : [save],
        ),
      );
    },

    /** Moves waiting visits to another customer, for merges. */
    moveWaiting: (
      fromId: string,
      toId: string,
      isMoving: (part: Part, save: Save) => boolean,
    ): Promise<void> => change((saves) => withMoved(saves, fromId, toId, isMoving)),

    /**
     * Updates the customer's copy in saves that are still waiting. After a restart, a customer with unsent
     * photos is shown from there.
     */
    async renewViews(view: Body, arrived: string): Promise<void> {
      const isMine = isOwn(await currentAccount());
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
