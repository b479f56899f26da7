import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';

import {
  addDrivingRecord,
  deleteDrivingRecord,
  exportDrivingRecords,
  getDrivingRecords,
  importDrivingRecords,
  saveDrivingRecords,
  updateDrivingRecord,
} from './drivingRecords';
import {
  addLocalBill,
  deleteCustomerLocalBills,
  getCustomerLocalBills,
  getLocalBills,
  importLocalBills,
  updateLocalBill,
} from './localBills';
import { wipeLocalData } from './localWipe';

const trip = (id: string) => ({ id, start_time: `2026-03-0${id}T08:00:00Z` });

it('keeps the history of a trip through edits, imports and its deletion', async () => {
  await addDrivingRecord({ ...trip('1'), created_by: '王磊' });
  await updateDrivingRecord('1', { distance: 12, purpose: '拜访', photo_uri: 'a.jpg', status: 'ongoing' });
  expect(await importDrivingRecords({ records: [trip('1'), trip('2')] })).toEqual({ added: 1, updated: 1 });
  expect(await updateDrivingRecord('9', {})).toBeNull();

  await deleteDrivingRecord('1', ' 李娜 ');
  const { records, deletedRecords } = await exportDrivingRecords();
  expect(records.map(({ id }) => id)).toEqual(['2']);
  expect(deletedRecords).toMatchObject([
    { deleted_by: '李娜', record: { created_by: '王磊', updated_by: '导入' } },
  ]);
  expect(deletedRecords[0]?.record.change_history?.map(({ user, changes }) => `${user} ${changes}`)).toEqual([
    '王磊 创建记录',
    '管理员 里程: 0 → 12, 用途: 无 → 拜访, 照片: 无 → 有',
    '导入 修改记录',
  ]);

  await expect(saveDrivingRecords([trip('3'), trip('3')])).rejects.toThrow();
  expect(await getDrivingRecords()).toEqual(records);
  await wipeLocalData('drivingRecords', 'deletedDrivingRecords');
  expect(await exportDrivingRecords()).toMatchObject({ records: [], deletedRecords: [] });
});

it('updates bills by id and imports nothing into an unreadable list', async () => {
  const { id } = await addLocalBill({ customerId: 'a', type: '电费' });
  expect(await importLocalBills([{ id }, { id: 'old', customerId: 'a', createdAt: '2020-01-01' }])).toBe(1);
  expect(await updateLocalBill(id, { amount: 5 })).toMatchObject({ id, amount: 5, type: '电费' });
  expect(await updateLocalBill('none', {})).toBeNull();
  expect(await getCustomerLocalBills('a')).toMatchObject([{ id }, { id: 'old' }]);
  await deleteCustomerLocalBills('a');
  expect(await getLocalBills()).toEqual([]);

  storedEntries.set('local_bills', '[{');
  expect(await importLocalBills([{ id }])).toBe(0);
  expect(storedEntries.get('local_bills')).toBe('[{');
});
