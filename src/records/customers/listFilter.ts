import { jsonRecord } from '@/core/storage/jsonEntry';
import { type Fields, trimmedText } from '@/records/base/fields';

const SAVED = [
  'status',
  'route',
  'businessType',
  'visitType',
  'time',
  'keyword',
  'customStartDate',
  'customEndDate',
] as const;

/** An empty value doesn't filter anything. */
type Narrowing = Record<(typeof SAVED)[number], string>;

/** The filter of the customer list as stored. The customer map reads it, too. */
export type CustomerListFilter = Narrowing & {
  creator: string | null;
  /** ISO time. */
  updatedAt: string;
};

const savedFilter = jsonRecord<Partial<CustomerListFilter>>('filter_global', { unreadableIsEmpty: true });

const isKept = (stored: Fields, next: Fields) =>
  Object.entries(next).every(([field, value]) => stored[field] === value);

/** Stores the filter if it has changed. */
export async function saveFilter(filter: Narrowing, creator: string | null): Promise<void> {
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

/** Reads the stored filter without its empty values, which would clear what is selected on the screen. */
export async function readSavedFilter(): Promise<Partial<Narrowing>> {
  // `change` waits for writes in progress: the map may be opened while the list is still storing the filter.
  const stored = await savedFilter.change((present) => present).catch(() => ({}) as Fields);
  return givenTexts(Object.fromEntries(SAVED.map((field) => [field, stored[field]])));
}

/** Returns the non-empty values, trimmed. */
export function givenTexts(values: Fields): Record<string, string> {
  return Object.fromEntries(
    Object.entries(values)
      .map(([field, value]) => [field, trimmedText(value)])
      .filter(([, value]) => value),
  ) as Record<string, string>;
}
