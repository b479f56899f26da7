import type { Fields } from '@/records/base/fields';

import { calculateDistanceKm } from '../distances';
import { phoneOf, signNameOf, textOf } from '../fields';
import type { MapPosition } from '../geocoding';
import { nearestFirst } from '../nearestFirst';

/** A stop on the route. Missing coordinates are 0. */
export interface RouteStop extends MapPosition {
  id: string;
  name: string;
  address: string;
  phone: string;
  /** "outcall": a lead. */
  source: 'customer' | 'outcall';
  /** Kilometres from the previous stop, or from the user; undefined until sorted. */
  distance?: number;
}

export const isLocated = ({ lat, lng }: RouteStop): boolean => lat !== 0 && lng !== 0;

const placeOf = ({ id, latitude, longitude }: Fields) => ({
  id: String(id),
  lat: Number(latitude) || 0,
  lng: Number(longitude) || 0,
});

const customerStop = (customer: Fields): RouteStop => ({
  ...placeOf(customer),
  name: signNameOf(customer) || '未命名',
  address: textOf(customer, 'shop_address', 'address'),
  phone: phoneOf(customer),
  source: 'customer',
});

const leadStop = (lead: Fields): RouteStop => ({
  ...placeOf(lead),
  name: textOf(lead, 'customer_name', 'shop_sign_name', 'name') || '未命名',
  address: textOf(lead, 'address'),
  phone: textOf(lead, 'phone'),
  source: 'outcall',
});

/** Returns the customers, then the leads, whose IDs are wanted, without duplicate IDs. */
export function stopsOf(
  customers: readonly Fields[],
  leads: readonly Fields[],
  isWanted: (id: string) => boolean,
): RouteStop[] {
  const stops = new Map<string, RouteStop>();
  const take = (records: readonly Fields[], stopOf: (record: Fields) => RouteStop) => {
    for (const record of records) {
      const id = String(record.id);
      if (isWanted(id) && !stops.has(id)) stops.set(id, stopOf(record));
    }
  };
  take(customers, customerStop);
  take(leads, leadStop);
  return [...stops.values()];
}

/** Sorts the stops, each followed by the nearest one, and sets `distance`. Stops without position come last. */
export function sortByNearestNeighbor(stops: readonly RouteStop[], start: MapPosition): RouteStop[] {
  const way = nearestFirst(stops.filter(isLocated), start, calculateDistanceKm);
  return [
    ...way.map(({ item, leg }) => ({ ...item, distance: leg })),
    ...stops.filter((stop) => !isLocated(stop)),
  ];
}

/** Returns the length of the route in kilometres, starting at `position`; 0 if there is nothing to estimate. */
export function routeLength(stops: readonly RouteStop[], position: MapPosition | null): number {
  if (!position || stops.length < 2) return 0;
  const located = stops.filter(isLocated);
  return located.reduce((sum, stop, at) => sum + calculateDistanceKm(located[at - 1] ?? position, stop), 0);
}
