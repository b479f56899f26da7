import { jsonEntry } from '@/core/storage/jsonEntry';
import { keyValue } from '@/platform/keyValue';
import { type Fields, trimmedText } from '@/records/base/fields';

import type { CustomerFilter } from './filter';

const SAVED = [
  'status',
  'route',
  'businessType',
  'visitType',
  'time',
  'keyword',
  'customStartDate',
  'customEndDate',
] as const satisfies (keyof CustomerFilter)[];

/** The list's filter as the customer map and the statistics read it, too. */
export type CustomerListFilter = Pick<CustomerFilter, (typeof SAVED)[number]> & {
  creator: string | null;
  /** ISO time. */
  updatedAt: string;
};

const savedFilter = jsonEntry<Partial<CustomerListFilter>>('filter_global', {
  empty: () => ({}),
  accepts: (value) => value !== null && typeof value === 'object' && !Array.isArray(value),
  unreadableIsEmpty: true,
});

const isKept = (stored: Fields, next: Fields) =>
  Object.entries(next).every(([field, value]) => stored[field] === value);

/** Stored when something in it has changed. */
export async function saveFilter(filter: CustomerFilter, creator: string | null): Promise<void> {
  const next = { ...Object.fromEntries(SAVED.map((field) => [field, filter[field]])), creator };
  try {
    await savedFilter.change((stored) =>
      isKept(stored, next) ? stored : { ...next, updatedAt: new Date().toISOString() },
    );
  } catch (error) {
    console.error('保存全局筛选状态失败:', error);
  }
}

export async function dropSavedKeyword(): Promise<void> {
  await savedFilter.change((stored) => (stored.keyword ? { ...stored, keyword: '' } : stored));
}

/** Only what narrows: an empty value clears nothing that is chosen on the screen. */
export async function readSavedFilter(): Promise<Partial<CustomerFilter>> {
  // In its turn after a change that is still being stored.
  const stored = await savedFilter.change((present) => present).catch(() => ({}) as Fields);
  return given(Object.fromEntries(SAVED.map((field) => [field, stored[field]])));
}

function given(values: Fields): Partial<CustomerFilter> {
  return Object.fromEntries(
    Object.entries(values)
      .map(([field, value]) => [field, trimmedText(value)])
      .filter(([, value]) => value),
  ) as Partial<CustomerFilter>;
}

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
  // No screen narrows by it.
  filter_next_followup: null,
} as const satisfies Record<string, keyof CustomerFilter | null>;

/** What a figure of the statistics stands for: its screen stores the values under these keys and opens the customers. */
export type StatsFilterHandover = Partial<Record<keyof typeof HANDED, string>>;

/** Taken once; null when nothing was handed over. */
export async function takeHandedFilter(): Promise<Partial<CustomerFilter> | null> {
  if ((await keyValue.get(HANDED_FLAG)) !== 'true') return null;
  const values = await Promise.all(
    Object.entries(HANDED).map(async ([key, field]) => [field, field && (await keyValue.get(key))] as const),
  );
  await keyValue.removeMany([HANDED_FLAG, ...Object.keys(HANDED)]);
  return given(Object.fromEntries(values));
}

const PAGE_KEY = 'customer_list_page';

export async function readSavedPage(): Promise<number> {
  const page = Number.parseInt((await keyValue.get(PAGE_KEY).catch(() => null)) ?? '', 10);
  return page > 0 ? page : 1;
}

export const savePage = (page: number): Promise<void> =>
  keyValue.set(PAGE_KEY, String(page)).catch(() => undefined);
