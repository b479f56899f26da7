import { read, utils } from '@e965/xlsx';

import { expect, type Phone, test } from '../fixtures';

const COPIES = ['pii_key_v1', 'pii_key_copy-pii_key_v1'];
const ofCustomer = {
  phone: '13800138000',
  contact_name: '张经理',
  address: '解放北路 1 号',
  remark: '年底到期',
  status: '待跟进',
  route: '喀什市',
  business_type: '餐厅',
  visit_type: '实地拜访',
  monthly_volume: 20,
  follow_up_date: '2099-01-01',
  createdAt: '2026-01-01T00:00:00.000Z',
};
const customers = [
  { id: 'local_1', shop_sign_name: '天山酒店', ...ofCustomer },
  { id: 'local_2', shop_sign_name: '昆仑饭店', ...ofCustomer, phone: '13900139000' },
];

const seesNothingSealed = (phone: Phone) =>
  expect(phone.texts().filter((text) => text.includes('enc:'))).toEqual([]);

test('recovers after losing one copy of the encryption key, or both with a backup', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'offline', signedInAs: '13800138000', customers });
  await phone.sees('138');
  await phone.open('/wifi-sync');
  await phone.press('导出数据');
  await phone.confirms('数据已导出');
  const backup = await phone.until(() => phone.shared.files[0]);

  phone.allowInLog(/PII 暂以明文存储/, /字段解密失败/);
  phone.secrets.delete(COPIES[0]!);
  await phone.start();
  await phone.confirms('加密数据暂时无法读取');
  seesNothingSealed(phone);
  await phone.start();
  await phone.sees('13800138000');

  COPIES.forEach((name) => phone.secrets.delete(name));
  await phone.start();
  await phone.confirms('请关闭应用后重新打开。');
  await phone.start();
  await phone.sees('部分客户资料无法读取');
  await phone.back();
  seesNothingSealed(phone);
  await phone.pressLong('天山酒店');
  await phone.press('复制完整信息');
  await phone.confirms('复制成功');
  expect(phone.system.clipboard).toMatch(/^(?!.*enc:).*天山酒店/s);
  await phone.pressLong('天山酒店');
  await phone.press('多选编辑');
  await phone.press('导出');
  const { buffer } = await phone.until(() => phone.shared.files[1]);
  const rows = utils.sheet_to_json(read(buffer).Sheets['客户列表']!);
  expect(rows).toHaveLength(2);
  expect(JSON.stringify(rows)).not.toContain('enc:');
  await phone.open('/customer-detail', { id: 'local_1' });
  await phone.sees('天山酒店');
  seesNothingSealed(phone);

  // Enters a new phone number for this customer. It is newer than the backup, so the import must keep it.
  await phone.press('编辑');
  await phone.type('手机号码', '13700137000');
  seesNothingSealed(phone);
  await phone.press('保存');
  await phone.wait(2_000);

  await phone.start();
  await phone.press('去恢复');
  phone.pickers.willPick(backup);
  await phone.press('导入数据');
  await phone.press('智能模式（推荐）');
  await phone.confirms('更新：2 条');
  await phone.start();
  await phone.sees('13900139000');
  await phone.sees('13700137000');
  expect(phone.texts()).not.toContain('部分客户资料无法读取');
});
