import { diffDays, todayKey } from '@/core/lib/dateKeys';
import { calculateDistance } from '@/core/location/distance';
import { type Fields, firstTruthy, trimmedText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';

import type { MapPosition } from '../../geocoding';
import type { MapCustomer } from '../rows/pickers';
import { ALL, EXPIRED, FORMAL_STATUS_VALUES, OTHER_STATUS } from './options';

/** The filters for loaded customers. The values are those of the options in the filter sheet. */
export interface Conditions {
  status: string;
  businessType: string;
  distance: string;
  expiry: string;
  renewal: string;
  sortsByDistance: boolean;
}

export const NO_CONDITIONS: Conditions = {
  status: ALL,
  businessType: ALL,
  distance: ALL,
  expiry: ALL,
  renewal: ALL,
  sortsByDistance: false,
};

export const FIRST_CONDITIONS: Conditions = { ...NO_CONDITIONS, distance: '5' };

/** Counts the active filters. Without a location, the distance has no effect. */
export const activeCount = (
  { status, businessType, distance, expiry, renewal }: Conditions,
  location: MapPosition | null,
): number =>
  [status, businessType, location ? distance : ALL, expiry, renewal].filter((value) => value !== ALL).length;

/** Returns the calendar days from today to a date: negative if it is past, null if it isn't a date. */
export function daysUntil(date: unknown, today = todayKey()): number | null {
  const day = date ? dayOf(date) : '';
  return day ? diffDays(today, day) : null;
}

export const metresTo = ({ latitude, longitude }: MapCustomer, from: MapPosition): number =>
  calculateDistance(from, { lat: latitude, lng: longitude });

/** Returns the rows within a distance in metres, nearest first. Equally near ones keep their order. */
export const byDistance = (
  rows: readonly MapCustomer[],
  from: MapPosition,
  within = Infinity,
): MapCustomer[] =>
  rows
    .map((row) => ({ row, metres: metresTo(row, from) }))
    .filter(({ metres }) => metres <= within)
    .sort((one, other) => one.metres - other.metres)
    .map(({ row }) => row);

function hasStatus(row: Fields, wanted: string): boolean {
  const status = trimmedText(row.status);
  return wanted === OTHER_STATUS
    ? status !== '' && !FORMAL_STATUS_VALUES.includes(status)
    : status === wanted;
}

/**
 * Returns whether a number of days left matches the filter. Today counts both as expired and as within any
 * number of days.
 */
function isDue(days: number | null, wanted: string): boolean {
  if (days === null) return false;
  return wanted === EXPIRED ? days <= 0 : days >= 0 && days <= Number(wanted);
}

const CONTRACT_END = ['contract_end_date', 'contract_expiry', 'contract_expiry_date', 'contractExpiryDate'];
const RENEWAL = ['renewal_date', 'renewalDate'];

export function filterRows(
  rows: readonly MapCustomer[],
  { status, businessType, distance, expiry, renewal, sortsByDistance }: Conditions,
  location: MapPosition | null,
): MapCustomer[] {
  const today = todayKey();
  const kept = rows.filter(
    (row) =>
      (status === ALL || hasStatus(row, status)) &&
      (businessType === ALL || row.business_type === businessType) &&
      (distance === ALL || !location || metresTo(row, location) <= Number(distance) * 1000) &&
      (expiry === ALL || isDue(daysUntil(firstTruthy(row, ...CONTRACT_END), today), expiry)) &&
      (renewal === ALL || isDue(daysUntil(firstTruthy(row, ...RENEWAL), today), renewal)),
  );
  return sortsByDistance && location ? byDistance(kept, location) : kept;
}
