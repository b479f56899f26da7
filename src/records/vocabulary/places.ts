import { guessTopRegion } from '@/core/fields/regions';
import type { Fields } from '@/records/base/fields';

/**
 * Decides under which region and place the statistics count a customer. Only matches texts, without geocoding.
 */

const NAMED_REGIONS = ['喀什地区', '克州', '阿克苏地区', '和田地区', '巴音郭楞蒙古自治州'] as const;
const ELSEWHERE = '其他地区';

/** The regions in display order. */
export const STATS_REGIONS = [...NAMED_REGIONS, ELSEWHERE] as const;
export type StatsRegion = (typeof STATS_REGIONS)[number];

const words = (text: string) => text.trim().split(/\s+/);
const inRegion = (region: StatsRegion, places: string) =>
  words(places).map((place) => [place, region] as const);

/** Places with their region. The first that matches wins, so the order counts. */
export const STATS_REGION_TABLE: readonly (readonly [place: string, region: StatsRegion])[] = [
  ...inRegion(
    ELSEWHERE,
    `乌鲁木齐 乌鲁木齐市 乌鲁木齐县 昌吉 昌吉市 阜康市 呼图壁县 玛纳斯县 奇台县 吉木萨尔县 木垒县
     伊犁 伊宁 伊宁市 奎屯市 霍尔果斯市 察布查尔 霍城县 巩留县 新源县 昭苏县 特克斯县 尼勒克县
     克拉玛依 克拉玛依市 石河子 石河子市 五家渠 五家渠市 塔城 塔城市 乌苏市 额敏县 沙湾县 托里县 裕民县 和布克赛尔
     阿勒泰 阿勒泰市 布尔津县 富蕴县 福海县 哈巴河县 青河县 吉木乃县 博州 博乐 博乐市 阿拉山口市 精河县 温泉县
     吐鲁番 吐鲁番市 鄯善县 托克逊县 哈密 哈密市 巴里坤县 伊吾县`,
  ),
  ...inRegion(
    '巴音郭楞蒙古自治州',
    '巴州 巴音郭楞 巴音郭楞蒙古自治州 库尔勒 库尔勒市 焉耆县 和静县 和硕县 博湖县 轮台县 尉犁县 若羌县 且末县',
  ),
  ...inRegion(ELSEWHERE, '阿拉尔 阿拉尔市 图木舒克 图木舒克市'),
  ...inRegion(
    '喀什地区',
    `喀什 喀什市 疏勒县 疏附县 伽师县 巴楚县 莎车县 麦盖提县 岳普湖县 塔什库尔干 塔什库尔干塔吉克自治县
     英吉沙县 泽普县 叶城县`,
  ),
  ...inRegion('克州', '克州 阿图什 阿图什市 阿克陶县 阿合奇县 乌恰县'),
  ...inRegion('和田地区', '和田 和田市 和田县 墨玉县 皮山县 洛浦县 策勒县 于田县 民丰县'),
  ...inRegion('阿克苏地区', '阿克苏 阿克苏市 温宿县 库车市 沙雅县 新和县 拜城县 乌什县 阿瓦提县 柯坪县'),
];

const CITY_STEMS = words(`
  乌鲁木齐 昌吉 伊犁 伊宁 克拉玛依 石河子 五家渠 塔城 阿勒泰 博乐 吐鲁番 哈密 库尔勒 阿克苏 喀什 和田 阿图什`);

const NO_PLACE = '未知';

const regionOfName = new Map<string, StatsRegion>([
  ...STATS_REGIONS.map((region) => [region, region] as const),
  ...STATS_REGION_TABLE,
]);

/** Caches the results, since thousands of customers share a few routes. */
function remembering(judge: (route: string) => StatsRegion | null): (route: string) => StatsRegion | null {
  const judged = new Map<string, StatsRegion | null>();
  return (route) => {
    let region = judged.get(route);
    if (region === undefined) judged.set(route, (region = judge(route)));
    return region;
  };
}

/**
 * Returns the region for a route, which is a place from the app's picker or from the table above. Null when it
 * isn't a place: imported customers have names of tours there.
 */
const knownRegion = remembering((route) => {
  const top = guessTopRegion(route);
  if (top === ELSEWHERE) return null;
  if (!top) return regionOfName.get(route) ?? null;
  return top === '克孜勒苏柯尔克孜自治州'
    ? '克州'
    : (NAMED_REGIONS.find((region) => region === top) ?? ELSEWHERE);
});

/** Also matches parts of a place name, and texts that contain one. */
const likelyRegion = remembering((route) => {
  const matches = ([place]: readonly [string, StatsRegion]) => route.includes(place) || place.includes(route);
  return (route && STATS_REGION_TABLE.find(matches)?.[1]) || null;
});

const TABLE_PLACE = new RegExp(STATS_REGION_TABLE.map(([place]) => place).join('|'));

/**
 * Returns null when the address contains no known place. Of several places the first one counts, since streets
 * are named after other towns.
 */
function regionInAddress(address: string): StatsRegion | null {
  const named = NAMED_REGIONS.find((region) => address.includes(region));
  return named ?? regionOfName.get(TABLE_PLACE.exec(address)?.[0] ?? '') ?? null;
}

export const getRegionFromAddress = (address: string): StatsRegion => regionInAddress(address) ?? ELSEWHERE;

/** Returns whether the region of a customer with this route depends on the address. */
export const needsAddress = (route: string): boolean => knownRegion(route) === null;

/** Returns the region under which the cards of the detailed statistics count a customer or lead. */
export const getRegionFromRoute = (route: string, address = ''): StatsRegion =>
  knownRegion(route) ?? regionInAddress(address) ?? likelyRegion(route) ?? ELSEWHERE;

export function getCountyFromAddress(address: string): string {
  const named = /[\u4e00-\u9fa5]{2,6}?[市县区镇乡]/.exec(address)?.[0];
  if (named) return named;
  const stem = CITY_STEMS.find((city) => address.includes(city));
  return stem ? `${stem}市` : NO_PLACE;
}

/** Returns where the statistics tab counts a customer; null without route and address. */
export function placeOf(customer: Fields): { region: StatsRegion; place: string } | null {
  const route = String(customer.route || '');
  const address = String(customer.address || '');
  if (!route && !address) return null;
  const known = knownRegion(route);
  const place = known || !address ? route : getCountyFromAddress(address);
  return {
    region: known ?? getRegionFromAddress(address),
    place: place === NO_PLACE ? '未知区域' : place,
  };
}
