import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

const SHOP = '南湖超市';

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: a visit shows in the figures, the text and the picture; a figure opens its customers`, async ({
    phone,
    openApp,
    company,
  }) => {
    company.db.run('UPDATE users SET can_export = 1');
    company.db.run('DELETE FROM timelines');
    const customer = { id: 'local_1', shop_sign_name: SHOP, status: '待跟进', route: '喀什市' };
    await openApp({ edition, signedInAs: people.wangLei, customers: edition === 'offline' ? [customer] : undefined });
    await phone.sees('客户列表');
    await phone.press('统计');
    await phone.sees('共 0 个客户');
    await phone.seesNo('正在加载…');

    const [onBackend] = company.db.all<{ id: string }>('SELECT id FROM customers WHERE shop_sign_name = ?', [SHOP]);
    await phone.open('/customer-followup', { id: edition === 'offline' ? customer.id : onBackend!.id });
    RECORD
    await phone.sees('共 1 个客户');

    await phone.press('分享统计');
    await phone.sees('统计已复制到剪贴板');
    expect(phone.system.clipboard).toContain(`总拜访客户：1个\n实地：1次`);

    await phone.press('导出为图片');
    await phone.until(() => phone.shared.files.length === 1);
    expect(phone.pictures.captured.at(-1)?.text).toContain(SHOP);
    await phone.press('导出数据');
    await phone.confirms('已导出');
    expect(phone.shared.files.map(({ uri }) => decodeURI(uri))).toEqual([
      expect.stringMatching(/统计图表_\d+\.png$/),
      expect.stringMatching(/全部客户_[\d-]+\.xlsx$/),
    ]);

    await phone.press(`1. ${SHOP} 1次`);
    await phone.pressLong('实地');
    await phone.press('删除记录');
    await phone.until(() => phone.views('总拜访 0').length === 1);

    await phone.press(/^喀什地区 \d/);
    await phone.press(/^喀什市 \d/);
    await phone.sees('客户列表');
  });
}
