import { expect, it } from 'vitest';

import { keyValue } from '@/platform/keyValue';
import { keyValueFaults } from '@/platform/keyValue/index.node';

import {
  buildUserIdNameMap,
  formatOperatorForDisplay,
  normalizeOperatorName,
  resolveOperatorName,
} from './operatorNames';

it('uses the given operator name, else the signed-in user, else the administrator', async () => {
  expect(await resolveOperatorName()).toBe('管理员');
  await keyValue.set('userInfo', JSON.stringify({ display_name: '', phone: '13800138000' }));
  expect(await resolveOperatorName('')).toBe('13800138000');
  await keyValue.set('userInfo', ' 王五 ');
  expect(await resolveOperatorName()).toBe('王五');
  await keyValue.set('offline_username', '张三');
  expect(await resolveOperatorName()).toBe('张三');
  expect(await resolveOperatorName(' 我 ')).toBe('我');
  keyValueFaults.fail = (_operation, key) => key === 'offline_username';
  expect(await resolveOperatorName()).toBe('王五');
});

const uuid = '0f8fad5b-d9cb-469f-a165-70867728950e';
const names = buildUserIdNameMap([null, { id: uuid, username: '', nickname: '小李' }, { id: 15, phone: '' }]);

it.each([
  ['张三', '张三'],
  ['13800138000', '13800138000'],
  ['Admin', 'Admin'],
  ['管理员', ''],
  [' 未知 ', ''],
  [uuid, '小李'],
  ['138001380001380', ''],
  ['abcdefghijklmnopqrstuvwx', ''],
])('shows the operator %j as %j', (stored, shown) => {
  expect(formatOperatorForDisplay(stored, names)).toBe(shown);
});

it('replaces missing operator names, but not account names such as admin', () => {
  expect([undefined, ' 无 ', 'admin'].map((name) => normalizeOperatorName(name))).toEqual([
    '管理员',
    '管理员',
    'admin',
  ]);
  expect(formatOperatorForDisplay(uuid, new Map([[uuid, uuid]]), '—')).toBe('—');
});
