import { AMAP } from '@/config';
import { request } from '@/core/backend/apiClient';
import { getApiKeys } from '@/features/lookup';

import { cleanAddress, composeAddressWithPoi, pickNearbyPoiName, regionOf } from './addresses';

export { cleanAddress, composeAddressWithPoi, NEARBY_POI_RADIUS_M, pickNearbyPoiName } from './addresses';

/**
 * Addresses to positions and back, over the map platform's web service. Positions are its own (GCJ-02). Nothing here
 * fails: without an answer there is no position and no address.
 */
export interface MapPosition {
  lat: number;
  lng: number;
}

export interface DetailedAddress {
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

async function ask<Answer>(path: string, query: (key: string) => string): Promise<Answer | null> {
  try {
    const key = (await getApiKeys()).amapWebServiceKey || AMAP.serviceKey;
    const answer = await request(`${AMAP.serviceBase}${path}?output=JSON&${query(key)}`, {});
    const body = await answer.json<Answer & { status?: unknown }>();
    return body.status === '1' ? body : null;
  } catch {
    return null;
  }
}

export async function geocode(address: string, city?: string | null): Promise<MapPosition | null> {
  const answer = await ask<{ geocodes?: { location?: unknown }[] }>(
    '/v3/geocode/geo',
    (key) =>
      `address=${encodeURIComponent(address)}&key=${key}${city ? `&city=${encodeURIComponent(city)}` : ''}`,
  );
  const location = answer?.geocodes?.[0]?.location;
  if (!location) return null;
  const [lng, lat] = String(location).split(',').map(Number);
  return Number.isFinite(lat) && Number.isFinite(lng) ? { lat: lat!, lng: lng! } : null;
}

const HOUSE_NUMBER = /[0-9０-９]+[元单号室层巷幢座弄排栋楼组队]*\s*$/;

/** The address in ever wider forms, down to the city. */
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

/** Asks for the address and then for ever wider forms of it; the first that is found counts. */
export async function geocodeWithFallback(
  address: string | null | undefined,
  city?: string | null,
): Promise<MapPosition | null> {
  const clean = cleanAddress((address ?? '').trim());
  if (!clean) return null;
  for (const form of formsOf(clean, city)) {
    const found = await geocode(form, city);
    if (found) return found;
  }
  return null;
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export async function reverseGeocodeDetailed(latitude: number, longitude: number): Promise<DetailedAddress> {
  const answer = await ask<{ regeocode?: ReverseAnswer }>(
    '/v3/geocode/regeo',
    (key) => `location=${longitude},${latitude}&key=${key}&radius=1000&extensions=all`,
  );
  const found = answer?.regeocode;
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
