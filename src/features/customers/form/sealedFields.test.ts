import { beforeEach, expect, it, vi } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureFaults } from '@/platform/secureStore/index.node';
import { readLocalCustomersRaw } from '@/records/customers';

import { mergePair } from '../duplicates/mergeView';
import { NO_FILTER } from '../list/filters/filter';
import { exportAll, exportShortSheet } from '../transfer/exporting';
import { COMPLETE, openFormForTests, quiet } from './testing';

/** In these tests, the phone's encryption key can't be read. */

const REFUSAL = '加密数据暂时无法读取，请重启应用后再试';
const sealed = (mark: string) => `enc:v1:${mark.repeat(24)}:${mark.repeat(40)}`;
const customers = [
  { id: 'local_1', shop_sign_name: '天山酒店', status: '待跟进', phone: sealed('a'), remark: sealed('b') },
  { id: 'local_2', shop_sign_name: '天山酒店', remark: sealed('c') },
];

beforeEach(() => {
  resetMemoryCaches();
  secureFaults.fail = (_, key) => key === 'pii_key_v1';
  storedEntries.set('app_mode', 'offline');
  storedEntries.set('local_customers', JSON.stringify(customers));
  quiet();
});

async function save(changes: object) {
  const { session, fields, told } = openFormForTests({ editId: 'local_1' });
  await session.load();
  fields.change({ ...COMPLETE, content: sealed('b'), ...changes });
  await session.save();
  return told;
}

it.each([{ content: `${sealed('b')}\n又谈了一次` }, { content: '另写的' }, { phone: '13800138000' }])(
  "refuses to change a field that can't be decrypted: %o",
  async (changes) => {
    expect(await save(changes)).toEqual([`错误：${REFUSAL}`]);
    expect(await readLocalCustomersRaw()).toEqual(customers);
  },
);

it("saves other changes and keeps the fields that can't be decrypted", async () => {
  await save({ shopSignName: '改名' });
  expect((await readLocalCustomersRaw())[0]).toMatchObject({ ...customers[0], shop_sign_name: '改名' });
});

it("refuses to merge customers whose notes can't be decrypted", async () => {
  expect(await mergePair({ primary: customers[0]!, secondary: customers[1]! })).toBe(REFUSAL);
  expect(await readLocalCustomersRaw()).toEqual(customers);
});

it("refuses to export while phone numbers and notes can't be decrypted", async () => {
  const alert = { showError: vi.fn(), showSuccess: vi.fn(), showWarning: vi.fn() };
  await exportAll(alert, new Set(), NO_FILTER);
  await exportShortSheet(alert, new Set());
  expect(alert.showError.mock.calls).toEqual([
    ['导出失败', REFUSAL],
    ['简约导出失败', REFUSAL],
  ]);
});
