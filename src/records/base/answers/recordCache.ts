import { registerMemoryCache } from '@/core/storage/memoryCaches';

interface Answered<Item> {
  /** Null if the backend no longer has the record, or no longer shows it to this user. */
  record: Item | null;
  /** Number of the last write that changed the record. */
  write: number;
}

/**
 * Caches single records of one kind as the backend last sent them, including later writes. While the backend
 * doesn't respond, every screen can show what another one has loaded. Kept in memory until sign-out.
 */
export function recordCache<Item extends { id: string }>() {
  let answered = new Map<string, Answered<Item>>();
  let writes = 0;
  /** Equals `answered` once the backend has sent all existing records in this session. */
  let whole: typeof answered | null = null;
  registerMemoryCache(() => (answered = new Map()));

  return {
    /**
     * Call this before a request, and pass the answer to the function that it returns. The answer then changes
     * neither records that were written in the meantime nor the cache of a later session.
     * `areAll`: the answer contains all records that exist, or all that pass the test. Others are removed from
     * the cache.
     */
    expect(): (
      records: readonly Item[],
      options?: { areAll?: boolean | ((record: Item) => boolean) },
    ) => void {
      const [mine, askedAt] = [answered, writes];
      const isNewer = (id: string) => (mine.get(id)?.write ?? 0) > askedAt;
      return (records, { areAll = false } = {}) => {
        const isMeant = typeof areAll === 'function' ? areAll : () => areAll;
        for (const [id, { record }] of mine) if (!isNewer(id) && record && isMeant(record)) mine.delete(id);
        if (areAll === true) whole = mine;
        for (const record of records)
          if (!isNewer(record.id)) mine.set(record.id, { record, write: askedAt });
      };
    },

    /**
     * Call this before a write that the backend answers with the updated record, and pass that to the function
     * it returns.
     */
    expectWritten(): (record: Item) => void {
      const mine = answered;
      return (record) => void mine.set(record.id, { record, write: ++writes });
    },

    /**
     * Applies a change that the backend has accepted. Does nothing for a record that isn't cached, since the
     * change alone doesn't make a whole record.
     */
    noteWritten(id: string, change: (before: Item) => Item): void {
      const before = answered.get(id)?.record;
      if (before) answered.set(id, { record: change(before), write: ++writes });
    },

    noteGone(ids: readonly string[]): void {
      for (const id of ids) answered.set(id, { record: null, write: ++writes });
    },

    /** Returns null for a record that is gone, undefined for an unknown one. */
    find: (id: string): Item | null | undefined => answered.get(id)?.record,

    /** Returns all cached records, or null if nothing is known yet. */
    all(): Item[] | null {
      const records = [...answered.values()].flatMap(({ record }) => record ?? []);
      return records.length > 0 || whole === answered ? records : null;
    },

    /** Tells whether the backend has sent all existing records. */
    isComplete: (): boolean => whole === answered,
  };
}
