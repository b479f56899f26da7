import { type JsonEntry, UnreadableEntryError } from '@/core/storage/jsonEntry';

import { draftAccount } from './draftAccount';

type Row = { id: string | number };
type Marked<Item> = Item & { _account?: string };

type AccountList<Item> = Pick<JsonEntry<Item[]>, 'readStrict' | 'change' | 'write'>;

function ownRows<Item>(all: Marked<Item>[], account: string | undefined): Item[] {
  if (!all.some((row) => row?._account)) return all;
  return all.flatMap((row) => {
    if (!row?._account) return [row];
    const { _account, ...item } = row;
    return _account === account ? [item as Item] : [];
  });
}

/** Rows that were there keep their mark, or stay without one. */
function withOwnRows<Item extends Row>(all: Marked<Item>[], own: Item[], account: string | undefined) {
  const others = all.filter((row) => row?._account && row._account !== account);
  const unmarked = new Set(all.filter((row) => !row?._account).map((row) => row?.id));
  const marked = own.map((row) => (account && !unmarked.has(row?.id) ? { ...row, _account: account } : row));
  return [...marked, ...others];
}

/**
 * A list on the phone that all its users share. What an account or the offline edition adds is there for nobody else,
 * like its drafts; readers never see the mark.
 */
export function accountList<Item extends Row>(entry: JsonEntry<Marked<Item>[]>): AccountList<Item> {
  const change: AccountList<Item>['change'] = async (work) => {
    let after: Item[] = [];
    await entry.change(async (all) => {
      const account = await draftAccount();
      const before = ownRows(all, account);
      after = await work(before);
      return after === before ? all : withOwnRows(all, after, account);
    });
    return after;
  };
  return {
    change,
    readStrict: async () => ownRows(await entry.readStrict(), await draftAccount()),
    async write(list) {
      try {
        await change(() => list);
      } catch (error) {
        if (!(error instanceof UnreadableEntryError)) throw error;
        await entry.write(withOwnRows([], list, await draftAccount()));
      }
    },
  };
}
