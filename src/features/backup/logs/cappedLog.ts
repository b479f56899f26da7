import { jsonList } from '@/core/storage/jsonEntry';
import { accountList } from '@/core/session/account';

/**
 * The last few entries, newest first; those of an account for it alone, since an entry may lead to a backup of all it
 * sees. A stored text that is no list is an error to read, and replaced by a change.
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
