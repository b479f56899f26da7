import { expect, it } from 'vitest';

import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import { choiceFrom, chosenRegion } from './regionChoice';
import { guessSubRegion, guessTopRegion, REGION_TREE, TOP_REGIONS } from './regions';
import { getRegionUsageCounts, recordRegionUsage, sortRegionsByUsage } from './regionUsage';

it("the region list is complete, without duplicates, and no top region's name begins another", () => {
  const names = REGION_TREE.flatMap(({ name, subRegions }) => [name, ...subRegions]);
  expect([TOP_REGIONS.length, names.length, new Set(names).size]).toEqual([15, 111, 111]);
  for (const name of TOP_REGIONS) {
    expect(TOP_REGIONS.filter((other) => other.startsWith(name))).toEqual([name]);
  }
});

it.each([
  ['喀什地区莎车县', '喀什地区', '莎车县'],
  [' 莎车县 ', '喀什地区', '莎车县'],
  ['喀什地区', '喀什地区', ''],
  ['喀什地区和田县', '喀什地区', ''],
  ['乌鲁木齐市新市区', '乌鲁木齐市', '新市区'],
  ['其他', '其他地区', '其他'],
  [' 克州', '', '克州'],
  ['喀什', '', '喀什'],
  ['', '', ''],
])('the region "%s" is split into "%s" and "%s"', (text, top, sub) => {
  expect([guessTopRegion(text), guessSubRegion(text)]).toEqual([top, sub]);
});

it.each([
  ['喀什地区莎车县', '', '喀什地区莎车县'],
  ['莎车县', '', '喀什地区莎车县'],
  ['喀什地区', '', '喀什地区'],
  ['克州', ' 克州 ', '克州'],
  ['克州', '  ', null],
  ['  ', '', null],
])('the picker opened with "%s" and typed text "%s" returns %s', (value, typed, region) => {
  expect(chosenRegion(choiceFrom(value), typed)).toBe(region);
});

it('the most chosen regions come first, "其他地区" always last', async () => {
  for (const region of ['阿克苏地区', '和田地区', '阿克苏地区', '自定义', ''])
    await recordRegionUsage(region);
  await Promise.all([1, 2, 3].map(() => recordRegionUsage('其他地区')));
  const counts = await getRegionUsageCounts();
  expect(counts).toEqual({ 阿克苏地区: 2, 和田地区: 1, 其他地区: 3 });
  const sorted = sortRegionsByUsage(TOP_REGIONS, counts);
  expect(sorted.slice(0, 4)).toEqual(['阿克苏地区', '和田地区', '喀什地区', '克孜勒苏柯尔克孜自治州']);
  expect(sorted.at(-1)).toBe('其他地区');
  expect(sorted).toHaveLength(15);
});

it("usage counts that can't be read are neither used nor overwritten", async () => {
  const key = 'region_usage_counts_v1';
  storedEntries.set(key, '{"和田地区":4}');
  keyValueFaults.fail = (operation) => operation === 'get';
  await recordRegionUsage('喀什地区');
  expect(await getRegionUsageCounts()).toEqual({});
  expect(storedEntries.get(key)).toBe('{"和田地区":4}');
});
