import { type Fields, firstPresent, trimmedText } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';

import { textOf } from '../../fields';
import { idOf, pickCustomerName, pickCustomerPhone } from './pickers';

/** Tells the customers that were met before: by id, or by name where the telephone numbers don't differ. */
export function createDedupRegistry() {
  const ids = new Set<string>();
  const phonesByName = new Map<string, Set<string>>();
  return {
    isDuplicate(row: Fields | null | undefined): boolean {
      if (!row || ids.has(idOf(row))) return true;
      const phones = phonesByName.get(pickCustomerName(row));
      if (!phones) return false;
      const phone = pickCustomerPhone(row);
      return !phone || phones.has(phone) || phones.has('');
    },
    add(row: Fields): void {
      const [id, name] = [idOf(row), pickCustomerName(row)];
      if (id) ids.add(id);
      if (name)
        phonesByName.set(name, (phonesByName.get(name) ?? new Set<string>()).add(pickCustomerPhone(row)));
    },
  };
}

const NAMES = [
  'shop_sign_name',
  'shopSignName',
  'shop_name',
  'name',
  'customer_name',
  'customerName',
  'company_name',
  'companyName',
];
const TIMES = ['updated_at', 'updatedAt', 'last_visit_at', 'lastVisitAt', 'created_at', 'createdAt'];
/** A later record that leaves one of these blank does not take it away. */
const KEPT_WHEN_BLANK = [
  'status',
  'customer_status',
  'customerStatus',
  'contact_phone',
  'contactPhone',
  'phone',
  'shop_sign_name',
  'name',
  'company_name',
  'owner_user_id',
  'ownerUserId',
];

const norm = (name: string) => name && name.replace(/[\s（）()·、,，.。\-—_]/g, '').toLowerCase();
const ts = (row: Fields) => timeOf(firstPresent(row, ...TIMES)) || 0;

function keysOf(row: Fields): string[] {
  const id = idOf(row).trim();
  const names = NAMES.map((field) => norm(textOf(row, field))).filter(Boolean);
  return [...names.map((name) => `n:${name}`), ...(id ? [`i:${id}`] : [])];
}

function latestOf<Row extends Fields>(kept: Row, row: Row): Row {
  const [keptTime, time] = [ts(kept), ts(row)];
  if (time <= keptTime && (time !== 0 || keptTime !== 0)) return kept;
  const filled = KEPT_WHEN_BLANK.filter((field) => !trimmedText(row[field]) && trimmedText(kept[field]));
  return { ...kept, ...row, ...Object.fromEntries(filled.map((field) => [field, kept[field]])) };
}

/** Records that share an id or any name become one row, which stands where the first of them stood. */
export function dedupeKeepLatest<Row extends Fields>(rows: readonly Row[]): Row[] {
  const kept: Row[] = [];
  const placeOfKey = new Map<string, number>();
  for (const row of rows) {
    const keys = keysOf(row);
    const place = placeOfKey.get(keys.find((key) => placeOfKey.has(key)) ?? '') ?? kept.length;
    const earlier = kept[place];
    kept[place] = earlier ? latestOf(earlier, row) : row;
    for (const key of keys) if (!placeOfKey.has(key)) placeOfKey.set(key, place);
  }
  return kept;
}
