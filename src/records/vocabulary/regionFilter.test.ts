import { expect, it } from 'vitest';

import { regionTest } from './regionFilter';

it.each([
  ['喀什地区', { route: '疏勒县' }, true],
  ['喀什地区', { route: '叶城县' }, true],
  ['喀什地区', { address: '新疆莎车县解放路' }, true],
  ['喀什地区', { route: '和田市', address: '文化路' }, false],
  ['喀什市', { route: '喀什地区', address: '喀什市解放路' }, true],
  ['喀什市', { route: '喀什地区' }, false],
  ['克州', { route: '克孜勒苏柯尔克孜自治州' }, true],
  ['克孜勒苏柯尔克孜自治州', { route: '阿图什市' }, true],
  ['其他地区', { route: '其它地区' }, true],
  ['其他地区', { route: '乌鲁木齐市' }, true],
  ['巴州', { route: '巴音郭楞蒙古自治州' }, true],
  ['巴州', { route: '库尔勒市', address: '巴州库尔勒市' }, true],
  ['巴州', { route: '伊宁市' }, false],
  ['伊犁', { route: '伊犁哈萨克自治州霍城县' }, true],
  ['乌鲁木齐市', { route: '天山区' }, true],
  ['昌吉回族自治州', { route: '奇台县' }, true],
  ['其他地区', { route: '库尔勒市' }, true],
  ['喀什市', { route: '喀什地区喀什市' }, true],
  ['喀什地区', { route: '喀什地区喀什市' }, true],
  ['其他地区', {}, true],
  ['其他地区', { route: '北京' }, true],
  ['其他地区', { route: '疏勒县' }, false],
  ['其他地区', { route: '周一东线', address: '喀什市乌鲁木齐路' }, false],
  ['其它地区', { route: '周一东线', address: '人民路' }, true],
  ['其他地区', { route: '库尔勒市', address: '库尔勒市人民路' }, false],
  ['喀什市', { route: '周一东线', address: '喀什市乌鲁木齐路' }, true],
  ['未知区域', { address: '人民路 3 号' }, true],
  ['未知区域', { address: '喀什市人民路' }, false],
  ['人民路市', { address: '人民路市场' }, true],
  ['巴音郭楞蒙古自治州', { address: '轮台县解放路' }, true],
  ['克州', { route: '阿克' }, true],
  ['constructor', { route: '喀什市' }, false],
])('the region filter %s matches customer %o: %s', (region, customer, isIn) => {
  expect(regionTest(region)(customer)).toBe(isIn);
});
