import { REGION_TREE } from '@/core/fields/regions';
import { trimmedText } from '@/records/base/fields';

/** Functions that shorten addresses and find the region in them. */

/** How near a place must be to name a position, in metres. */
export const NEARBY_POI_RADIUS_M = 180;

const HAN = '[\\u4e00-\\u9fa5]';
/** Endings of smaller places and streets, which don't occur in the names of provinces and prefectures. */
const SMALLER = '市县区镇乡村路街道巷号';
const NAME = `[^${SMALLER}]`;
const HAN_NAME = `(?:(?![${SMALLER}])${HAN})`;

// 省道 is a road, not a province, and 联盟 is an alliance, not a league.
const PROVINCE = new RegExp(`^${NAME}+?(?:省(?!道)|自治区)(?=${HAN})`);
const PREFECTURE = new RegExp(`${HAN_NAME}{2,}地区(${HAN}+?[市区县])`, 'g');
const LEAGUE = new RegExp(`^${NAME}+?(?:自治州|(?<![联加同])盟)(?=${HAN})`);
const MUNICIPALITY = new RegExp(`^(?:北京|上海|天津|重庆)市(?=${HAN})`);

/** Removes province and prefecture: "新疆维吾尔自治区喀什地区喀什市人民东路" → "喀什市人民东路". */
export function cleanAddress<Text extends string | null | undefined>(address: Text): Text | string {
  if (!address) return address;
  return address
    .replace(PROVINCE, '')
    .replace(PREFECTURE, '$1')
    .replace(LEAGUE, '')
    .replace(MUNICIPALITY, '');
}

/** Matches a province, prefecture, city or county at the start, but not a market (市场, 超市). */
const REGION_IN_FRONT = new RegExp(
  `^${HAN_NAME}{2,}?(?:省(?!道)|自治区|地区|自治州|(?<![联加同])盟|(?<![超夜早集])市(?![场部])|县)`,
);
/** Matches short names of regions in the sales territory: "喀什", "疏勒", "克州". */
const SHORT_REGION = new RegExp(
  `^(?:${REGION_TREE.flatMap(({ name, subRegions }) => [name, ...subRegions])
    .map((name) => name.replace(/(地区|市|县|区)$/, ''))
    .join('|')}|[克巴博]州)$`,
);

/** Returns whether a record's region really names one: it may also be the name of a sales tour. */
const isRegion = (text: string) =>
  !/^其[他它]/.test(text) && (REGION_IN_FRONT.test(text) || SHORT_REGION.test(text));

/**
 * Returns the text by which an address is geocoded and its position is cached. Many counties have a 解放路, so if
 * the address names no region, that of the record is added.
 */
export function addressInRegion(address: unknown, region: unknown): string {
  const [street, around] = [trimmedText(address), trimmedText(region)];
  return street && isRegion(around) && !REGION_IN_FRONT.test(street) ? around + street : street;
}

const WIDER_REGION = `${HAN_NAME}{2,}?(?:省(?!道)|自治区|地区|自治州|盟)`;
const TOWN = `${HAN_NAME}{2,}?(?:(?<![超夜早集])市(?![场部])|县)`;
/** A residential area (小区) or industrial park (园区) is more specific than a district. */
const DISTRICT = `${HAN_NAME}+?(?<![小社园厂校院景矿宅业务])区`;
/** A regiment (团场) counts as a township. */
const TOWNSHIP = `(?:${HAN_NAME}+?(?:镇|乡|街道)|[\\d一二三四五六七八九十]+团场?)`;
const BEYOND_REGIONS = new RegExp(
  `^(?:${WIDER_REGION})*(?:${TOWN}){1,2}(?:${DISTRICT})?(?:${TOWNSHIP})?(?:市区|市内|县城|境内)?(.*)`,
);
const SEPARATORS = /[\s,，、。.()（）-]+/g;

/**
 * Returns whether an address is specific enough to give a customer a position. The centre of a county or
 * township isn't, and a street without its town may be in another one.
 */
export function isSpecificAddress(address: unknown, region: unknown): boolean {
  const [street, around] = [trimmedText(address), trimmedText(region)];
  if (SHORT_REGION.test(street)) return false;
  const town = SHORT_REGION.test(around) && !around.endsWith('州') ? `${around}市` : around;
  const beyond = BEYOND_REGIONS.exec(addressInRegion(street, town).replace(SEPARATORS, ''))?.[1] ?? '';
  return beyond.length > 1;
}

/** Returns the address to send to the map platform: shortened, unless it would then no longer name the town. */
export function addressToGeocode(address: string): string {
  const short = cleanAddress(address);
  return REGION_IN_FRONT.test(short) ? short : address;
}

interface NearbyPlace {
  name?: unknown;
  /** Metres, as a number or text. */
  distance?: unknown;
}

/** Returns the name of the nearest place within the limit; empty if there is none. */
export function pickNearbyPoiName(places: unknown, limit = NEARBY_POI_RADIUS_M): string {
  if (!Array.isArray(places)) return '';
  let nearest = { name: '', distance: Infinity };
  for (const place of places as (NearbyPlace | null)[]) {
    const name = String(place?.name ?? '').trim();
    const distance = Number(place?.distance ?? 0);
    if (name && distance <= limit && distance < nearest.distance) nearest = { name, distance };
  }
  return nearest.name;
}

/** Puts the name of the place before the address, unless one already contains the other. */
export function composeAddressWithPoi(
  address: string | null | undefined,
  place: string | null | undefined,
): string {
  const [where, name] = [cleanAddress(address) || '', (place ?? '').trim()];
  if (where.includes(name)) return where;
  return name.includes(where) ? name : `${name} ${where}`;
}

/** Returns the address without the place name in front, which users may delete. */
export function streetOf(address: string): string {
  const street = address.slice(address.lastIndexOf(' ') + 1);
  return REGION_IN_FRONT.test(street) ? street : address;
}

const WIDER = new RegExp(`^${NAME}+?(?:省|自治区|特别行政区)(?=${HAN})`);
const COUNTY_IN_PREFECTURE = new RegExp(`${HAN}+地区(${HAN}+?[县区])`);
const CITY = new RegExp(`(${HAN}{2,}?)市`);

/** Returns the county, district or city that people use as the region's name; empty if none is named. */
export function regionOf(district: string, city: string, formattedAddress: string): string {
  const county = district.replace(WIDER, '');
  // A county-level city with the name of its prefecture is called by that name alone: "喀什".
  const isNamesake =
    city !== '' && /市$/.test(county) && county.slice(0, -1) === city.replace(/(市|区|县|地区|自治州)$/, '');
  if (county && !isNamesake) return county;

  const prefecture = city.replace(WIDER, '').replace(/(市|地区|自治州|林区|特区)$/, '');
  if (prefecture) return prefecture;

  const rest = formattedAddress.replace(PROVINCE, '');
  return COUNTY_IN_PREFECTURE.exec(rest)?.[1] ?? CITY.exec(rest)?.[1] ?? '';
}
