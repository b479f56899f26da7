import { textEntry } from '@/core/storage/textEntry';
import { keyValue } from '@/platform/keyValue';
import { givenTexts } from '@/records/customers';

import type { CustomerFilter } from './filter';

const HANDED_FLAG = 'filter_from_stats';
const HANDED = {
  filter_status: 'status',
  filter_region: 'route',
  filter_business_type: 'businessType',
  filter_time: 'time',
  filter_visit_type: 'visitType',
  filter_renewal_status: 'renewalStatus',
  filter_contract_progress: 'contractProgress',
  filter_contract_expiry: 'contractExpiry',
  filter_renewal_date: 'renewalDate',
  filter_visit_count: 'visitCount',
  filter_visit_content: 'visitNote',
  // Accepted, but ignored: no screen filters by the next follow-up.
  filter_next_followup: null,
} as const satisfies Record<string, keyof CustomerFilter | null>;

/** The filter behind a figure of the statistics, stored under these keys when the user opens its customers. */
export type StatsFilterHandover = Partial<Record<keyof typeof HANDED, string>>;

/** Stores a filter that the customer list applies when it next gains focus, in place of an earlier one. */
export async function handOverFilter(handover: StatsFilterHandover): Promise<void> {
  await keyValue.removeMany(Object.keys(HANDED));
  await keyValue.set(HANDED_FLAG, 'true');
  try {
    for (const [key, value] of Object.entries(handover)) await keyValue.set(key, value);
  } catch (error) {
    // The flag alone would clear the list's filters.
    await keyValue.remove(HANDED_FLAG);
    throw error;
  }
}

/** Returns and removes the filter that was handed over; null if there is none. */
export async function takeHandedFilter(): Promise<Partial<CustomerFilter> | null> {
  if ((await keyValue.get(HANDED_FLAG)) !== 'true') return null;
  const values = await Promise.all(
    Object.entries(HANDED).map(async ([key, field]) => [field, field && (await keyValue.get(key))] as const),
  );
  await keyValue.removeMany([HANDED_FLAG, ...Object.keys(HANDED)]);
  return givenTexts(Object.fromEntries(values));
}

const savedPage = textEntry('customer_list_page');

export async function readSavedPage(): Promise<number> {
  const page = Number.parseInt(await savedPage.read(), 10);
  return page > 0 ? page : 1;
}

export const savePage = (page: number): Promise<void> => savedPage.write(String(page)).catch(() => undefined);
