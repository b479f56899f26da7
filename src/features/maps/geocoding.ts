import { AMAP } from '@/config';
import { request } from '@/core/backend/apiClient';
import { delay, inTurn } from '@/core/lib/async';
import { sixDecimals } from '@/core/location/gpsPayload';
import { HOUSE_METRES, type Spot } from '@/core/location/spots';
import { getApiKeys } from '@/features/lookup';

import {
  addressInRegion,
  addressToGeocode,
  cleanAddress,
  composeAddressWithPoi,
  isSpecificAddress,
  pickNearbyPoiName,
  regionOf,
} from './addresses';

/**
 * Converts addresses to positions and back, with the map platform's web service. Positions are in its own
 * coordinates (GCJ-02). Nothing here throws: without an answer, there is no position and no address.
 */

export interface MapPosition {
  lat: number;
  lng: number;
}

interface DetailedAddress {
  address: string;
  /** County, district or city, without its province. */
  region: string;
}

/** The service sends an empty list where a text is missing. */
interface ReverseAnswer {
  formatted_address?: unknown;
  pois?: unknown;
  addressComponent?: { city?: unknown; district?: unknown };
}

/**
 * The result of a geocoding request. Only "found" and "notFound" say anything about the address. "busy" means
 * that the key's rate limit was reached, as colleagues use the same key.
 */
export type GeocodeOutcome =
  | {
      kind: 'found';
      position: MapPosition;
      /** How far the address may be from the position, in metres: the platform may know only the street. */
      reach: number;
    }
  | { kind: 'notFound' | 'busy' | 'refused' | 'noAnswer'; position: null };

/** Error code for an address that the platform can't interpret. A refused key or quota has other codes. */
const UNREADABLE = '30001';
/** Error codes for too many requests per second. A key often allows only three. */
const TOO_MANY_AT_ONCE = /^100(19|20|21)$/;
/** Interval between retries. They take turns, so that a photo's request needn't wait for a long list. */
const GAP_MS = 400;
const MOST_TRIES = 5;

async function ask<Answer extends object>(
  path: string,
  query: (key: string) => string,
): Promise<Answer | 'notFound' | 'busy' | 'refused' | 'noAnswer'> {
  try {
    const key = (await getApiKeys()).amapWebServiceKey || AMAP.serviceKey;
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      if (tries > 0) await inTurn('map platform', () => delay(GAP_MS));
      const answer = await request(`${AMAP.serviceBase}${path}?output=JSON&${query(key)}`, {});
      const body = await answer.json<Answer & { status?: unknown; infocode?: unknown }>();
      if (body.status === '1') return body;
      if (body.infocode === UNREADABLE) return 'notFound';
      if (!TOO_MANY_AT_ONCE.test(String(body.infocode))) return 'refused';
    }
    return 'busy';
  } catch {
    return 'noAnswer';
  }
}

const TOWNSHIP_METRES = 10_000;
/** `reach` by the platform's kind of result. All other kinds are as exact as a house. */
const REACHES = new Map<unknown, number>([
  ...['国家', '省', '市', '区县'].map((level) => [level, 5 * TOWNSHIP_METRES] as const),
  ['乡镇', TOWNSHIP_METRES],
  ...['开发区', '村庄', '热点商圈', '道路'].map((level) => [level, 2_000] as const),
]);

/** Geocodes an address. The result distinguishes between a failed request and an unknown address. */
export async function geocodeOutcome(address: string, city?: string | null): Promise<GeocodeOutcome> {
  const answer = await ask<{ geocodes?: { location?: unknown; level?: unknown }[] }>(
    '/v3/geocode/geo',
    (key) =>
      `address=${encodeURIComponent(address)}&key=${key}${city ? `&city=${encodeURIComponent(city)}` : ''}`,
  );
  if (typeof answer === 'string') return { kind: answer, position: null };
  const first = answer.geocodes?.[0];
  if (!first) return { kind: 'notFound', position: null };
  const [lng = NaN, lat = NaN] = String(first.location).split(',').map(Number.parseFloat);
  return Number.isFinite(lat) && Number.isFinite(lng)
    ? { kind: 'found', position: { lat, lng }, reach: REACHES.get(first.level) ?? HOUSE_METRES }
    : { kind: 'noAnswer', position: null };
}

export const geocode = async (address: string, city?: string | null): Promise<MapPosition | null> =>
  (await geocodeOutcome(address, city)).position;

/** Geocodes a record's address: null if the platform doesn't know it, undefined if it can't be asked. */
export async function geocodeSpot(address: unknown, region: unknown): Promise<Spot | null | undefined> {
  const found = await geocodeOutcome(addressInRegion(address, region));
  if (found.kind !== 'found') return found.kind === 'notFound' ? null : undefined;
  return { latitude: found.position.lat, longitude: found.position.lng, reach: found.reach };
}

/** Returns the position of a customer's address; null if the address or the result isn't specific enough. */
export async function geocodePlace(address: unknown, region: unknown): Promise<Spot | null> {
  const spot = isSpecificAddress(address, region) ? await geocodeSpot(address, region) : null;
  return spot && spot.reach < TOWNSHIP_METRES ? spot : null;
}

const HOUSE_NUMBER = /[0-9０-９]+[元单号室层巷幢座弄排栋楼组队]*\s*$/;

/** Returns less and less specific forms of the address, down to the city. */
function formsOf(address: string, city?: string | null): string[] {
  const parts = address.split(/[，,、\s]+/).filter(Boolean);
  const forms = [
    address,
    address.replace(HOUSE_NUMBER, '').replace(/[\s,.、，]+$/, ''),
    ...(parts.length > 1 ? [parts.slice(0, -1).join('')] : []),
    ...(parts.length > 2 ? [parts.slice(0, 2).join('')] : []),
    ...(parts.length > 1 ? [parts[0]!] : []),
    cleanAddress(city) ?? '',
  ];
  return [...new Set(forms.map((form) => form.trim()))].filter((form) => form.length > 1);
}

/** Geocodes less and less specific forms of the address until one is found. Returns all results. */
export async function geocodeForms(
  address: string | null | undefined,
  city?: string | null,
): Promise<GeocodeOutcome[]> {
  const query = addressToGeocode((address ?? '').trim());
  const outcomes: GeocodeOutcome[] = [];
  for (const form of query ? formsOf(query, city) : []) {
    const outcome = await geocodeOutcome(form, city);
    outcomes.push(outcome);
    if (outcome.position || outcome.kind === 'busy') break;
  }
  return outcomes;
}

/** Offered to screens; none calls it. */
export const geocodeWithFallback = async (
  address: string | null | undefined,
  city?: string | null,
): Promise<MapPosition | null> => (await geocodeForms(address, city)).at(-1)?.position ?? null;

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export async function reverseGeocodeDetailed(latitude: number, longitude: number): Promise<DetailedAddress> {
  const answer = await ask<{ regeocode?: ReverseAnswer }>(
    '/v3/geocode/regeo',
    (key) =>
      `location=${sixDecimals(longitude)},${sixDecimals(latitude)}&key=${key}&radius=1000&extensions=all`,
  );
  const found = typeof answer === 'string' ? null : answer.regeocode;
  if (!found) return { address: '', region: '' };
  const formatted = textOf(found.formatted_address);
  const { district, city } = found.addressComponent ?? {};
  return {
    address: composeAddressWithPoi(formatted, pickNearbyPoiName(found.pois)),
    region: regionOf(textOf(district), textOf(city), formatted),
  };
}

export const reverseGeocode = async (latitude: number, longitude: number): Promise<string> =>
  (await reverseGeocodeDetailed(latitude, longitude)).address;
