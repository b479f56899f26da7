import type { Coordinates } from '@/core/location/gcj02';
import { numberOrNull } from '@/records/base/fields';

import { nearestFirst } from '../nearestFirst';

/** A company on the route, as stored on the backend. */
export interface TempRouteEntry {
  id: string;
  companyName: string;
  address?: string | null;
  latitude?: number | null;
  longitude?: number | null;
  /** "ok", "manual" (set by hand), "failed"; anything else is not resolved yet. */
  geocodeStatus?: string;
  geocodeError?: string | null;
}

type LocatedEntry = TempRouteEntry & Coordinates;

/** One leg of the drive. */
export interface RouteSegment {
  /** Index of the entry where the leg starts, in route order. */
  from: number;
  /** Metres. */
  distance: number;
  /** Seconds. */
  duration: number;
}

export interface NewEntry {
  companyName: string;
  address: string;
}

const isDegrees = (value: unknown) => numberOrNull(value) !== null;

export const isLocated = (entry: TempRouteEntry): entry is LocatedEntry =>
  isDegrees(entry.latitude) && isDegrees(entry.longitude);

export const isResolved = ({ geocodeStatus }: TempRouteEntry): boolean =>
  geocodeStatus === 'ok' || geocodeStatus === 'manual';

/** Treats degrees as a flat grid, which is exact enough to find the nearest entry. */
const nearness = (from: Coordinates, to: Coordinates) =>
  (to.latitude - from.latitude) ** 2 + (to.longitude - from.longitude) ** 2;

/**
 * Sorts the entries so that the nearest one is always next, starting with the first one that has a position.
 * Those without a position come last.
 */
export function routeOrder(entries: readonly TempRouteEntry[]): TempRouteEntry[] {
  const located = entries.filter(isLocated);
  const way = located[0] ? nearestFirst<Coordinates, LocatedEntry>(located, located[0], nearness) : [];
  return [...way.map(({ item }) => item), ...entries.filter((entry) => !isLocated(entry))];
}

/** Returns why an entry isn't on the map; empty if it is. */
export function problemOf({ geocodeStatus, geocodeError, latitude }: TempRouteEntry): string {
  const isMissing = geocodeStatus === 'failed' || (latitude == null && geocodeStatus !== 'manual');
  return isMissing ? `未定位：${geocodeError || '地图未找到位置，可补地址后重新解析'}` : '';
}

export const segmentText = ({ distance, duration }: RouteSegment): string =>
  `→ 下一段：${(distance / 1000).toFixed(1)} 公里 / 约 ${Math.ceil(duration / 60)} 分钟（高德驾车）`;

/** Reads one entry per line: the name, then the address after a tab, a comma or a vertical bar. */
export const entriesInText = (text: string): NewEntry[] =>
  text
    .split(/\r?\n/)
    .map((line) => {
      const [name = '', ...rest] = line.trim().split(/[\t,，|]/);
      return { companyName: name.trim(), address: rest.join(' ').trim() };
    })
    .filter(({ companyName }) => companyName !== '');

/** Reads entries from a table with a header row. Examples and repeated headers are left out. */
export function entriesInTable([titles = [], ...rows]: readonly (readonly string[])[]): NewEntry[] {
  const isAddress = (title: string) => title.includes('地址');
  const named = titles.findIndex((title) => /公司|名称|客户/.test(title) && !isAddress(title));
  const [nameColumn, addressColumn] = [Math.max(named, 0), titles.findIndex(isAddress)];
  return rows
    .map((row) => ({ companyName: row[nameColumn]?.trim() ?? '', address: row[addressColumn]?.trim() ?? '' }))
    .filter(({ companyName }) => companyName !== '' && !/示例|公司名|客户名称/.test(companyName));
}
