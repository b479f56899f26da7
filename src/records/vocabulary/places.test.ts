import { expect, it } from 'vitest';

import { getRegionFromRoute, placeOf } from './places';

it.each([
  [{ route: '阿克苏市', address: '喀什市' }, '阿克苏地区', '阿克苏市'],
  [{ route: '克州' }, '克州', '克州'],
  [{ route: '克孜勒苏柯尔克孜自治州' }, '克州', '克孜勒苏柯尔克孜自治州'],
  [{ route: '焉耆回族自治县' }, '巴音郭楞蒙古自治州', '焉耆回族自治县'],
  [{ route: '喀什地区疏勒县' }, '喀什地区', '喀什地区疏勒县'],
  [{ route: '塔什库尔干县' }, '其他地区', '塔什库尔干县'],
  [{ address: '乌鲁木齐市喀什东路' }, '其他地区', '乌鲁木齐市'],
  [{ address: '阿克苏地区哈密路' }, '阿克苏地区', '阿克苏地区'],
  [{ address: '新疆维吾尔自治区墨玉县' }, '和田地区', '疆维吾尔自治区'],
  [{ address: '克拉玛依大道88号' }, '其他地区', '克拉玛依市'],
  [{ address: '北京' }, '其他地区', '未知区域'],
  [{ route: '周一东线', address: '喀什市人民东路' }, '喀什地区', '喀什市'],
  [{ route: '其他地区', address: '喀什市乌鲁木齐路' }, '喀什地区', '喀什市'],
  [{ route: '周一东线' }, '其他地区', '周一东线'],
])('the statistics tab counts the customer %o in region %s, place %s', (customer, region, place) => {
  expect(placeOf(customer)).toEqual({ region, place });
});

it('the statistics tab skips a customer with neither route nor address', () =>
  expect(placeOf({ route: null })).toBeNull());

it.each([
  ['', '其他地区'],
  ['和田线', '喀什地区', '莎车县解放路'],
  ['和田线', '和田地区', '解放路'],
  ['塔什库尔干县', '喀什地区'],
  ['沙湾市', '其他地区'],
  ['新疆库尔勒', '巴音郭楞蒙古自治州'],
  ['阿克', '克州'],
])('the detailed statistics count the route "%s" in %s', (route, region, address = '') => {
  expect(getRegionFromRoute(route, address)).toBe(region);
});
