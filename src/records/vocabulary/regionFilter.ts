import { guessSubRegion, guessTopRegion, subRegionsOf } from '@/core/fields/regions';
import { type Fields, firstText, lookUp, trimmedText } from '@/records/base/fields';

import { getRegionFromAddress, getRegionFromRoute, placeOf } from './places';

/**
 * Tells which customers belong to the region that a list or map is filtered by, from the county or region in
 * the record, or from the address.
 */

/** Regions stored under a long and a short name. */
const SHORT_NAMES: Readonly<Record<string, string>> = {
  克孜勒苏柯尔克孜自治州: '克州',
  巴音郭楞蒙古自治州: '巴州',
  博尔塔拉蒙古自治州: '博州',
  伊犁哈萨克自治州: '伊犁',
  其他地区: '其它地区',
};

/** Returns a region as pickers and records write it: its county, or its short name, or the text as typed. */
export function storedRegionName(text: string): string {
  const top = guessTopRegion(text);
  return guessSubRegion(text) || (lookUp(SHORT_NAMES, top) ?? top);
}

/** Returns a region's name in pickers. */
export const longRegionName = (region: string): string =>
  Object.keys(SHORT_NAMES).find((name) => SHORT_NAMES[name] === region) ?? region;

const words = (text: string) => text.trim().split(/\s+/);
/** Counties and cities in their full and their short form. */
const COUNTIES: Readonly<Record<string, readonly string[]>> = {
  喀什地区: words(`
    喀什市 喀什 疏勒县 疏勒 疏附县 疏附 伽师县 伽师 巴楚县 巴楚 莎车县 莎车 麦盖提县 麦盖提 岳普湖县 岳普湖
    塔什库尔干塔吉克自治县 塔什库尔干 英吉沙县 英吉沙 泽普县 泽普 叶城县 叶城`),
  克州: words('阿图什市 阿图什 阿克陶县 阿克陶 阿合奇县 阿合奇 乌恰县 乌恰'),
  和田地区: words(`
    和田市 和田 和田县 墨玉县 墨玉 皮山县 皮山 洛浦县 洛浦 策勒县 策勒 于田县 于田 民丰县 民丰`),
  阿克苏地区: words(`
    阿克苏市 阿克苏 温宿县 温宿 库车市 库车 沙雅县 沙雅 新和县 新和 拜城县 拜城 乌什县 乌什 阿瓦提县 阿瓦提
    柯坪县 柯坪`),
  其它地区: words(`
    乌鲁木齐市 乌鲁木齐 昌吉市 昌吉 伊宁市 伊宁 伊犁 克拉玛依市 克拉玛依 石河子市 石河子 五家渠市 五家渠
    塔城市 塔城 阿勒泰市 阿勒泰 博乐市 博乐 吐鲁番市 吐鲁番 哈密市 哈密 库尔勒市 库尔勒 察布查尔县 察布查尔`),
};

const regionGroupTable = new Map(
  Object.entries(COUNTIES).flatMap(([region, counties]) => counties.map((county) => [county, region])),
);

/** Returns a test for customers in a region, by their route or address. */
export function regionTest(region: string): (customer: Fields) => boolean {
  const wanted = storedRegionName(region);
  const isElsewhere = wanted === SHORT_NAMES.其他地区;
  const inAddress = regionGroupTable.has(wanted) ? [wanted] : (lookUp(COUNTIES, wanted) ?? []);
  const inPicker = subRegionsOf(longRegionName(wanted));
  /** Caches the results, since thousands of customers share a few routes. */
  const judged = new Map<string, boolean>();
  const isFiledThere = (route: string) => {
    const filed = storedRegionName(route);
    return filed === wanted || regionGroupTable.get(filed) === wanted || inPicker.includes(filed);
  };
  const isCounted = countedTest([region, wanted, longRegionName(wanted)]);
  return (customer) => {
    const filed = trimmedText(customer.route);
    if (!judged.has(filed)) judged.set(filed, isFiledThere(filed));
    const isFiled = judged.get(filed)!;
    if ((isFiled && !isElsewhere) || isCounted(customer)) return true;
    const address = trimmedText(customer.address);
    if (isElsewhere) return isFiled && getRegionFromAddress(address) === '其他地区';
    return address !== '' && inAddress.some((county) => address.includes(county));
  };
}

/**
 * Returns a test for the customers that the statistics count in these regions or places. Tapping a figure
 * there must open every customer that was counted for it.
 */
function countedTest(names: readonly string[]): (customer: Fields) => boolean {
  return (customer) => {
    const counted = placeOf(customer);
    return (
      (counted && (names.includes(counted.region) || names.includes(counted.place.trim()))) ||
      names.includes(getRegionFromRoute(firstText(customer, 'route', '地区'), firstText(customer, 'address')))
    );
  };
}
