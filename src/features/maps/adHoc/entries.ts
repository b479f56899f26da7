import type { Coordinates } from '@/core/location/gcj02';
import { numberOrNull } from '@/records/base/fields';

import { nearestFirst } from '../nearestFirst';

/** A company to be driven to, as the backend keeps it. */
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
  /** The place of its first point in the route order, from 0. */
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

/** As if degrees were a flat grid: it only has to tell which is nearer. */
const nearness = (from: Coordinates, to: Coordinates) =>
  (to.latitude - from.latitude) ** 2 + (to.longitude - from.longitude) ** 2;

/** From the first located entry always to the nearest; then those without a position. */
export function routeOrder(entries: readonly TempRouteEntry[]): TempRouteEntry[] {
  const located = entries.filter(isLocated);
  const way = located[0] ? nearestFirst<Coordinates, LocatedEntry>(located, located[0], nearness) : [];
  return [...way.map(({ item }) => item), ...entries.filter((entry) => !isLocated(entry))];
}

/** Why an entry is not on the map; the empty text when it is. */
export function problemOf({ geocodeStatus, geocodeError, latitude }: TempRouteEntry): string {
  const isMissing = geocodeStatus === 'failed' || (latitude == null && geocodeStatus !== 'manual');
  return isMissing ? `未定位：${geocodeError || '地图未找到位置，可补地址后重新解析'}` : '';
}

export const segmentText = ({ distance, duration }: RouteSegment): string =>
  `→ 下一段：${(distance / 1000).toFixed(1)} 公里 / 约 ${Math.ceil(duration / 60)} 分钟（高德驾车）`;

/** One a line: the name, and after a tab, a comma or a bar the address. */
export const entriesInText = (text: string): NewEntry[] =>
  text
    .split(/\r?\n/)
    .map((line) => {
      const [name = '', ...rest] = line.trim().split(/[\t,，|]/);
      return { companyName: name.trim(), address: rest.join(' ').trim() };
    })
    .filter(({ companyName }) => companyName !== '');

/** Under a row of titles. Examples and repeated titles are left out. */
export function entriesInTable([titles = [], ...rows]: readonly (readonly string[])[]): NewEntry[] {
  const isAddress = (title: string) => title.includes('地址');
  const named = titles.findIndex((title) => /公司|名称|客户/.test(title) && !isAddress(title));
  const [nameColumn, addressColumn] = [Math.max(named, 0), titles.findIndex(isAddress)];
  return rows
    .map((row) => ({ companyName: row[nameColumn]?.trim() ?? '', address: row[addressColumn]?.trim() ?? '' }))
    .filter(({ companyName }) => companyName !== '' && !/示例|公司名|客户名称/.test(companyName));
}
