import { jsonList } from '@/core/storage/jsonEntry';
import { accountList } from '@/core/session/account';

/**
 * Creates a log of the latest entries, newest first. Each account has its own, since an entry may lead to a
 * backup of all that the account can see. Reading a damaged list throws; a change replaces it.
 */
export function cappedLog<Entry extends { id: string }>(key: string, most: number) {
  const stored = accountList(jsonList<Entry>(key, { unreadableIsEmpty: true }));
  return {
    read: accountList(jsonList<Entry>(key)).readStrict,
    add: (entry: Entry) => stored.change((entries) => [entry, ...entries].slice(0, most)),
    remove: (id: string) => stored.change((entries) => entries.filter((entry) => entry.id !== id)),
    clear: () => stored.write([]),
  };
}
