import { todayKey } from '@/core/lib/dateKeys';
import {
  estimateFuelCost,
  type FuelEstimate,
  type FuelRecord,
  type FuelSettings,
  toVehicleType,
  type VehicleType,
} from '@/records/driving';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';

import { photoOf, receiptsOf, textOf } from '../values';

/** A trip as it is typed, when it is added and when it is edited. */
export interface TripForm {
  driver: string;
  driver_user_id: string;
  vehicle_type: VehicleType;
  mileage: string;
  record_date: string;
  note: string;
  photoUri: string;
  /** While it is off, the four fields after it keep what they hold but are not saved. */
  businessTrip: boolean;
  highwayMileage: string;
  destination: string;
  tollFee: string;
  tollPhotoUris: readonly string[];
}

export type ChangeForm = (changes: Partial<TripForm>) => void;

/** The driver id of a trip that has none. */
const NO_DRIVER = 'default';
export const INVALID_MILEAGE = '请输入有效的里程数';

export const emptyForm = (): TripForm => ({
  driver: '',
  driver_user_id: '',
  vehicle_type: 'fuel',
  mileage: '',
  record_date: todayKey(),
  note: '',
  photoUri: '',
  businessTrip: false,
  highwayMileage: '',
  destination: '',
  tollFee: '',
  tollPhotoUris: [],
});

export const formOf = (trip: FuelRecord): TripForm => ({
  driver: textOf(trip.driver_name || (trip.driver_id === NO_DRIVER ? '' : trip.driver_id)),
  driver_user_id: textOf(trip.driver_id),
  vehicle_type: toVehicleType(trip.vehicle_type),
  mileage: textOf(trip.mileage),
  record_date: textOf(trip.record_date),
  note: textOf(trip.note),
  photoUri: photoOf(trip),
  businessTrip: Boolean(trip.business_trip),
  highwayMileage: textOf(trip.highway_mileage),
  destination: textOf(trip.destination),
  tollFee: textOf(trip.toll_fee),
  tollPhotoUris: receiptsOf(trip),
});

export const digitsOnly = (text: string): string => text.replace(/[^\d.]/g, '');

export const hasMileage = (form: TripForm): boolean => (leadingNumber(form.mileage) ?? 0) > 0;

/**
 * Returns the trip without its photos, and the cost estimate that it is saved with. Both use the same parsed
 * numbers.
 */
export function tripOf(
  form: TripForm,
  settings: Partial<FuelSettings>,
): { trip: Omit<FuelRecord, 'id'>; estimate: FuelEstimate } {
  const { businessTrip, vehicle_type } = form;
  const mileage = leadingNumber(form.mileage) ?? 0;
  const highwayMileage = businessTrip ? leadingNumber(form.highwayMileage) : null;
  const estimate = estimateFuelCost(mileage, vehicle_type, settings, { businessTrip, highwayMileage });
  const trip = {
    record_date: form.record_date,
    driver_id: form.driver_user_id || NO_DRIVER,
    driver_name: form.driver,
    vehicle_type,
    mileage,
    note: form.note,
    fuel_cost: estimate.cost,
    per_person_cost: estimate.perPerson,
    business_trip: businessTrip,
    highway_mileage: highwayMileage,
    destination: businessTrip ? form.destination : '',
    toll_fee: businessTrip ? leadingNumber(form.tollFee) : null,
  };
  return { trip, estimate };
}
