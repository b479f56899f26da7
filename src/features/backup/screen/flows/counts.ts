import { mapInPool, withTimeout } from '@/core/lib/async';
import { isRecord } from '@/core/lib/json';
import { getAppModeOr } from '@/core/session/connectionMode';
import type { Fields } from '@/records/base/fields';
import { readStoredList } from '@/records/base/fields';
import { getCustomerBills } from '@/records/files/customerFiles';
import { readFileLists } from '@/records/files/fileLists';

import { countOf, listOf, type Lists } from '../../data/backupData';
import type { DateRange, RecordCount } from '../../logs/history';

/** The figures of a backup that its history entry shows. */

const ASKED_AT_ONCE = 6;
const LONGEST_ASKING_MS = 5000;

async function billsOnPhone(customerIds: readonly string[]): Promise<unknown[]> {
  const ids = new Set(customerIds);
  const lists = await readFileLists((id) => ids.has(id), { isStrict: false }).catch(() => []);
  return lists.flatMap(({ kind, files }) => (kind === 'bill' ? files : []));
}

/** Returns the bills that arrive in time, since each customer takes a request. */
async function billsOnBackend(customerIds: readonly string[]): Promise<unknown[]> {
  const found: unknown[][] = [];
  let isOver = false;
  const asking = mapInPool(customerIds, ASKED_AT_ONCE, async (id) => {
    if (!isOver) found.push(await getCustomerBills(id).catch(() => []));
  });
  await withTimeout(asking, LONGEST_ASKING_MS, 'Timeout').catch(() => undefined);
  isOver = true;
  return found.flat();
}

const isPdf = ({ file_type, file_path }: Fields) => file_type === 'pdf' || String(file_path).endsWith('.pdf');

/**
 * Counts photos, bills and PDF files. The bills are those that the customers have now, even if the data comes
 * from a file. Never throws.
 */
export async function calculateDetailedCounts(data: Lists) {
  const customers = listOf(data, 'customers');
  const ids = customers.map(({ id }) => String(id));
  const read = (await getAppModeOr('network')) === 'network' ? billsOnBackend : billsOnPhone;
  const bills = (await read(ids)).filter(isRecord);
  return {
    sitePhotos: customers.reduce(
      (sum, { site_photos }) => sum + (readStoredList(site_photos)?.length ?? 0),
      0,
    ),
    electricityBills: bills.length,
    pdfFiles: bills.filter(isPdf).length,
  };
}

export const recordCountOf = async (data: Lists): Promise<RecordCount> => ({
  customers: countOf(data, 'customers'),
  visits: countOf(data, 'visits'),
  outcallCustomers: countOf(data, 'outcallCustomers'),
  fuelRecords: countOf(data, 'fuelRecords'),
  reminders: countOf(data, 'reminders'),
  messages: 0,
  contractWarnings: 0,
  photos: 0,
  ...(await calculateDetailedCounts(data)),
});

export function dateRangeOf(data: Lists): DateRange {
  const times = listOf(data, 'customers')
    .flatMap(({ createdAt, lastVisitAt }) => [createdAt, lastVisitAt])
    .filter((time): time is string => typeof time === 'string' && time !== '')
    .sort();
  return { earliest: times[0] ?? null, latest: times.at(-1) ?? null };
}
