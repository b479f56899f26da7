import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

const customers = [
  { id: 'local_1', shop_sign_name: '天山超市', status: '有意向', created_by: '王磊' },
  { id: 'local_2', shop_sign_name: '昆仑饭店', status: '待跟进', created_by: '王磊' },
];

test('offline: saves the share settings, the share template and the export settings', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei });
  await phone.open('/share-settings');
  await phone.press('简约分享模式');
  await phone.type('最大宽度', '350');
  await phone.press('插入变量');
  await phone.press('@拜访客户数');
  await phone.press('保存');
  await phone.confirms('分享设置已保存');
  await phone.press('全屏编辑');
  await phone.press('客户信息');
  await phone.press('@客户名字');
  await phone.back();
  await phone.sees('尚未保存');
  await phone.press('取消');
  await phone.press('预览');
  await phone.press('保存');
  await phone.confirms('自定义分享内容已保存');
  await phone.press('返回');
  expect(phone.entries.get('@custom_share_text')).toBe('@拜访客户数\n@客户名字\n');
  expect(JSON.parse(phone.entries.get('@share_settings')!)).toMatchObject({
    compactMode: true,
    maxWidth: 350,
  });
  await phone.open('/share-settings');
  await phone.press('插入变量');
  await phone.press('@联系人');
  await phone.back();
  await phone.until(() => phone.entries.get('@custom_share_text')!.endsWith('@联系人'));

  await phone.open('/export-settings');
  for (const label of ['清新绿', '商务黑', '显示生成信息', '保存']) await phone.press(label);
  await phone.confirms('导出设置已保存');
  await phone.seesNo('由客户信息管理系统生成');
  expect(phone.entries.get('export_settings')).toContain('business-dark');
});

test('offline: opens the customers behind a count, exports statistics and looks up a user', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers });
  await phone.open('/customer-stats-detail');
  await phone.press('有意向 1');
  await phone.sees('天山超市');
  await phone.seesNo('昆仑饭店');

  await phone.open('/customer-stats');
  await phone.press('导出统计报表');
  await phone.confirms('统计报表已导出');
  expect(phone.shared.files).toHaveLength(1);

  await phone.open('/user-detail', { userName: '王磊' });
  await phone.press('正式客户');
  await phone.sees('昆仑饭店');

  await phone.open('/user-query');
  await phone.sees('2 正式客户');
  await phone.press('清除所有数据');
  await phone.press('确认清除');
  await phone.confirms('所有数据已清除');
  await phone.sees('暂无用户数据');
});

test('network: narrows the ranking to a date range and to one person', async ({ phone, openApp }) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.open('/network/ranking');
  await phone.sees('可见范围：本小组');
  await phone.seesNo('所属团队');
  phone.pickers.willPickMoment(new Date(2020, 0, 2));
  phone.pickers.willPickMoment(new Date(2099, 2, 4));
  await phone.press('自定义');
  await phone.sees('统计区间 1/2 ~ 3/4');
  await phone.press('搜索人员');
  await phone.type('输入姓名 / 手机号搜索', '李');
  await phone.press('李娜');
  await phone.sees('正式客户转化');
  await phone.seesNo('王磊');
});
