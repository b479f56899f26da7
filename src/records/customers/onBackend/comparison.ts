import { customerColumns, customerFields, fieldNamed, FIELDS_TOGETHER } from '@/records/base/customerFields';
import { lookUp } from '@/records/base/fields';
import type { NetCustomer } from '@/records/base/types';
import type { Body, ComparisonRules } from '@/records/queue';

import { cachedCustomer } from './customerCache';
import { netCustomerChanges, normNetCustomer } from './customerMapping';
import { findNetCustomer } from './networkCustomers';

/** Compares an unsent change of a customer with other changes and with the backend's record. */

/** Fields that are sent with every change. */
const SIGNATURE = ['created_by', 'last_edited_by'];
/** Fields that are left out of the comparison. Photos are added and removed one by one. */
const NOT_ENTERED = ['owner_user_id', 'site_photos'];
const FLAGS = customerFields.flatMap(([name, { kind }]) => (kind === 'flag' ? name : []));

/**
 * Returns the app's name of a field. Null for fields that go with every change or that the backend doesn't
 * store.
 */
export function fieldOf(spelling: string): string | null {
  const name = fieldNamed(spelling);
  return name === undefined || SIGNATURE.includes(name) ? null : name;
}

function backendValues(fields: Body): Body {
  const names = new Set(Object.keys(fields).flatMap((name) => fieldOf(name) ?? []));
  const sent = Object.entries(netCustomerChanges(fields)).map(([name, value]) => [
    name,
    value === '' ? null : value,
  ]);
  const record = normNetCustomer(Object.fromEntries(sent) as NetCustomer) as Body;
  const valueOf = (name: string) =>
    FLAGS.includes(name as never) ? ['true', '1'].includes(String(record[name])) : record[name];
  return Object.fromEntries(
    [...names].filter((name) => !NOT_ENTERED.includes(name)).map((name) => [name, valueOf(name) ?? null]),
  );
}

/** Titles of fields that have no column, or are known to users by another name. */
const TITLES: Readonly<Record<string, string>> = {
  follow_up_date: '下次跟进',
  contract_process_date: '进度日期',
  shop_sign_image: '门头照',
  latitude: '位置',
  longitude: '位置',
};

export const comparison: ComparisonRules = {
  backendValues,
  known: cachedCustomer,
  read: findNetCustomer,
  titleOf: (field) => lookUp(TITLES, field) ?? customerColumns.find(({ name }) => name === field)?.title,
  together: FIELDS_TOGETHER,
};
