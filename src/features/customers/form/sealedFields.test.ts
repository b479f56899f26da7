import { beforeEach, expect, it } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureFaults } from '@/platform/secureStore/index.node';
import { readLocalCustomersRaw } from '@/records/customers';
import { mergeCustomers } from '@/records/duplicates/merge';

import { COMPLETE, openFormForTests, quiet } from './testing';

/** A run in which the key could not be read. */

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
  'saves no change of a sealed field: %o',
  async (changes) => {
    expect(await save(changes)).toEqual([`错误：${REFUSAL}`]);
    expect(await readLocalCustomersRaw()).toEqual(customers);
  },
);

it('saves other changes and keeps the sealed fields', async () => {
  await save({ shopSignName: '改名' });
  expect((await readLocalCustomersRaw())[0]).toMatchObject({ ...customers[0], shop_sign_name: '改名' });
});

it('joins no sealed notes in a merge', async () => {
  const reasons: string[] = [];
  expect(await mergeCustomers('local_1', 'local_2', {}, (reason) => reasons.push(reason))).toBe(false);
  expect(reasons).toEqual([REFUSAL]);
  expect(await readLocalCustomersRaw()).toEqual(customers);
});
