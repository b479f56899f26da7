import { registerMemoryCache } from '@/core/storage/memoryCaches';

interface Answered<Item> {
  /** Null for one that is gone. */
  record: Item | null;
  /** The number of the last write that has changed it. */
  write: number;
}

/**
 * The records of one kind, one by one, as the backend has last answered them, with what it has taken since. While it
 * gives no answer, every screen still knows what one of them has shown. In memory only, and gone with the session.
 */
export function answeredRecords<Item extends { id: string }>() {
  let answered = new Map<string, Answered<Item>>();
  let writes = 0;
  /** The session that has heard of all of them. */
  let whole: typeof answered | null = null;
  registerMemoryCache(() => (answered = new Map()));

  return {
    /**
     * To be called before a request: its answer then reaches neither a later session nor a record written meanwhile.
     * `areAll`: of those that there are, or that pass the test.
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

    /** To be called before a write that the backend answers with the record as it is then. */
    expectWritten(): (record: Item) => void {
      const mine = answered;
      return (record) => void mine.set(record.id, { record, write: ++writes });
    },

    /** The backend has taken a change. Of a record that it has not spoken of before, that is too little to know it. */
    noteWritten(id: string, change: (before: Item) => Item): void {
      const before = answered.get(id)?.record;
      if (before) answered.set(id, { record: change(before), write: ++writes });
    },

    noteGone(ids: readonly string[]): void {
      for (const id of ids) answered.set(id, { record: null, write: ++writes });
    },

    /** Null for one that is gone, undefined for one that the backend has not spoken of. */
    find: (id: string): Item | null | undefined => answered.get(id)?.record,

    /** Null when nothing is known. */
    all(): Item[] | null {
      const records = [...answered.values()].flatMap(({ record }) => record ?? []);
      return records.length > 0 || whole === answered ? records : null;
    },

    /** The backend has told of all that there are. */
    isComplete: (): boolean => whole === answered,
  };
}
