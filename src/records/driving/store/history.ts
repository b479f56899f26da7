import { hasValue } from '@/records/base/fields';

import { type FuelChangeEntry, vehicleLabel } from '../fuelTypes';

/** Entries of a trip's change history. */

export const changeEntry = (
  action: FuelChangeEntry['action'],
  user: string,
  changes: string,
  values: Pick<FuelChangeEntry, 'before' | 'after'> = {},
): FuelChangeEntry => ({ timestamp: new Date().toISOString(), action, user, changes, ...values });

const amount = (value: unknown) => (hasValue(value) ? String(value) : '0');
const quoted = (value: unknown) => `"${hasValue(value) ? String(value) : ''}"`;

/** Fields whose changes are recorded, with their labels and formats. */
const RECORDED_FIELDS: readonly (readonly [
  field: string,
  name: string,
  written: (value: unknown) => string,
])[] = [
  ['fuel_cost', '油费', amount],
  ['mileage', '里程', amount],
  ['note', '备注', quoted],
  ['record_date', '日期', String],
  ['vehicle_type', '车辆类型', vehicleLabel],
  ['destination', '出差目的地', quoted],
  ['toll_fee', '收费站费用', amount],
];

/** Compares the row before and after an edit. A field has only changed when its formatted value differs. */
export function editEntry(
  user: string,
  before: Readonly<Record<string, unknown>>,
  after: Readonly<Record<string, unknown>>,
): FuelChangeEntry {
  const changed = RECORDED_FIELDS.filter(
    ([field, , written]) => written(before[field]) !== written(after[field]),
  );
  if (changed.length === 0) return changeEntry('edit', user, '修改记录');
  const lines = changed.map(
    ([field, name, written]) => `${name}: ${written(before[field])} → ${written(after[field])}`,
  );
  const valuesOf = (row: Readonly<Record<string, unknown>>) =>
    Object.fromEntries(changed.map(([field]) => [field, row[field]]));
  return changeEntry('edit', user, lines.join(', '), { before: valuesOf(before), after: valuesOf(after) });
}
