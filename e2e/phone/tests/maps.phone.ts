import { Script } from 'node:vm';

import { people } from '../../../server/company/seed/people';
import { expect, type Phone, test } from '../fixtures';

const address = (beginning: string, message: object) =>
  beginning + encodeURIComponent(JSON.stringify(message));

/** Waits for a map page, checks that its script survived bundling, and reports that the map is ready. */
async function pageComes(phone: Phone, title: string) {
  await phone.until(() => phone.views(title).some(({ name }) => name === 'RNCWebView'));
  const { html = '', baseUrl } = phone.webView.source();
  expect(baseUrl).toMatch(/^https?:\/\/localhost\/$/);
  expect(html).toContain(`<title>${title}</title>`);
  const [, script = ''] = /<script>(\n[^]*)<\/script>/.exec(html)!;
  new Script(script);
  expect(script).toContain('new AMap.Map(');
  phone.webView.post({ type: 'mapReady' });
}

test('network: the map pages load, recover from a failure and start navigation', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.open('/customer-map');
  await pageComes(phone, '客户分布');
  phone.allowInLog(/WebView error|Failed to parse action URL|Encountered an error loading page/);
  phone.webView.fail();
  await phone.sees('地图加载失败');
  await phone.press('重试');
  phone.webView.received.length = 0;
  await pageComes(phone, '客户分布');
  const markers = () =>
    phone.webView.received.flatMap(
      (text) => (JSON.parse(text) as { customers?: { id: string; name: string }[] }).customers ?? [],
    );
  await phone.until(() => markers().some(({ name }) => name === '金穗面粉厂'));

  await phone.press('筛选');
  await phone.press('选小组查看');
  await phone.press('城区组');
  await phone.press('确认');
  await phone.sees('小组·城区组');

  const { id } = markers().find(({ name }) => name === '金穗面粉厂')!;
  phone.webView.navigate('app://action?%7B');
  phone.webView.navigate(address('app://action?', { type: 'markerClick', customerId: id }));
  await phone.press('导航前往');
  await phone.until(() => phone.links.opened.some((link) => link.includes(encodeURIComponent('金穗面粉厂'))));

  await phone.open('/today-route', { customerIds: id });
  await phone.sees('距您');
  await pageComes(phone, '今日路线');
  await phone.open('/network/temp-customer-route');
  await phone.press('计算距离');
  await phone.press('名单列表');
  await phone.sees('→ 下一段：');
  await pageComes(phone, '客户路线图');
});

test('offline: a place picked on the map fills in the customer form', async ({ phone, openApp }) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei });
  await phone.open('/customer-create');
  await phone.press('地图选点');
  await pageComes(phone, '选择位置');
  const pick = { type: 'locationSelected', latitude: 39.4, longitude: 76.05, address: '疏勒县胜利路100%号' };
  phone.webView.navigate(address('maploc://pick?data=', pick));
  await phone.sees(pick.address);
  await phone.press('确定');
  await phone.seesNo('已选择位置');
  expect(phone.texts()).toContain('疏勒县');
});
