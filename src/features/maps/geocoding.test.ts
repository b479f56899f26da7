import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { startOutside } from '~server/testing';

import { secureEntries } from '@/platform/secureStore/index.node';

import {
  addressInRegion,
  addressToGeocode,
  cleanAddress,
  composeAddressWithPoi,
  isSpecificAddress,
  pickNearbyPoiName,
  regionOf,
} from './addresses';

const outside = await startOutside();
// The app reads this address when its modules load, so they are imported after it is set.
process.env.EXPO_PUBLIC_OUTSIDE_BASE = outside.url;
const { geocode, geocodePlace, geocodeWithFallback, reverseGeocode, reverseGeocodeDetailed } =
  await import('./geocoding');

afterEach(() => outside.faults.clear());
afterAll(() => outside.stop());

const geocoded = (from: number) => outside.requests.slice(from).map(({ query }) => query);

it.each([
  ['新疆维吾尔自治区喀什地区喀什市人民东路', '喀什市人民东路'],
  ['喀什地区疏附县托克扎克镇', '疏附县托克扎克镇'],
  ['新疆克孜勒苏柯尔克孜自治州阿图什市友谊路', '阿图什市友谊路'],
  ['北京市朝阳区建国路', '朝阳区建国路'],
  ['广东省', '广东省'],
  ['疏勒县S215省道旁砖厂', '疏勒县S215省道旁砖厂'],
  ['喀什市联盟路5号', '喀什市联盟路5号'],
  ['', ''],
])('address %s is shown as %s', (address, shown) => expect(cleanAddress(address)).toBe(shown));

it.each([
  [' 解放路12号', '疏勒县', '疏勒县解放路12号'],
  ['农贸市场3号', '喀什地区莎车县', '喀什地区莎车县农贸市场3号'],
  ['家佳超市对面', '喀什', '喀什家佳超市对面'],
  ['疏勒县解放路12号', '莎车县', '疏勒县解放路12号'],
  ['成都市人民路', '莎车县', '成都市人民路'],
  ['解放路12号', '周一线路', '解放路12号'],
  ['解放路12号', '其他地区', '解放路12号'],
  [null, '疏勒县', ''],
])('address %s of a record in %s is looked up as %s', (address, region, text) =>
  expect(addressInRegion(address, region)).toBe(text),
);

it.each([
  ['喀什地区', '莎车县解放路12号', '莎车县解放路12号'],
  ['喀什地区', '阳光小区3栋', '喀什地区阳光小区3栋'],
  ['克孜勒苏柯尔克孜自治州', '友谊路5号', '克孜勒苏柯尔克孜自治州友谊路5号'],
  ['克孜勒苏柯尔克孜自治州阿图什市', '友谊路5号', '阿图什市友谊路5号'],
])('in %s, address %s is sent to the map platform as %s', (region, address, geocoded) =>
  expect(addressToGeocode(addressInRegion(address, region))).toBe(geocoded),
);

it.each([
  ['喀什市人民东路12号', '', true],
  ['新疆维吾尔自治区喀什地区喀什市人民医院', '', true],
  ['莎车县古勒巴格镇5村', '', true],
  ['疏附县托克扎克镇政府', '', true],
  ['喀什市东湖小区', '', true],
  ['乌鲁木齐市天山区解放北路1号', '', true],
  ['解放北路3号', '喀什市', true],
  ['深圳产业园A区', '喀什市', true],
  ['天山酒店', '喀什', true],
  ['疏勒县', '', false],
  ['疏勒县', '疏勒县', false],
  ['疏勒', '疏勒县', false],
  ['新疆喀什疏勒县 巴仁乡', '', false],
  ['巴仁乡', '疏勒县', false],
  ['喀什地区莎车县', '', false],
  ['新疆喀什市恰萨街道', '', false],
  ['乌鲁木齐市天山区', '', false],
  ['喀什市老城区', '', false],
  ['图木舒克市51团', '', false],
  ['天山酒店', '', false],
  ['深圳产业园A区3栋', '', false],
  ['友谊路5号', '克州', false],
  ['人民东路12号', '喀什地区', false],
])('address %s of a record in %j is exact enough for a position: %s', (address, region, isPlace) =>
  expect(isSpecificAddress(address, region)).toBe(isPlace),
);

it("never uses the centre of a town as a customer's position", async () => {
  const address = '喀什市无名酒店';
  expect(await geocodePlace(address, '')).not.toBeNull();
  const geocodes = [{ location: '75.99,39.47', level: '市' }];
  outside.faults.answer('GET /v3/geocode/geo', 200, { status: '1', geocodes });
  expect(await geocodePlace(address, '')).toBeNull();
});

it('picks the nearest named place within 180 metres', () => {
  const places = [
    { name: '远处', distance: '250' },
    null,
    { name: ' ', distance: 1 },
    { name: ' 近处 ', distance: '90' },
  ];
  expect(pickNearbyPoiName(places)).toBe('近处');
  expect(pickNearbyPoiName([{ name: '边上', distance: 180 }])).toBe('边上');
  expect(pickNearbyPoiName([{ name: '外面', distance: 180.5 }])).toBe('');
  expect(pickNearbyPoiName([{ name: '一步', distance: 1 }, { name: '脚下' }])).toBe('脚下');
  expect(pickNearbyPoiName({})).toBe('');
});

it.each([
  ['喀什市人民医院', '人民医院', '喀什市人民医院'],
  ['喀什市', '喀什市人民医院', '喀什市人民医院'],
  ['喀什市学府大道', ' 喀什大学', '喀什大学 喀什市学府大道'],
  ['', '喀什大学', '喀什大学'],
  ['喀什市学府大道', '', '喀什市学府大道'],
])('address %j with the nearby place %j becomes %j', (address, place, whole) =>
  expect(composeAddressWithPoi(address, place)).toBe(whole),
);

it.each([
  ['喀什市', '喀什地区', '', '喀什'],
  ['疏附县', '喀什地区', '', '疏附县'],
  ['朝阳区', '', '', '朝阳区'],
  ['图木舒克市', '', '', '图木舒克市'],
  ['', '新疆维吾尔自治区和田地区', '', '和田'],
  ['', '', '新疆维吾尔自治区喀什地区疏附县托克扎克镇', '疏附县'],
  ['', '', '广东省深圳市南山', '深圳'],
  ['', '', '太平洋', ''],
])('district %j, city %j and address %j give the region %j', (district, city, address, region) =>
  expect(regionOf(district, city, address)).toBe(region),
);

it('tries ever less specific forms of an address until one is found', async () => {
  let from = outside.requests.length;
  expect(await geocodeWithFallback('无名镇, 人民东路, 3栋2单元501室', '莎车县')).toEqual({
    lat: expect.any(Number),
    lng: expect.any(Number),
  });
  expect(geocoded(from).map(({ address }) => address)).toEqual(['无名镇, 人民东路, 3栋2单元501室']);

  outside.faults.answer('GET /v3/geocode/geo', 200, { status: '1', geocodes: [] });
  from = outside.requests.length;
  expect(await geocodeWithFallback('喀什市, 人民东路, 3栋', '喀什地区喀什市')).toBeNull();
  expect(await geocodeWithFallback('喀')).toBeNull();
  expect(await geocodeWithFallback('  ')).toBeNull();
  expect(geocoded(from).map(({ address }) => address)).toEqual([
    '喀什市, 人民东路, 3栋',
    '喀什市, 人民东路',
    '喀什市人民东路',
    '喀什市',
  ]);
  expect(geocoded(from)[0]!.city).toBe('喀什地区喀什市');
});

it('turns a position into an address and a region, and uses the stored API key', async () => {
  expect(await reverseGeocodeDetailed(39.46800000123, 75.9945)).toEqual({
    address: expect.stringMatching(/^喀什市人民政府 喀什市.+号$/),
    region: '喀什',
  });
  expect(outside.requests.at(-1)!.query.location).toBe('75.9945,39.468');
  secureEntries.set('app_api_keys', JSON.stringify({ amapWebServiceKey: 'f'.repeat(32) }));
  await geocode('喀什市');
  expect(outside.requests.at(-1)!.query).toEqual({ output: 'JSON', address: '喀什市', key: 'f'.repeat(32) });
});

it("returns empty results instead of failing when the map platform doesn't answer", async () => {
  const spy = vi.spyOn(console, 'error').mockImplementation(() => {});
  secureEntries.set('app_api_keys', '{torn');
  expect(await geocode('喀什市')).not.toBeNull();
  expect(spy).toHaveBeenCalledWith('Get API keys error:', expect.anything());
  outside.faults.refuse('GET /v3');
  expect(await geocode('喀什市')).toBeNull();
  expect(await reverseGeocode(39.4, 75.9)).toBe('');
  expect(await reverseGeocodeDetailed(39.4, 75.9)).toEqual({ address: '', region: '' });
});
