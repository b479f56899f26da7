import { expect, it } from 'vitest';

import { delay } from '@/core/lib/async';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import { companyFrom } from '../companyInfo';
import { deleteSearchRecord, getSearchRecords, saveSearchRecord } from './searchRecords';

const KEY = 'company_search_records';
const save = (name: string, contactPhone = '') => saveSearchRecord(name, companyFrom({ contactPhone }));
const names = async () => (await getSearchRecords()).map(({ companyName }) => companyName);

it('keeps the newest fifty searches when many are saved at once, each with its own id', async () => {
  await Promise.all(Array.from({ length: 51 }, (_, index) => save(`公司${index}`)));
  const records = await getSearchRecords();
  expect(new Set(records.map(({ id }) => id)).size).toBe(50);
  await deleteSearchRecord(records[0]!.id);
  expect(await names()).toEqual(Array.from({ length: 49 }, (_, index) => `公司${49 - index}`));
});

it('updates the record of a known company under the same id', async () => {
  await save('甲');
  const [first] = await getSearchRecords();
  await save('甲 ');
  await delay(3);
  await save('甲', '110');
  expect(await getSearchRecords()).toMatchObject([
    { id: first!.id, result: { contactPhone: '110' } },
    { companyName: '甲 ' },
  ]);
});

it("changes nothing when the history can't be read", async () => {
  await save('甲');
  keyValueFaults.fail = (operation) => operation === 'get';
  await expect(save('乙')).rejects.toThrow();
  await expect(deleteSearchRecord('1')).rejects.toThrow();
  keyValueFaults.fail = null;
  expect(await names()).toEqual(['甲']);
});

it('replaces an invalid history, and reads damaged records', async () => {
  storedEntries.set(KEY, '{"cut');
  await save('甲');
  expect(await names()).toEqual(['甲']);
  storedEntries.set(KEY, '[null, {"id":"1","companyName":"乙"}]');
  expect(await getSearchRecords()).toMatchObject([{ companyName: '乙', result: { contactPhone: '' } }]);
});
