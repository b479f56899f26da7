import { Script } from 'node:vm';

import { people } from '../../../server/company/seed/people';
import { expect, type Phone, test } from '../fixtures';

/** Waits for the map page, checks that its script survived bundling, and reports that the map is ready. */
async function pageComes(phone: Phone) {
  await phone.until(() => phone.views('外呼地图').some(({ name }) => name === 'RNCWebView'));
  new Script(/<script>(\n[^]*)<\/script>/.exec(phone.webView.source().html!)![1]!);
  phone.webView.post({ type: 'mapReady' });
}

test('network: shows leads on the map or, if it fails, in the browser, and exports statistics', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.open('/outcall-map');
  await pageComes(phone);
  phone.allowInLog(/WebView error/);
  phone.webView.post({ type: 'mapFailed', reason: 'no map library' });
  await phone.press('外部浏览器打开');
  await phone.until(() => phone.links.opened.length > 0);
  expect(decodeURI(phone.links.opened[0]!)).toMatch(
    /\/marker\?position=7[\d.]+,39[\d.]+&name=外呼客户地图&callnative=1$/,
  );
  await phone.press('重试');
  await pageComes(phone);

  await phone.press('筛选');
  await phone.press('重置');
  await phone.press('仅看本小组');
  await phone.sees('共筛选出 18 个客户');
  await phone.press('确认');
  type Message = { customers?: { id: string; name: string; lat?: number }[] };
  const markers = () =>
    phone.webView.received.map((text) => (JSON.parse(text) as Message).customers).findLast(Boolean)!;
  // This lead only had an address, so the app had to look up its position.
  await phone.until(() => markers().some(({ name, lat }) => name === '华盛汽修厂' && lat));
  phone.webView.post({
    type: 'markerClick',
    customerId: markers().find(({ name }) => name === '华盛汽修厂')!.id,
  });
  await phone.sees('距您');
  await phone.press('拨打');
  await phone.until(() => phone.links.opened.includes('tel:19900002000'));
  await phone.press('关闭');

  await phone.open('/outcall-stats');
  await phone.press('自定义');
  for (const end of [/^开始日期/, /^结束日期/]) {
    phone.pickers.willPickMoment(new Date(2001, 0, 1));
    await phone.press(end);
    await phone.sees('2001-01-01');
  }
  await phone.press('确定');
  await phone.sees('业务员明细（0）');
  await phone.press('全部');
  await phone.press('导出统计报表');
  await phone.until(() => phone.shared.files.length > 0);
  await phone.press(/^无意向 \d+$/);
  await phone.sees('友谊宾馆');
  await phone.seesNo('华盛汽修厂');
});
