import { dateKeyToLocal } from '@/core/lib/dateKeys';
import { momentText } from '@/core/lib/dateText';
import { type DayWindow, isInWindow } from '@/core/lib/dayWindows';
import { storedRemark } from '@/records/base/customerFields';
import { type Fields, firstText, readStoredList } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import type { VisitKind, VisitView } from '@/records/customers';
import { withAgreedPrices } from '@/records/vocabulary/quotes';

export type VisitTypeFilter = VisitKind | 'all';

export const UNKNOWN_CUSTOMER = '未知客户';

type Visited = VisitView & { kind: VisitKind };

/**
 * Converts a visit to a row, with the customer's data where the visit has none. Missing values are empty
 * strings.
 */
function rowOf({ visit, ...view }: Visited, customer: Fields, name: string) {
  const either = (field: string) => firstText(visit, field) || firstText(customer, field);
  const [competitor = '', competitorPrice = ''] = firstText(customer, 'competitor_info').split(',');
  const customerStatus =
    firstText(visit, 'customerStatus', 'customer_status') || firstText(customer, 'status');
  return {
    id: visit.id,
    customer_id: view.customerId,
    shop_sign_name: firstText(visit, 'customerName') || name || UNKNOWN_CUSTOMER,
    company_name: firstText(customer, 'company_name'),
    contact_name: firstText(visit, 'contactName') || firstText(customer, 'contact_name', 'contactName'),
    phone: either('phone'),
    address: either('address'),
    business_type: firstText(customer, 'business_type', 'businessType'),
    route: firstText(customer, 'route'),
    /** Result recorded with the visit, otherwise the customer's status. */
    status: firstText(visit, 'status') || customerStatus,
    visit_type: view.type || '实地拜访',
    kind: view.kind,
    visit_date: view.date,
    note: view.note || storedRemark(customer),
    customer_status: customerStatus,
    content: firstText(visit, 'content'),
    contract_process: either('contract_process'),
    contract_price: either('contract_price'),
    competitor_name: firstText(visit, 'competitor_name') || competitor,
    competitor_price:
      firstText(visit, 'competitor_price') || competitorPrice || firstText(customer, 'competitor_price'),
    contract_expiry_date: either('contract_expiry_date'),
    renewal_status: either('renewal_status'),
    /** Offline 0 until `withPictureCounts` fills it in. */
    pictures: readStoredList(visit.images)?.length ?? 0,
  };
}

export type StatsVisitRow = ReturnType<typeof rowOf>;

/**
 * Formats a timestamp as "2026-03-05 09:07" in local time. Plain dates and unreadable texts stay as they are.
 */
export const visitDateText = (date: string): string =>
  dateKeyToLocal(date) ? date : momentText(date) || date;

export interface CustomerVisitGroup {
  customer_id: string;
  shop_sign_name: string;
  visit_count: number;
  onsite_count: number;
  phone_count: number;
  /** The first visit supplies the customer's details wherever they are shown once. */
  visits: [StatsVisitRow, ...StatsVisitRow[]];
}

export interface VisitTotals {
  onsiteTotal: number;
  phoneTotal: number;
  total: number;
}

export interface VisitList {
  groups: readonly CustomerVisitGroup[];
  totals: VisitTotals;
}

/**
 * Returns name and data of the wanted customers by id. For deleted or nameless ones they come from the first
 * visit that has a name.
 */
function customerFacts(
  wanted: ReadonlySet<string>,
  customers: readonly Customer[],
  visits: readonly VisitView[],
) {
  const facts = new Map<string, { name: string; customer: Fields }>();
  for (const customer of customers) {
    const id = String(customer.id);
    if (customer.id && wanted.has(id))
      facts.set(id, { name: firstText(customer, 'shop_sign_name', 'name'), customer });
  }
  if ([...wanted].every((id) => facts.get(id)?.name)) return facts;
  for (const { customerId, customerName, visit } of visits) {
    if (!customerId || !customerName || !wanted.has(customerId) || facts.get(customerId)?.name) continue;
    const known = facts.get(customerId)?.customer ?? {};
    const customer = {
      ...known,
      contact_name:
        firstText(known, 'contact_name', 'contactName') || firstText(visit, 'contactName', 'contact_name'),
      phone: known.phone || visit.phone,
      address: known.address || visit.address,
    };
    facts.set(customerId, { name: customerName, customer });
  }
  return facts;
}

/** Returns the visits of these days, in their original order. */
export function visitRows(
  visits: readonly VisitView[],
  customers: readonly Customer[],
  days: DayWindow,
  filter: VisitTypeFilter,
): StatsVisitRow[] {
  const shown = visits
    .filter((view): view is Visited => view.kind !== null && isInWindow(view.day, days))
    .filter(({ kind }) => filter === 'all' || kind === filter);
  const facts = customerFacts(new Set(shown.map(({ customerId }) => customerId)), customers, visits);
  return shown.map((view) => {
    const { customer = {}, name = '' } = facts.get(view.customerId) ?? {};
    return rowOf(view, withAgreedPrices(customer), name);
  });
}

const LARGEST_NUMBERED = 2 ** 32 - 2;

/**
 * Returns a sort key: customers with a numeric id come first, by number, the others in the order of their first
 * visit.
 */
const rankOf = ({ customer_id: id }: CustomerVisitGroup): number =>
  /^(0|[1-9]\d*)$/.test(id) ? Math.min(Number(id), LARGEST_NUMBERED + 1) : LARGEST_NUMBERED + 1;

export function visitList(rows: readonly StatsVisitRow[]): VisitList {
  const groups = new Map<string, CustomerVisitGroup>();
  const totals = { onsiteTotal: 0, phoneTotal: 0, total: rows.length };
  for (const row of rows) {
    const customer_id = row.customer_id || 'unknown';
    let group = groups.get(customer_id);
    if (group) group.visits.push(row);
    else {
      const { shop_sign_name } = row;
      group = { customer_id, shop_sign_name, visit_count: 0, onsite_count: 0, phone_count: 0, visits: [row] };
      groups.set(customer_id, group);
    }
    group.visit_count++;
    group[`${row.kind}_count`]++;
    totals[`${row.kind}Total`]++;
  }
  return { groups: [...groups.values()].sort((one, other) => rankOf(one) - rankOf(other)), totals };
}
