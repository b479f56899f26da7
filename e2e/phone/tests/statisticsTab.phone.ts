import { customerId } from '../../../server/company/seed/customers';
import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

const SHOP = '昆仑商贸行';

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: counts a new visit on the tab and in its exports, and opens the customers behind a figure`, async ({
    phone,
    openApp,
    company,
  }) => {
    company.db.run('DELETE FROM customer_timeline');
    const customer = {
      id: 'local_1',
      shop_sign_name: SHOP,
      status: '待跟进',
      route: '喀什市',
      address: '人民东路 12 号',
      monthly_volume: 12,
      latitude: 39.47,
      longitude: 75.99,
    };
    await openApp({
      edition,
      signedInAs: people.wangLei,
      customers: edition === 'offline' ? [customer] : undefined,
    });
    await phone.sees('客户列表');
    await phone.press('统计');
    await phone.sees('共 0 个客户');
    await phone.seesNo('正在加载…');

    await phone.open('/customer-followup', { id: edition === 'offline' ? customer.id : customerId(3) });
    await phone.press('明天');
    await phone.type(/^请输入拜访内容/, '看了配电房');
    await phone.press('保存');
    await phone.sees('共 1 个客户');

    await phone.press('分享统计');
    await phone.sees('统计已复制到剪贴板');
    expect(phone.system.clipboard).toContain(`总拜访客户：1个\n实地：1次`);

    await phone.press('导出为图片');
    await phone.until(() => phone.shared.files.length === 1);
    expect(phone.pictures.captured.at(-1)?.text).toContain(SHOP);
    await phone.press('导出数据');
    await phone.confirms('已导出');
    expect(phone.shared.files.map(({ name }) => name)).toEqual([
      expect.stringMatching(/统计图表_\d+\.png$/),
      expect.stringMatching(/全部客户_[\d-]+\.xlsx$/),
    ]);

    await phone.press(`1. ${SHOP} 1次`);
    await phone.pressLong('实地');
    await phone.press('删除记录');
    await phone.until(() => phone.views('总拜访 0').length === 1);

    await phone.press(/^喀什地区 \d/);
    await phone.press(/喀什市 \d/);
    await phone.sees('客户列表');
  });
}
