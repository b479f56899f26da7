import { type JsonEntry, UnreadableEntryError } from '@/core/storage/jsonEntry';

import { getAppMode } from './connectionMode';
import { getNetUser, lastKnownUser } from './netToken';
import { userPhone } from './signedIn';

/**
 * Data that the phone keeps for one account, since colleagues may share a phone. Nobody else sees it. Data
 * without an account, like all that older versions stored, is visible to everyone.
 */
export interface Owned {
  account?: string;
}

/** The offline edition has no accounts, and counts as one. */
export const OFFLINE = 'offline';

/**
 * Returns the account that uses the phone. After its session has ended this is still the same one, so that an
 * unfinished form becomes this user's draft, not that of the next user.
 */
export async function currentAccount(): Promise<string> {
  if ((await getAppMode()) === 'offline') return OFFLINE;
  const user = (await getNetUser()) ?? lastKnownUser();
  return String(user?.id ?? user?.phone ?? (await userPhone.readStrict()));
}

export const isOwn =
  (present: string) =>
  (item: Owned | null | undefined): boolean =>
    !item?.account || item.account === present;

/**
 * Returns true for items of network accounts. Wipes keep those of other accounts, which may not be uploaded
 * yet, but always remove those of the offline edition.
 */
export const isOfNetworkAccount = ({ account }: Owned): boolean => Boolean(account) && account !== OFFLINE;

/** Splits a list into the current account's items and those of others. Items without account are `own`. */
export async function splitByAccount<Item extends Owned>(
  list: Item[],
): Promise<{ own: Item[]; others: Item[] }> {
  if (!list.some((item) => item?.account)) return { own: list, others: [] };
  const isMine = isOwn(await currentAccount());
  return { own: list.filter(isMine), others: list.filter((item) => !isMine(item)) };
}

const idOf = (item: unknown) => (item as { id?: unknown } | null)?.id;

type AccountList<Item> = Pick<JsonEntry<Item[]>, 'read' | 'readStrict' | 'change' | 'write'>;

/**
 * Creates a stored list shared by all accounts on the phone, each of which reads and changes only its own
 * items. Readers never see the `account` field, so backups don't carry it to another phone. If older versions
 * have stored the list without accounts, its items need an `id`.
 */
export function accountList<Item extends object>(entry: JsonEntry<Item[]>): AccountList<Item> {
  type Marked = Item & Owned;
  const withoutMark = ({ account: _, ...item }: Marked) => item as unknown as Item;
  const shown = (own: Marked[]) => own.map((item) => (item?.account ? withoutMark(item) : item));
  /**
   * Adds the account to the items. Those of an older version stay visible to everyone: the offline edition
   * would otherwise lose them to the first account that writes here.
   */
  const marked = (own: readonly Item[], account: string, before: readonly Marked[]) => {
    const everybodys = new Set(before.filter((item) => !item?.account).map(idOf));
    return own.map((item) => (everybodys.has(idOf(item)) ? item : { ...item, account }));
  };
  const change: AccountList<Item>['change'] = async (work) => {
    let after: Item[] = [];
    await entry.change(async (all: Marked[]) => {
      // Reads the account only once, since another user may sign in meanwhile.
      const account = await currentAccount();
      const isMine = isOwn(account);
      const own = shown(all.filter(isMine));
      after = await work(own);
      return after === own ? all : [...marked(after, account, all), ...all.filter((item) => !isMine(item))];
    });
    return after;
  };
  const readStrict = async () => shown((await splitByAccount<Marked>(await entry.readStrict())).own);
  return {
    readStrict,
    read: () => readStrict().catch(() => []),
    change,
    async write(list) {
      try {
        await change(() => list);
      } catch (error) {
        if (!(error instanceof UnreadableEntryError)) throw error;
        await entry.write(marked(list, await currentAccount(), []));
      }
    },
  };
}
