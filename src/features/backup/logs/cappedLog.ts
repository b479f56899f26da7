import { jsonList } from '@/core/storage/jsonEntry';

/** The last few entries, newest first. A stored text that is no list is an error to read, and replaced by a change. */
export function cappedLog<Entry extends { id: string }>(key: string, most: number) {
  const stored = jsonList<Entry>(key, { unreadableIsEmpty: true });
  return {
    read: jsonList<Entry>(key).readStrict,
    add: (entry: Entry) => stored.change((entries) => [entry, ...entries].slice(0, most)),
    remove: (id: string) => stored.change((entries) => entries.filter((entry) => entry.id !== id)),
    clear: stored.remove,
  };
}
