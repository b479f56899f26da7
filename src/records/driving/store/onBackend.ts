import { isRecord } from '@/core/lib/json';
import { apiFetch } from '@/core/backend/apiClient';
import { listOf, readEnvelope } from '@/core/backend/envelope';
import { type Fields, firstNonNull, firstText, firstTruthy, numberOrNull } from '@/records/base/fields';
import { readAllPages } from '@/records/base/pages';
import { acceptedData, isRefusal, query, RefusedError, requestOptions } from '@/records/base/requests';

import { type FuelChangeEntry, type FuelRecord, toVehicleType, type TripChange } from '../fuelTypes';

/** Backend requests for trips. The backend calculates the costs itself. */

const RECORDS = '/api/v1/fuel-cost/records';
const recordPath = (id: string) => `${RECORDS}/${encodeURIComponent(id)}`;
/** Number of trips on a page, large enough that a whole list takes few requests. */
const PAGE_SIZE = 500;
const MOST_HISTORY = 200;

/** Converts a trip from the backend's format. */
export function normNetFuelRecord(net: Fields): FuelRecord {
  const text = (...names: string[]) => (firstTruthy(net, ...names) ?? '') as string;
  const given = <Value>(...names: string[]) => firstNonNull(net, ...names) as Value | undefined;
  const tollPhotos = given('tollPhotos', 'toll_photos');
  const isBusinessTrip = given('businessTrip', 'business_trip');
  return {
    id: net.id as string,
    record_date: text('recordDate', 'record_date'),
    driver_id: text('driverId', 'driver_id'),
    driver_name: text('driverName', 'driver_name'),
    vehicle_type: toVehicleType(given('vehicleType', 'vehicle_type')),
    mileage: Number(given('mileage') || 0),
    note: text('note'),
    photo_uri: text('photoUri', 'photo_uri'),
    photo_local_uri: text('photoLocalUri', 'photo_local_uri'),
    fuel_cost: given('fuelCost', 'fuel_cost'),
    per_person_cost: given('perPersonCost', 'per_person_cost'),
    business_trip: isBusinessTrip === true || isBusinessTrip === 'true',
    highway_mileage: given('highwayMileage', 'highway_mileage'),
    destination: text('destination'),
    toll_fee: given('tollFee', 'toll_fee'),
    toll_photos: Array.isArray(tollPhotos) ? (tollPhotos as string[]) : [],
    created_at: text('createdAt', 'created_at'),
    created_by: text('createdBy', 'created_by'),
    updated_at: given('updatedAt', 'updated_at'),
    updated_by: given('updatedBy', 'updated_by'),
  };
}

/**
 * Reads the trips of these days, or all. Throws when a page can't be read; one that the backend refuses is
 * skipped unless `isStrict`.
 */
export const readNetRecords = (
  start?: string,
  end?: string,
  { isStrict = true } = {},
): Promise<FuelRecord[]> =>
  readAllPages(async (page) => {
    const asked = query({ start_date: start, end_date: end, page, pageSize: PAGE_SIZE });
    const answer = await apiFetch(`${RECORDS}?${asked}`);
    const { code, msg, data } = await readEnvelope<{ records?: Fields[]; total?: unknown }>(answer);
    if (isStrict && code !== 200) throw new RefusedError(msg || `HTTP ${answer.status}`, answer.status);
    return { items: (data?.records ?? []).map(normNetFuelRecord), total: Number(data?.total) || 0 };
  });

/** Fields that are converted before they are sent. */
const CONVERSIONS: Readonly<Record<string, (value: unknown) => unknown>> = {
  business_trip: Boolean,
  highway_mileage: numberOrNull,
  toll_fee: numberOrNull,
  destination: (value) => value || '',
  toll_photos: (value) => (Array.isArray(value) ? value : []),
};
const SENT = [
  'record_date',
  'driver_id',
  'driver_name',
  'vehicle_type',
  'mileage',
  'note',
  'photo_uri',
  'photo_local_uri',
  ...Object.keys(CONVERSIONS),
] as readonly (keyof FuelRecord)[];

const converted = (name: string, value: unknown) => (name in CONVERSIONS ? CONVERSIONS[name]!(value) : value);

const bodyOf = (record: Partial<FuelRecord>) => ({
  ...Object.fromEntries(SENT.map((name) => [name, converted(name, record[name] ?? '')])),
  driver_id: record.driver_id || null,
  vehicle_type: toVehicleType(record.vehicle_type),
  mileage: record.mileage,
  created_by: record.created_by || undefined,
});

/**
 * Returns whether the stored trip has exactly the values that were sent. This is how a trip is recognised
 * when its answer was lost. Its pictures don't count: they may get other addresses while it is being sent.
 */
export function matchesSentTrip(stored: FuelRecord, record: Partial<FuelRecord>): boolean {
  const asStored = normNetFuelRecord(bodyOf(record));
  // The backend may add a time to the day.
  const dated = { ...stored, record_date: String(stored.record_date).split('T')[0] };
  return SENT.filter((name) => !name.includes('photo')).every(
    (name) => String(dated[name] ?? '') === String(asStored[name] ?? ''),
  );
}

export async function createNetRecord(record: Partial<FuelRecord>): Promise<FuelRecord | undefined> {
  const data = await acceptedData<Fields>(
    await apiFetch(RECORDS, requestOptions('POST', bodyOf(record))),
    '添加油费记录失败',
    'created',
  );
  return data && normNetFuelRecord(data);
}

/** Sends only the given fields. */
export async function updateNetRecord(id: string, changes: Partial<FuelRecord>): Promise<void> {
  const named = SENT.filter((name) => changes[name] !== undefined);
  const body = Object.fromEntries(named.map((name) => [name, converted(name, changes[name])]));
  await acceptedData(await apiFetch(recordPath(id), requestOptions('PUT', body)), '修改油费记录失败');
}

/** The deletion needs an administrator's approval; until then the trip stays. */
export class DeletionPendingError extends Error {
  constructor() {
    super('删除申请已提交，等待管理员审批');
  }
}

export async function deleteNetRecord(id: string): Promise<void> {
  const answer = await apiFetch(recordPath(id), requestOptions('DELETE'));
  const data = await acceptedData<{ pendingApproval?: unknown }>(answer, '删除油费记录失败', 'status').catch(
    (error: unknown) => {
      // Already deleted: the answer to an earlier attempt may have been lost.
      if (!isRefusal(error) || error.status !== 404) throw error;
    },
  );
  if (data?.pendingApproval) throw new DeletionPendingError();
}

/** Reads the changes of all trips. `isCut`: the backend has more entries than it returns. */
export async function readNetHistory(): Promise<{ entries: TripChange[]; isCut: boolean }> {
  const answer = await apiFetch(`/api/v1/fuel-cost/history?${query({ pageSize: MOST_HISTORY })}`);
  const data = await acceptedData<{ total?: unknown }>(answer, '变更记录加载失败');
  const entries = listOf<Fields>(data).map((net): TripChange => ({
    ...(net as unknown as FuelChangeEntry),
    recordId: firstText(net, 'recordId', 'record_id'),
    before: underscored(net.before),
    after: underscored(net.after),
  }));
  return { entries, isCut: Number(data?.total) > entries.length };
}

/** Converts field names to snake case, since the backend uses both spellings. */
const underscored = (values: unknown): Fields | undefined =>
  isRecord(values)
    ? Object.fromEntries(
        Object.entries(values).map(([name, value]) => [
          name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
          value,
        ]),
      )
    : undefined;
