import { jsonList } from '@/core/storage/jsonEntry';

import { companyFrom, type CompanyInfo } from '../companyInfo';
import { itemsOf, textOf } from '../sources/answers';

/**
 * A company that was found, stored to be viewed again without another lookup. There is one record for each
 * searched name.
 */
export interface SearchRecord {
  /** Time of the first save, in milliseconds. */
  id: string;
  /** The searched text, which may differ from the registered name. */
  companyName: string;
  /** Time of the latest save. */
  searchTime: number;
  result: CompanyInfo;
}

const MOST_RECORDS = 50;

const entry = jsonList<unknown>('company_search_records', { unreadableIsEmpty: true });

const newestFirst = (stored: unknown[]): SearchRecord[] =>
  itemsOf(stored)
    .map(({ id, companyName, searchTime, result }) => ({
      id: textOf(id),
      companyName: textOf(companyName),
      searchTime: Number(searchTime) || 0,
      result: companyFrom(result),
    }))
    .sort((a, b) => b.searchTime - a.searchTime);

/** Throws when the history can't be read. */
export const readSearchRecords = async (): Promise<SearchRecord[]> => newestFirst(await entry.readStrict());

/** Offered to screens; none calls it. */
export const getSearchRecords = (): Promise<SearchRecord[]> =>
  readSearchRecords().catch((error: unknown) => {
    console.error('Get search records error:', error);
    return [];
  });

async function noting(failureNote: string, work: Promise<unknown>): Promise<void> {
  try {
    await work;
  } catch (error) {
    console.error(failureNote, error);
    throw error;
  }
}

/** Returns an unused id, even if several records are saved within the same millisecond. */
const newId = (records: SearchRecord[], now: number): string =>
  String(Math.max(now, ...records.map(({ id }) => (Number(id) || 0) + 1)));

export const saveSearchRecord = (companyName: string, result: CompanyInfo): Promise<void> =>
  noting(
    'Save search record error:',
    entry.change((stored) => {
      const records = newestFirst(stored);
      const known = records.find((record) => record.companyName === companyName);
      const searchTime = Date.now();
      const saved = { id: known?.id ?? newId(records, searchTime), companyName, searchTime, result };
      const all = known ? records.map((record) => (record === known ? saved : record)) : [saved, ...records];
      return all.slice(0, MOST_RECORDS);
    }),
  );

export const deleteSearchRecord = (id: string): Promise<void> =>
  noting(
    'Delete search record error:',
    entry.change((stored) => newestFirst(stored).filter((record) => record.id !== id)),
  );

export const clearSearchRecords = (): Promise<void> => noting('Clear search records error:', entry.remove());
