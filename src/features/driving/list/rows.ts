import { type DayWindow, isInWindow } from '@/core/lib/dayWindows';
import { numberOrNull } from '@/records/base/fields';
import {
  type FuelDriver,
  type FuelRecord,
  toNumber,
  toVehicleType,
  type VehicleType,
} from '@/records/driving';
import type { PeopleShown } from '@/records/people/peopleShown';

import { receiptsOf, textOf, tripDay } from '../values';

/** Older trips have other field names for driver and creator. */
type AnyTrip = FuelRecord & { driver?: unknown; createdBy?: unknown };

/** Returns the drivers of the selected groups. A driver without a group belongs to all. */
export function driversInView(
  drivers: readonly FuelDriver[],
  people: PeopleShown | null,
): readonly FuelDriver[] {
  if (!people) return drivers;
  const { choice, me } = people.people;
  const groups =
    choice.scope === 'group' && me.groupId
      ? [me.groupId]
      : choice.scope === 'group_view'
        ? choice.selectedGroupIds
        : [];
  if (groups.length === 0) return drivers;
  return drivers.filter(({ groupId }) => !groupId || groups.includes(String(groupId)));
}

/**
 * Returns the trips that the filters show. Colleagues share a car and the cost of all its trips, so "仅看本人"
 * hides none: only picked people and groups narrow the list. Groups never hide a trip whose driver is unknown.
 */
export function tripsInView(
  trips: readonly AnyTrip[],
  days: DayWindow | null,
  people: PeopleShown,
  drivers: readonly FuelDriver[],
): FuelRecord[] {
  const { scope } = people.people.choice;
  const isByName = !scope || scope === 'team';
  const shown = driversInView(drivers, people);
  const hidden = new Set(drivers.filter((driver) => !shown.includes(driver)).map(({ id }) => String(id)));
  return trips.filter(
    (trip) =>
      (!days || isInWindow(tripDay(trip), days)) &&
      (!isByName || people.isCreatorShown(trip)) &&
      !hidden.has(String(trip.driver_id)),
  );
}

export interface FuelListRow {
  id: string;
  record_date: string;
  driver_name: string;
  vehicle_type: VehicleType;
  mileage: number;
  note: string;
  photo_uri: string;
  /** The cost per person as calculated when the trip was saved. */
  record_per_person_cost: number | null;
  business_trip: boolean;
  highway_mileage: number | null;
  destination: string;
  toll_fee: number | null;
  toll_photos: string[];
}

export const rowOf = (trip: AnyTrip, drivers: readonly FuelDriver[] | null): FuelListRow => ({
  id: trip.id,
  record_date: tripDay(trip),
  driver_name: textOf(
    trip.driver_name || trip.driver || drivers?.find(({ id }) => String(id) === String(trip.driver_id))?.name,
  ),
  vehicle_type: toVehicleType(trip.vehicle_type),
  mileage: toNumber(trip.mileage),
  note: textOf(trip.note),
  photo_uri: textOf(trip.photo_uri),
  record_per_person_cost: numberOrNull(trip.per_person_cost),
  business_trip: Boolean(trip.business_trip),
  highway_mileage: numberOrNull(trip.highway_mileage),
  destination: textOf(trip.destination),
  toll_fee: numberOrNull(trip.toll_fee),
  toll_photos: receiptsOf(trip),
});
