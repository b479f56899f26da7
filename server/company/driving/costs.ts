import { type Fields, flagOf, numberOf } from '../base/values';

/** Default parameters of the cost calculation. Consumption is per 100 km: litres, for electric cars kWh. */
export const defaultParameters = {
  fuelConsumption: 8,
  fuelPrice: 7.5,
  evConsumption: 15,
  evPrice: 0.6,
  splitCount: 2,
  highwayRate: 0.6,
  hybridConsumption: 4,
};
export type CostParameters = typeof defaultParameters;

const cents = (amount: number) => Math.round((amount + Number.EPSILON) * 100) / 100;

/** Returns the cost of a trip in total and per person, without highway kilometres, which the company pays. */
export function costsOf(
  record: Fields,
  parameters: CostParameters,
): { fuelCost: number; perPersonCost: number } {
  const highway = flagOf(record.businessTrip) ? (numberOf(record.highwayMileage) ?? 0) : 0;
  const road = Math.max(0, (numberOf(record.mileage) ?? 0) - highway);
  const { fuelConsumption, fuelPrice, evConsumption, evPrice, hybridConsumption, splitCount } = parameters;
  const [consumption, price] =
    record.vehicleType === 'ev'
      ? [evConsumption, evPrice]
      : [record.vehicleType === 'hybrid' ? hybridConsumption : fuelConsumption, fuelPrice];
  const fuelCost = cents((road / 100) * consumption * price);
  return { fuelCost, perPersonCost: cents(fuelCost / Math.max(1, splitCount)) };
}

const VEHICLES: Record<string, string> = { ev: '电车', hybrid: '插混', fuel: '油车' };
const plain = (value: unknown) => String(value ?? 0);
const quoted = (value: unknown) => `"${String(value ?? '')}"`;

/** Fields whose changes appear in the history, with their labels and formatters. */
const REPORTED: [field: string, name: string, written: (value: unknown) => string][] = [
  ['fuelCost', '油费', plain],
  ['mileage', '里程', plain],
  ['note', '备注', quoted],
  ['recordDate', '日期', plain],
  ['vehicleType', '车辆类型', (value) => VEHICLES[String(value)] ?? '油车'],
  ['destination', '出差目的地', quoted],
  ['tollFee', '收费站费用', plain],
];

/** Describes an edit: a text for the history, and the old and new values. */
export function describeEdit(
  old: Fields,
  edited: Fields,
): { changes: string; before: Fields; after: Fields } {
  const changed = REPORTED.filter(([field]) => (old[field] ?? null) !== (edited[field] ?? null));
  const valuesIn = (record: Fields) =>
    Object.fromEntries(changed.map(([field]) => [field, record[field] ?? null]));
  const lines = changed.map(
    ([field, name, written]) => `${name}: ${written(old[field])} → ${written(edited[field])}`,
  );
  return { changes: lines.join(', ') || '修改记录', before: valuesIn(old), after: valuesIn(edited) };
}
