import { customerFields, FIELDS_TOGETHER, namesOf } from '@/records/base/customerFields';
import type { NetCustomer } from '@/records/base/types';
import type { Body, Compared } from '@/records/queue';

import { netCustomerChanges, normNetCustomer } from './customerMapping';
import { findNetCustomer } from './networkCustomers';
import { answeredCustomer } from './store/answered';

/** How a waiting change of a customer is compared with others and with the customer itself. */

const NAMES = new Map<string, string>(
  customerFields.flatMap(([name]) => namesOf(name).map((one) => [one, name])),
);
/** They go with every change. */
const SIGNATURE = ['created_by', 'last_edited_by'];
/** Photos are added and taken out one by one. */
const NOT_ENTERED = ['owner_user_id', 'site_photos'];
const FLAGS = customerFields.flatMap(([name, { kind }]) => (kind === 'flag' ? name : []));

/** Null also for what the backend doesn't keep. */
export function fieldOf(spelling: string): string | null {
  const name = NAMES.get(spelling);
  return name === undefined || SIGNATURE.includes(name) ? null : name;
}

function told(fields: Body): Body {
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

export const compared: Compared = {
  told,
  known: answeredCustomer,
  read: findNetCustomer,
  together: FIELDS_TOGETHER,
};
