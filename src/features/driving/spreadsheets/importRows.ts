import {
  cellDay,
  cellDigits,
  recordsOf,
  type Sheet,
  type SheetRecord,
  SpreadsheetRefusal,
  titlesOf,
  titlesRow,
} from '@/core/exchange/spreadsheet';
import type { FuelRecord, VehicleType } from '@/records/driving';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';

/**
 * Column titles by which each field is found, in the order of the template. The template uses the first title
 * of each.
 */
const TITLES = {
  day: ['日期', 'date'],
  driver: ['驾驶员', 'driver'],
  vehicle: ['车辆类型', 'vehicle_type'],
  mileage: ['里程(km)', '里程', 'mileage'],
  cost: ['油费(元)', '油费', '金额', 'fuel_cost', 'amount'],
  perPerson: ['人均费用(元)', '人均费用', 'per_person_cost'],
  note: ['备注', 'note'],
  businessTrip: ['是否出差', 'business_trip'],
  highway: ['高速里程(km)', '高速里程', 'highway_mileage'],
  destination: ['出差目的地', 'destination'],
  toll: ['收费站费用(元)', '收费站费用', 'toll_fee'],
};
type Field = keyof typeof TITLES;

export const TEMPLATE_ROWS = [
  Object.values(TITLES).map(([first]) => first),
  ['2024-01-15', '张三', '油车', '100', '500', '250', '示例数据', '否', '', '', ''],
];

const vehicleIn = (text: string): VehicleType =>
  /电|ev/i.test(text) ? 'ev' : /混|hybrid/i.test(text) ? 'hybrid' : 'fuel';

const isYes = (text: string): boolean => /是|y|true|1/i.test(text) && !text.includes('不是');

/** Converts a row to a trip; null without a driver or a valid date. Costs are those of the file. */
function tripIn(row: SheetRecord): Omit<FuelRecord, 'id'> | null {
  const cell = (field: Field) => TITLES[field].map((title) => row[title]).find((found) => found?.value);
  const text = (field: Field) => cellDigits(cell(field));
  const amount = (field: Field) => leadingNumber(text(field)) ?? 0;
  const day = cellDay(cell('day'));
  const driver = text('driver');
  if (!day || !driver) return null;
  return {
    record_date: day,
    driver_id: driver,
    driver_name: driver,
    vehicle_type: vehicleIn(text('vehicle')),
    mileage: amount('mileage'),
    fuel_cost: amount('cost'),
    per_person_cost: amount('perPerson') || undefined,
    note: text('note') || undefined,
    business_trip: isYes(text('businessTrip')),
    highway_mileage: amount('highway') || null,
    destination: text('destination'),
    toll_fee: amount('toll') || null,
    toll_photos: [],
  };
}

/**
 * Returns the rows with their numbers, which don't count blank rows. Throws when the sheet has none of the
 * columns.
 */
export function importRows(sheet: Sheet): { number: number; trip: Omit<FuelRecord, 'id'> | null }[] {
  const known = Object.values(TITLES).flat();
  if (!titlesOf(sheet).some((title) => known.includes(title))) throw new SpreadsheetRefusal('unreadable');
  const first = titlesRow(sheet.rows) + 2;
  return recordsOf(sheet).map((row, at) => ({ number: first + at, trip: tripIn(row) }));
}
