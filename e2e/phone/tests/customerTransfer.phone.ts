import { read, utils, write } from '@e965/xlsx';

import { expect, test } from '../fixtures';
import { CACHE, DOCUMENTS } from '../native/Disk';

const TITLES = ['门头名称', '用电户号', '备注', '合同到期日期', '预约时间'];
const REMARK = '两行𠮷\n备注';

function workbook(kind: 'xlsx' | 'xls') {
  const day = { t: 'n', v: 43921, z: 'yyyy"年"m"月"d"日"' };
  const row = [`酒店${kind}`, 6501234567890, REMARK, day, { t: 'n', v: 9.5 / 24, z: 'h:mm' }];
  const book = utils.book_new(utils.aoa_to_sheet([TITLES, row]), '客户');
  return write(book, { type: 'buffer', bookType: kind, bookSST: true, compression: true }) as Buffer;
}

const files = {
  'a.xlsx': workbook('xlsx'),
  'a.xls': workbook('xls'),
  'a.csv': Buffer.from(`\uFEFF${TITLES.join()}\r\n酒店csv,6501234567890,"${REMARK}",2020/3/31,9:30\r\n`),
};
const GBK = Buffer.from([0xc3, 0xc5, 0xcd, 0xb7, 0x0a, 0x61]);

test('imports customers from XLSX, XLS and CSV, and exports the same values', async ({ phone, openApp }) => {
  const customers = [{ id: 'local_1', shop_sign_name: '天山酒店', createdAt: '2026-01-01' }];
  await openApp({ edition: 'offline', signedInAs: '13800138000', customers });
  await phone.pressLong('天山酒店');
  await phone.press('多选编辑');
  async function imports(name: string, buffer: Buffer, message: string) {
    phone.pickers.willPick({ name, mimeType: 'application/octet-stream', buffer });
    await phone.press('导入');
    await phone.confirms(message);
  }
  for (const [name, buffer] of Object.entries(files)) await imports(name, buffer, '成功导入 1 条客户数据');
  phone.allowInLog(/Import error/);
  await imports('a.csv', GBK, '导入失败，请检查文件格式（CSV 请用 UTF-8 编码另存）');

  await phone.press('导出');
  const { name, buffer } = await phone.until(() => phone.shared.files[0]);
  expect(name).toMatch(/^客户列表_[\d-]+\.xlsx$/);
  const same = { 用电户号: '6501234567890', 备注: REMARK, 合同到期日期: '2020-03-31', 预约时间: '09:30' };
  expect(utils.sheet_to_json(read(buffer).Sheets['客户列表']!).slice(1)).toMatchObject(
    ['xlsx', 'xls', 'csv'].map((kind) => ({ 门头名称: `酒店${kind}`, ...same })),
  );

  // Dates that don't exist are imported as entered, and cause no warnings.
  const noDays = ['2026/13/5', '2026-02-30'].map((day) => `酒店${day},,,${day},\r\n`).join('');
  phone.pickers.willPick({
    name: 'b.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from(`\uFEFF${TITLES.join()}\r\n${noDays}`),
  });
  await phone.press('导入');
  await phone.confirms('成功导入 2 条客户数据');
  expect(phone.entries.get('local_customers')).toMatch(/2026\/13\/5.*2026-02-30/);
  await phone.open('/expiring-customers');
  await phone.sees('合同：2020/3/31');
  expect(phone.texts().join()).not.toContain('酒店2026');
});

test('finds and merges a duplicate created from a pasted chat', async ({ phone, openApp }) => {
  const customers = [
    { id: 'local_1', shop_sign_name: '天山酒店', phone: '13800138001', createdAt: '2026-01-01' },
  ];
  await openApp({ edition: 'offline', signedInAs: '13800138000', customers, at: '/customer-create' });
  await phone.type('粘贴客户信息', '天山宾馆 13800138001 下周三下午3点再联系');
  await phone.press('智能识别');
  await phone.confirms('识别完成');
  await phone.press('暂存');
  await phone.wait(1_000);
  await phone.start();

  await phone.open('/customer-duplicate');
  await phone.type('输入客户简称或公司全名', '天山', { submit: true });
  await phone.sees('共 2 条（名称包含匹配）');

  await phone.open('/customer-merge');
  await phone.press('合并这组客户');
  await phone.back();
  await phone.press('确认合并');
  await phone.confirms('已将客户合并到「天山酒店」');
  await phone.sees('没有发现重复客户');

  await phone.open('/customer-timeline', { customerId: 'local_1' });
  await phone.sees('2026-01-01 00:00');
});

test('on a nearly full phone, export and backup fail with the reason and leave no partial files', async ({
  phone,
  openApp,
}) => {
  const customers = [{ id: 'local_1', shop_sign_name: '天山酒店', createdAt: '2026-01-01' }];
  await openApp({ edition: 'offline', signedInAs: '13800138000', customers });
  const files = () => [CACHE, DOCUMENTS, `${DOCUMENTS}backups/`].flatMap((folder) => phone.disk.list(folder));
  phone.disk.makeFolder(`${DOCUMENTS}backups`);
  const before = files();
  phone.allowInLog(/./);
  phone.disk.room = 100;

  await phone.pressLong('天山酒店');
  await phone.press('多选编辑');
  await phone.press('导出');
  await phone.confirms('手机存储空间不足，请清理后重试');
  await phone.open('/wifi-sync');
  for (const button of ['导出数据', '导出ZIP（含照片）']) {
    await phone.press(button);
    await phone.confirms('手机存储空间不足，请清理后重试');
  }
  expect([files(), phone.shared.files]).toEqual([before, []]);
});
