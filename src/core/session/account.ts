import { type JsonEntry, UnreadableEntryError } from '@/core/storage/jsonEntry';

import { getAppMode } from './connectionMode';
import { getNetUser, lastNetUser } from './netToken';
import { userPhone } from './signedIn';

/**
 * Colleagues share phones. What the phone keeps for one of them has the mark `account` and is there for nobody else; what
 * has none, like all that older versions stored, is there for everybody.
 */
export interface Owned {
  account?: string;
}

/** The offline edition has no accounts, and counts as one. */
export const OFFLINE = 'offline';

/**
 * Who uses the phone now. After the end of a session that is still its user: a customer who stands half entered in the
 * form then becomes their draft, not that of whoever signs in next.
 */
export async function presentAccount(): Promise<string> {
  if ((await getAppMode()) === 'offline') return OFFLINE;
  const user = (await getNetUser()) ?? lastNetUser();
  return String(user?.id ?? user?.phone ?? (await userPhone.readStrict()));
}

export const isOwn =
  (present: string) =>
  (item: Owned | null | undefined): boolean =>
    !item?.account || item.account === present;

/** For wipes, which reach the offline edition from either, and leave to each account what may still wait for the backend. */
export const isOfNetworkAccount = ({ account }: Owned): boolean => Boolean(account) && account !== OFFLINE;

/** What the present user may see, and the rest. A list without marks comes back as it is. */
export async function dividedByAccount<Item extends Owned>(
  list: Item[],
): Promise<{ own: Item[]; others: Item[] }> {
  if (!list.some((item) => item?.account)) return { own: list, others: [] };
  const isMine = isOwn(await presentAccount());
  return { own: list.filter(isMine), others: list.filter((item) => !isMine(item)) };
}

const idOf = (item: unknown) => (item as { id?: unknown } | null)?.id;

type AccountList<Item> = Pick<JsonEntry<Item[]>, 'read' | 'readStrict' | 'change' | 'write'>;

/**
 * A stored list that all users of the phone share, where each finds and changes only what is theirs. Readers never see the
 * mark, so none goes to another phone with a backup.
 */
export function accountList<Item extends object>(entry: JsonEntry<Item[]>): AccountList<Item> {
  type Marked = Item & Owned;
  const withoutMark = ({ account: _, ...item }: Marked) => item as unknown as Item;
  const shown = (own: Marked[]) => own.map((item) => (item?.account ? withoutMark(item) : item));
  /** An older version's rows stay everybody's: the offline edition would lose them to the first account that writes here. */
  const marked = (own: readonly Item[], account: string, before: readonly Marked[]) => {
    const everybodys = new Set(before.filter((item) => !item?.account).map(idOf));
    return own.map((item) => (everybodys.has(idOf(item)) ? item : { ...item, account }));
  };
  const change: AccountList<Item>['change'] = async (work) => {
    let after: Item[] = [];
    await entry.change(async (all: Marked[]) => {
      // Read once: somebody else may sign in while the work goes on.
      const account = await presentAccount();
      const isMine = isOwn(account);
      const own = shown(all.filter(isMine));
      after = await work(own);
      return after === own ? all : [...marked(after, account, all), ...all.filter((item) => !isMine(item))];
    });
    return after;
  };
  const readStrict = async () => shown((await dividedByAccount<Marked>(await entry.readStrict())).own);
  return {
    readStrict,
    read: () => readStrict().catch(() => []),
    change,
    async write(list) {
      try {
        await change(() => list);
      } catch (error) {
        if (!(error instanceof UnreadableEntryError)) throw error;
        await entry.write(marked(list, await presentAccount(), []));
      }
    },
  };
}
