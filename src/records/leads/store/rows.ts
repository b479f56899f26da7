import { makeId } from '@/core/lib/ids';
import type { SqlValue } from '@/platform/sqlite/types';
import { definedFields, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';

import { LEAD_COLUMNS } from './tables';

export type LeadFields = Partial<Lead>;
type LeadRow = Record<string, SqlValue> & { id: string };

const columns = Object.keys(LEAD_COLUMNS);

/** Converts a value for its column. SQLite would write a number in a text column as "13800138000.0". */
function stored(column: string, value: unknown): SqlValue {
  if (value == null) return null;
  if (typeof value === 'number' && LEAD_COLUMNS[column] === 'REAL') return value;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** Pairs of fields that always hold the same value. The first one wins when both are given. */
const TWINS = [
  ['entry_status', 'market_status'],
  ['name', 'customer_name'],
] as const;

/** Completes changes: fields of a pair get the same value, and a new address clears the old position. */
export function withTwins(changes: LeadFields): LeadFields {
  const given = definedFields(changes);
  for (const [first, second] of TWINS) {
    const source = [first, second].find((field) => field in given);
    if (source) given[first] = given[second] = given[source] as string;
  }
  if ('address' in given && !('latitude' in given)) given.latitude = given.longitude = null;
  return given;
}

/**
 * Builds the table row of a new lead. Empty values become null, except for names, the phone number and the two
 * amounts that may be 0.
 */
export function leadRow(lead: LeadFields): LeadRow {
  const now = new Date().toISOString();
  const name = trimmedText(lead.name) || trimmedText(lead.customer_name);
  const entryStatus = lead.entry_status || lead.market_status || '未入市';
  const filled: LeadFields = {
    ...lead,
    customer_name: name,
    name,
    phone: lead.phone || '',
    price_mode: lead.price_mode || '固定价',
    status: lead.status || '未联系',
    entry_status: entryStatus,
    market_status: entryStatus,
    created_at: lead.created_at || now,
    updated_at: lead.updated_at || now,
  };
  const mayBeEmpty: readonly string[] = [
    'customer_name',
    'name',
    'phone',
    'usage_raw_kwh',
    'usage_monthly_kwh',
  ];
  const value = (column: string) => (mayBeEmpty.includes(column) ? filled[column] : filled[column] || null);
  const row = Object.fromEntries(columns.map((column) => [column, stored(column, value(column))]));
  return { ...row, id: trimmedText(lead.id) ? String(lead.id) : makeId('outcall', 7) } as LeadRow;
}

const FIXED: readonly string[] = ['id', 'created_at', 'updated_at'];
const REQUIRED: readonly string[] = ['customer_name', 'name', 'phone'];

/** Returns the columns to update; null clears a column. */
export function changedColumns(changes: LeadFields): Partial<LeadRow> {
  const given = withTwins(changes);
  const changed = columns.filter((column) => column in given && !FIXED.includes(column));
  return Object.fromEntries(
    changed.map((column) => [
      column,
      stored(column, given[column]) ?? (REQUIRED.includes(column) ? '' : null),
    ]),
  );
}
