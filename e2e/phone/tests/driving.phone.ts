import { people } from '../../../server/company/seed/people';
import { expect, picture, test } from '../fixtures';

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: saves, edits, exports and imports a business trip with its pictures`, async ({
    phone,
    openApp,
    company,
  }) => {
    company.db.run('DELETE FROM driving_records');
    await openApp({ edition, signedInAs: people.wangLei });
    await phone.open('/fuel-cost');
    await phone.sees('暂无记录');

    await phone.press('添加行车记录');
    await phone.press('添加驾驶员');
    await phone.type('驾驶员姓名', '艾力');
    await phone.press('添加驾驶员');
    await phone.seesNo('驾驶员姓名');
    await phone.type('行驶里程 (km)', '300');
    await phone.press('是否出差（含高速）');
    await phone.type('高速里程 (km，可报销)', '200');
    await phone.sees('预估：¥60.00 · 人均 ¥30.00');
    phone.pickers.willPick(picture('a.png'), picture('b.png'));
    await phone.press('添加票据');
    phone.pickers.willPick(picture('c.png'));
    await phone.press('拍照');
    await phone.until(() => phone.images().length === 3);
    await phone.press('添加记录');
    await phone.confirms('记录已保存');

    await phone.start();
    await phone.open('/fuel-cost');
    await phone.press('票据×2');
    await phone.sees('费用信息');
    const isKept = (uri: string) =>
      edition === 'network' ? uri.includes('/uploads/') : phone.disk.isFile(uri);
    await phone.until(() => new Set(phone.images().filter(isKept)).size === 3);
    await phone.press('分享');
    await phone.until(() => phone.shared.files.length === 1);
    await phone.press('编辑');
    await phone.type('里程数 (km)', '400');
    await phone.press('保存');
    await phone.sees('保存成功');
    await phone.back();
    await phone.sees('人均 ¥60.00');

    await phone.press('导出');
    await phone.until(() => phone.shared.files.length === 2);
    const file = phone.shared.files[1]!;
    expect(file.name).toMatch(/^行驶里程记录_\d{4}-\d\d-\d\d\.xlsx$/);
    phone.pickers.willPick(file);
    await phone.press('导入');
    await phone.confirms('成功导入 1 条记录');
    await phone.sees('800.0km');

    await phone.press('变更记录');
    await phone.sees(edition === 'network' ? '创建了 一条记录' : '编辑了 油费: 60 → 120, 里程: 300 → 400');
    await phone.back();
    await phone.press('票据×2');
    await phone.press('删除记录');
    await phone.press('删除');
    await phone.seesNo('行车记录详情');
    await phone.seesNo('800.0km');
    await phone.sees('开车油费记录');
  });
}
