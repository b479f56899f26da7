import { expect, it } from 'vitest';

import { linkTakers, openedLinks } from '@/platform/linking/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';

import { openAmapMultiNavigation, openAmapNavigation, openAmapRoute, openAmapSearch } from './mapLinks';

/** Returns all links that were tried, decoded. */
async function tried(work: () => Promise<void>): Promise<string[]> {
  const links: string[] = [];
  linkTakers.takes = (url) => links.push(decodeURIComponent(url)) < 0;
  await work();
  return links;
}

it("navigates in the map app, or on the web if the app can't be opened", async () => {
  expect(await tried(() => openAmapNavigation({ lat: '39.47', lng: 75.99, name: '天山超市' }))).toEqual([
    'androidamap://navi?sourceApplication=Kelvane&poiname=天山超市&lat=39.47&lon=75.99&dev=0&style=2',
    'amapuri://route/plan/?sourceApplication=Kelvane&dlat=39.47&dlon=75.99&dname=天山超市&dev=0&t=0',
    'https://uri.amap.com/navigation?to=75.99,39.47,天山超市&mode=car&coordinate=gaode&src=crm',
  ]);
  const { message, buttons } = shownAlerts.at(-1)!;
  expect(message).toBe('未能打开高德地图，请确认已安装「高德地图」App');
  linkTakers.takes = () => true;
  buttons![1]!.onPress!();
  expect(openedLinks).toEqual(['https://www.amap.com']);
  await openAmapNavigation({ lat: 39.47, lng: 75.99 });
  expect(openedLinks).toHaveLength(2);
  expect(openedLinks[1]).toContain(`poiname=${encodeURIComponent('目的地')}`);
});

it('searches within the city', async () => {
  expect(await tried(() => openAmapSearch('人民医院', '喀什'))).toEqual([
    'androidamap://poi?sourceApplication=Kelvane&keywords=人民医院&city=喀什&dev=0',
    'androidamap://keywordNavi?sourceApplication=Kelvane&keyword=人民医院&city=喀什&dev=0',
    'amapuri://search?sourceApplication=Kelvane&keywords=人民医院&city=喀什&dev=0',
    'https://uri.amap.com/search?keyword=人民医院&city=喀什&src=crm',
  ]);
  expect((await tried(() => openAmapSearch('人民医院'))).at(-1)).toBe(
    'https://uri.amap.com/search?keyword=人民医院&src=crm',
  );
});

it('plans a route through the stops that have coordinates', async () => {
  const stops = [
    { lat: 0, lng: 2 },
    { lat: 3, lng: 4, name: '乙' },
    { lat: 5, lng: 6 },
    { lat: 7, lng: 8 },
  ];
  expect(await tried(() => openAmapMultiNavigation({ lat: 1, lng: 2 }, stops))).toEqual([
    'amapuri://route/plan/?sourceApplication=Kelvane&sid=BGVIS1&slat=1&slon=2&sname=起点' +
      '&did=BGVIS2&dlat=7&dlon=8&dname=目的地&dev=0&t=0&vian=2&vialons=4|6&vialats=3|5&vianames=乙|途经点',
    'androidamap://navi?sourceApplication=Kelvane&poiname=目的地&lat=7&lon=8&dev=0&style=2',
    'https://uri.amap.com/navigation?from=2,1,起点&to=8,7,目的地&via=4,3|6,5&mode=car&coordinate=gaode&src=crm',
  ]);
  const [direct] = await tried(() => openAmapRoute([{ lat: 1, lng: 2, name: '甲' }]));
  expect(direct).toMatch(/slat=1&slon=2&sname=甲.+dlat=1&dlon=2&dname=甲&dev=0&t=0$/);
});

it.each([
  [() => openAmapNavigation({ lat: 0, lng: 75 }), '该客户暂无坐标信息，无法导航'],
  [() => openAmapSearch(''), '暂无地址信息'],
  [() => openAmapRoute([]), '暂无路线信息'],
  [() => openAmapRoute([{ lat: null, lng: 75 }]), '没有有效的坐标信息'],
])('opens nothing without a destination (%#)', async (work, message) => {
  expect(await tried(work)).toEqual([]);
  expect(shownAlerts.at(-1)).toMatchObject({ title: '提示', message });
});
