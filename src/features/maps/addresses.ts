import { REGION_TREE } from '@/core/fields/regions';
import { trimmedText } from '@/records/base/fields';

/** Addresses as the map platform gives them: shortened to what is said of a place, and the region they lie in. */

/** A place farther away does not name a position. In metres. */
export const NEARBY_POI_RADIUS_M = 180;

const HAN = '[\\u4e00-\\u9fa5]';
/** These end smaller places or stand in a street: the names of provinces and prefectures are without them. */
const SMALLER = '市县区镇乡村路街道巷号';
const NAME = `[^${SMALLER}]`;
const HAN_NAME = `(?:(?![${SMALLER}])${HAN})`;

// 省道 is a road, and an alliance (联盟) is no league.
const PROVINCE = new RegExp(`^${NAME}+?(?:省(?!道)|自治区)(?=${HAN})`);
const PREFECTURE = new RegExp(`${HAN_NAME}{2,}地区(${HAN}+?[市区县])`, 'g');
const LEAGUE = new RegExp(`^${NAME}+?(?:自治州|(?<![联加同])盟)(?=${HAN})`);
const MUNICIPALITY = new RegExp(`^(?:北京|上海|天津|重庆)市(?=${HAN})`);

/** Without province and prefecture: "新疆维吾尔自治区喀什地区喀什市人民东路" → "喀什市人民东路". */
export function cleanAddress<Text extends string | null | undefined>(address: Text): Text | string {
  if (!address) return address;
  return address
    .replace(PROVINCE, '')
    .replace(PREFECTURE, '$1')
    .replace(LEAGUE, '')
    .replace(MUNICIPALITY, '');
}

/** A province, prefecture, city or county in front. A market (市场) is no city, and neither is a supermarket (超市). */
const REGION_IN_FRONT = new RegExp(
  `^${HAN_NAME}{2,}?(?:省(?!道)|自治区|地区|自治州|(?<![联加同])盟|(?<![超夜早集])市(?![场部])|县)`,
);
/** Of the sales territory, as they are called for short: "喀什", "疏勒", "克州". */
const SHORT_REGION = new RegExp(
  `^(?:${REGION_TREE.flatMap(({ name, subRegions }) => [name, ...subRegions])
    .map((name) => name.replace(/(地区|市|县|区)$/, ''))
    .join('|')}|[克巴博]州)$`,
);

/** What is filed as a region may also be the name of a tour. */
const isRegion = (text: string) =>
  !/^其[他它]/.test(text) && (REGION_IN_FRONT.test(text) || SHORT_REGION.test(text));

/**
 * The text by which an address is looked up and its position is kept: many counties have a 解放路, so an address that
 * names no region stands in that of its record.
 */
export function addressInRegion(address: unknown, region: unknown): string {
  const [street, around] = [trimmedText(address), trimmedText(region)];
  return street && isRegion(around) && !REGION_IN_FRONT.test(street) ? around + street : street;
}

const WIDER_REGION = `${HAN_NAME}{2,}?(?:省(?!道)|自治区|地区|自治州|盟)`;
const TOWN = `${HAN_NAME}{2,}?(?:(?<![超夜早集])市(?![场部])|县)`;
/** A residential quarter (小区) or an industrial park (园区) is more than a district. */
const DISTRICT = `${HAN_NAME}+?(?<![小社园厂校院景矿宅业务])区`;
/** Regiments have townships of their own. */
const TOWNSHIP = `(?:${HAN_NAME}+?(?:镇|乡|街道)|[\\d一二三四五六七八九十]+团场?)`;
const BEYOND_REGIONS = new RegExp(
  `^(?:${WIDER_REGION})*(?:${TOWN}){1,2}(?:${DISTRICT})?(?:${TOWNSHIP})?(?:市区|市内|县城|境内)?(.*)`,
);
const SEPARATORS = /[\s,，、。.()（）-]+/g;

/**
 * Whether an address says where in a town somebody is. The middle of a county or township is nobody's place, and a street
 * of no named town may be another town's.
 */
export function namesPlace(address: unknown, region: unknown): boolean {
  const [street, around] = [trimmedText(address), trimmedText(region)];
  if (SHORT_REGION.test(street)) return false;
  const town = SHORT_REGION.test(around) && !around.endsWith('州') ? `${around}市` : around;
  const beyond = BEYOND_REGIONS.exec(addressInRegion(street, town).replace(SEPARATORS, ''))?.[1] ?? '';
  return beyond.length > 1;
}

/** What the map platform is asked: shortened only while it still says which town is meant. */
export function askedAddress(address: string): string {
  const short = cleanAddress(address);
  return REGION_IN_FRONT.test(short) ? short : address;
}

interface NearbyPlace {
  name?: unknown;
  /** Metres, as a number or text. */
  distance?: unknown;
}

/** The nearest named place within the limit; the empty text when there is none. */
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

/** The place in front of the address, unless one says the other already. */
export function composeAddressWithPoi(
  address: string | null | undefined,
  place: string | null | undefined,
): string {
  const [where, name] = [cleanAddress(address) || '', (place ?? '').trim()];
  if (where.includes(name)) return where;
  return name.includes(where) ? name : `${name} ${where}`;
}

/** Without that place, which users take out. */
export function streetOf(address: string): string {
  const street = address.slice(address.lastIndexOf(' ') + 1);
  return REGION_IN_FRONT.test(street) ? street : address;
}

const WIDER = new RegExp(`^${NAME}+?(?:省|自治区|特别行政区)(?=${HAN})`);
const COUNTY_IN_PREFECTURE = new RegExp(`${HAN}+地区(${HAN}+?[县区])`);
const CITY = new RegExp(`(${HAN}{2,}?)市`);

/** The county, district or city by which people call the region; the empty text when nothing names one. */
export function regionOf(district: string, city: string, formattedAddress: string): string {
  const county = district.replace(WIDER, '');
  // A county-level city that bears its prefecture's name goes by that name alone.
  const isNamesake =
    city !== '' && /市$/.test(county) && county.slice(0, -1) === city.replace(/(市|区|县|地区|自治州)$/, '');
  if (county && !isNamesake) return county;

  const prefecture = city.replace(WIDER, '').replace(/(市|地区|自治州|林区|特区)$/, '');
  if (prefecture) return prefecture;

  const rest = formattedAddress.replace(PROVINCE, '');
  return COUNTY_IN_PREFECTURE.exec(rest)?.[1] ?? CITY.exec(rest)?.[1] ?? '';
}
