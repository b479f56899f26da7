import { getNetUser } from '@/core/session/netToken';
import { markListsChanged } from '@/records/base/answers/networkListCache';

import { isToStay, kindOf } from './parts';
import { type IdPair, presentId, recordIdsRead, storeWithIds } from './recordIds';
import { isSamePart, type Part, partName, type Save } from './saves';
import { type StoredOptions, storedSaves } from './storedSaves';

export interface StoreOptions extends StoredOptions {
  /** Names the queue on the console. */
  tag: string;
  /** Called before anything is sealed or opened. */
  prepare?: () => Promise<unknown>;
  /** How personal data is read. */
  open?: <Item>(record: Item) => Item;
  /** Saves that are to stay on the phone; unless given, those with nothing but parts that are. */
  staysHere?: (save: Save) => boolean;
}

type Account = string | undefined;
type Test = (save: Save) => boolean;
export type NewSave = Omit<Save, 'tries' | 'account' | 'key'>;

/** Whose changes are shown and sent. */
export async function signedInAccount(): Promise<Account> {
  const user = await getNetUser();
  return user ? String(user.id ?? user.phone) : undefined;
}

export const isOfRecord =
  (id: string): Test =>
  (save) =>
    presentId(save.id) === presentId(id);

const withoutParts = (save: Save, isGoing: (part: Part) => boolean): Save[] => {
  const parts = save.parts.filter((part) => !isGoing(part));
  if (parts.length === save.parts.length) return [save];
  return parts.length > 0 ? [{ ...save, parts }] : [];
};

/** The saves of one kind of record that the backend has not taken yet, as they are stored. */
export function saveStore({ tag, ...options }: StoreOptions) {
  const { key, kinds, prepare = async () => undefined, open = <Item>(record: Item) => record } = options;
  const { staysHere = ({ parts, refused }) => refused === undefined && parts.every(isToStay) } = options;
  const isCreate = ({ kind, isUndone }: Part) => kind === kinds.create && !isUndone;
  const stored = storedSaves(options);

  /** Parts that this run of the app has stored and never sent, by name. */
  const fresh = new Set<string>();
  /** For the time of one attempt: what a full phone could not store. */
  const unstored = new Map<string, Save>();

  const isOf = (account: Account) => (save: Save) => !save.account || save.account === account;

  const listBy =
    (read: () => Promise<Save[]>) =>
    async (passes: Test = () => true, given?: Account): Promise<Save[]> => {
      await prepare();
      const isMine = isOf(given ?? (await signedInAccount()));
      const saves = (await read()).filter((save) => isMine(save) && passes(save));
      return saves.map(open);
    };

  /** An account's saves that pass the test, in the order of the queue. Never fails. */
  const list = listBy(stored.read);

  /** For whoever acts on what waits: a storage that cannot be read must not be taken for an empty queue. */
  const listStrict = listBy(stored.readStrict);

  /** In its turn among the changes: what is sent has not just been deleted. */
  const listToSend = listBy(stored.readInTurn);

  /** Strictly, and as they are stored: also those of others. */
  const listOfAll = async (passes: Test): Promise<Save[]> => (await stored.readStrict()).filter(passes);

  async function writing(write: () => Promise<void>): Promise<void> {
    try {
      await prepare();
      await write();
    } catch (error) {
      console.error(`[${tag}] 写入队列失败:`, error);
      throw error;
    } finally {
      markListsChanged();
    }
  }

  /**
   * One write. The work gets everybody's saves as they are stored, and may answer the very list it was given. What it
   * has changed is sealed; ids made by the backend are stored with it.
   */
  const change = (
    work: (saves: Save[]) => Save[] | Promise<Save[]>,
    made: readonly IdPair[] = [],
  ): Promise<void> => writing(() => stored.change(work, made));

  const isFresh = (part: Pick<Part, 'kind' | 'key'>): boolean => fresh.has(partName(part));

  /** To be asked before a part is sent: false when an earlier attempt may have arrived. */
  const takeFresh = (part: Part): boolean => fresh.delete(partName(part));

  const noteFresh = (saves: readonly Save[]) => {
    for (const { parts } of saves) for (const part of parts) if (!part.sent) fresh.add(partName(part));
  };

  /** Stores saves as they are, many at once in one write, with lasting copies of the files that they name. */
  async function add(added: readonly NewSave[]): Promise<Save[]> {
    await Promise.all([prepare(), recordIdsRead()]);
    const account = await signedInAccount();
    const saves: Save[] = [];
    for (const save of added) {
      const parts: Part[] = [];
      for (const part of save.parts) {
        const { keep } = kindOf(part);
        parts.push(keep ? { ...part, data: await keep(part.data) } : part);
      }
      saves.push({ ...save, parts, key: parts[0]!.key, account, tries: 0 });
    }
    noteFresh(saves);
    await change((before) => [...before, ...saves]);
    return saves;
  }

  /** For one attempt only, which nothing outlives. */
  function addUnstored(added: readonly NewSave[], account: Account): Save[] {
    const saves = added.map((save) => ({ ...save, key: save.parts[0]!.key, account, tries: 0 }));
    noteFresh(saves);
    for (const save of saves) unstored.set(save.key, save);
    return saves;
  }

  /** Lays a change over the save with this key, as it is stored by now; null takes it out. */
  const rewrite = (
    saveKey: string,
    work: (save: Save) => Save | Save[] | null,
    made: readonly IdPair[] = [],
  ) => {
    const known = unstored.get(saveKey);
    if (known) {
      // What is split off it was refused, and cannot be kept.
      const after = [work(known)].flat().at(-1);
      if (after?.parts.length) unstored.set(saveKey, after);
      else unstored.delete(saveKey);
      return storeWithIds([], made).catch(() => undefined);
    }
    const left = (save: Save) => [work(open(save)) ?? []].flat().filter(({ parts }) => parts.length > 0);
    return writing(() => stored.changeOne(saveKey, left, made));
  };

  /**
   * Lays a change over a refused save, with what waits behind it for the same thing: sent after it, that would undo what
   * is typed now.
   */
  const takeIn = (
    saveKey: string,
    work: (save: Save, taken: readonly Part[]) => Save,
    isTaken: (part: Part) => boolean,
  ): Promise<void> =>
    change((saves) => {
      const own = saves.find(({ key: other }) => other === saveKey);
      if (!own) return saves;
      const isBehind = (save: Save) => save !== own && save.refused === undefined && isOfRecord(own.id)(save);
      const taken = saves.filter(isBehind).flatMap((save) => open(save).parts.filter(isTaken));
      return saves.flatMap((save) => {
        if (save === own) return [work(open(own), taken)];
        return isBehind(save) ? withoutParts(save, isTaken) : [save];
      });
    });

  /** A part leaves its save only when the backend has taken it, with the id of what was made. */
  function finish(save: Save, part: Part, madeId: string | void): Promise<void> {
    // The last one names the record's turn.
    const names = isCreate(part) && save.draft ? [save.draft, part.key] : [part.key];
    const made: IdPair[] = madeId ? names.map((name) => [name, madeId]) : [];
    // What was deleted while it was on its way is taken back next.
    const isLeft = (other: Part) => !isSamePart(other, part) || (other.isUndone === true && !part.isUndone);
    return rewrite(save.key, (present) => ({ ...present, parts: present.parts.filter(isLeft) }), made);
  }

  /** Takes the account's own saves out, with all that has no meaning without them. */
  async function drop(passes: Test, given?: Account): Promise<void> {
    const isMine = isOf(given ?? (await signedInAccount()));
    await change((saves) => {
      const going = saves.filter((save) => isMine(save) && passes(save));
      if (going.length === 0) return saves;
      const keys = new Set(going.flatMap(({ parts }) => parts.map((part) => part.key)));
      const records = new Set(
        going.filter(({ parts }) => parts.some(isCreate)).map(({ id }) => presentId(id)),
      );
      return saves.flatMap((save) => {
        if (going.includes(save) || records.has(presentId(save.id))) return [];
        return withoutParts(save, ({ after }) => keys.has(after ?? ''));
      });
    });
  }

  /** Whatever save they stand in. */
  const dropParts = (isGoing: (part: Part) => boolean): Promise<void> =>
    change((saves) =>
      saves.some(({ parts }) => parts.some(isGoing))
        ? saves.flatMap((save) => withoutParts(save, isGoing))
        : saves,
    );

  /**
   * Takes back what the user has deleted, with what has no meaning without it. It may have arrived: then it is looked for.
   * False when it does not wait, or not any more.
   */
  async function undo(partKey: string): Promise<boolean> {
    let isFound = false;
    await change((saves) => {
      isFound = saves.some(({ parts }) => parts.some(({ key: name }) => name === partKey));
      if (!isFound) return saves;
      return saves.flatMap((save) => {
        if (!save.parts.some((part) => part.key === partKey || part.after === partKey)) return [save];
        if (save.refused !== undefined && save.key === partKey) return [];
        const parts = save.parts.flatMap((part) => {
          if (part.after === partKey) return [];
          if (part.key !== partKey) return [part];
          return save.refused !== undefined || isFresh(part) ? [] : [{ ...part, isUndone: true }];
        });
        return parts.length > 0 ? [{ ...save, parts }] : [];
      });
    });
    return isFound;
  }

  /**
   * A record that is still to be made goes with all that waits for it; what may have arrived is looked for later.
   * False when no such record waits, or not any more.
   */
  async function dropCreate(id: string): Promise<boolean> {
    await recordIdsRead();
    const [isIt, isMine] = [isOfRecord(id), isOf(await signedInAccount())];
    let made: Save | undefined;
    await change((saves) => {
      made = saves.find((save) => isMine(save) && isIt(save) && save.parts.some(isCreate));
      const create = made?.parts.find(isCreate);
      if (!create) return saves;
      const isUnsent = isFresh(create) || made?.refused !== undefined;
      return saves.flatMap((save) => {
        if (!isIt(save)) return [save];
        if (isUnsent || save !== made) return [];
        const parts = save.parts.filter(isCreate).map((part) => ({ ...part, isUndone: true }));
        return [{ ...save, parts, view: undefined }];
      });
    });
    return made !== undefined;
  }

  /** The saves that make a record, with those that refuse or ask. */
  const creates = async (): Promise<Save[]> => list((save) => save.parts.some(isCreate));

  /** Of an account's saves those that are still to be sent: not what was refused, nor what hangs on that. */
  function waitingIn(saves: readonly Save[]): Save[] {
    const refused = saves.filter((save) => save.refused !== undefined);
    const keys = new Set(refused.flatMap(({ parts }) => parts.map(({ key: name }) => name)));
    const records = new Set(
      refused.filter(({ parts }) => parts.some(isCreate)).map(({ id }) => presentId(id)),
    );
    const hangs = ({ id, parts }: Save) =>
      records.has(presentId(id)) || parts.every(({ after }) => after !== undefined && keys.has(after));
    return saves.filter((save) => save.refused === undefined && !staysHere(save) && !hangs(save));
  }

  const count = async (): Promise<number> => waitingIn(await list()).length;

  return {
    key,
    tag,
    kinds,
    isFresh,
    takeFresh,
    unstored,
    waitingIn,
    staysHere,
    list,
    listStrict,
    listToSend,
    listOfAll,
    creates,
    count,
    add,
    addUnstored,
    change,
    tidy: stored.tidy,
    rewrite,
    takeIn,
    finish,
    drop,
    dropParts,
    undo,
    dropCreate,
  };
}

export type SaveStore = ReturnType<typeof saveStore>;
