import { expect, it } from 'vitest';

import { outsideForTests } from '@/core/testing';
import { keyValue } from '@/platform/keyValue';

import { EVERYTHING } from '../../scope/selection';
import { NO_VIEWER } from '../../scope/viewer';
import { createDedupRegistry, dedupeKeepLatest } from './duplicates';
import { gatherRows } from './gathering';
import { capTest, listFilterTest, scopeTest } from './narrowing';
import { formatAddressForDisplay } from './pickers';
import { Placing } from './Placing';

const outside = await outsideForTests();

it.each([
  [{ address: '路', shop_address: 'enc:v1:00', addressText: ' 人民  路 ' }, '人民 路'],
  [{ region: '疏勒县' }, '疏勒县（未填详细地址）'],
  [{ region: '', route: '疏勒县' }, '暂无地址'],
])('%o is at %s', (row, address) => expect(formatAddressForDisplay(row)).toBe(address));

it.each([
  ['1', '2', false],
  ['1', '1', true],
  ['1', '', true],
  ['', '2', true],
])('a namesake with the phone "%s" and then "%s" is a duplicate: %s', (first, second, isDuplicate) => {
  const registry = createDedupRegistry();
  registry.add({ name: '甲 厂', phone: first });
  expect(registry.isDuplicate({ name: '甲厂', phone: second })).toBe(isDuplicate);
});

it('makes one row of records that share a name, the latest, where the first stood', () => {
  const rows = dedupeKeepLatest([
    { id: 'a', shop_sign_name: '甲（厂）', phone: '1', updatedAt: '2026-01-01' },
    { id: 'b', name: '乙' },
    { id: 'c', company_name: '甲厂', phone: ' ', updatedAt: '2026-02-01' },
    { id: 'd', name: '甲·厂', phone: '9', updatedAt: '2026-01-15' },
  ]);
  expect(rows).toMatchObject([{ id: 'c', shop_sign_name: '甲（厂）', phone: '1' }, { id: 'b' }]);
});

const viewer = { ...NO_VIEWER, id: 'me', groupId: 'g1', teamId: 't1' };
const members = { mate: 'g1', other: 'g2' };
const owned = [
  { id: 'mine', ownerUserId: 'me' },
  { id: 'mates', owner_user_id: 'mate', teamId: 't1' },
  { id: 'others', ownerUserId: 'other', team_id: 't1' },
  { id: 'far', groupId: 'g3', teamId: 't2', route: '阿图什', name: 'KFC' },
];

it.each([
  [scopeTest({ ...EVERYTHING, scope: 'mygroup' }, viewer, members), 'mine mates'],
  [scopeTest({ ...EVERYTHING, scope: 'group' }, viewer, members), 'mine mates others far'],
  [scopeTest({ ...EVERYTHING, scope: 'group', groupIds: ['g2', 'g3'] }, viewer, members), 'others far'],
  [scopeTest({ ...EVERYTHING, scope: 'team', teamIds: ['t2'] }, viewer, members), 'far'],
  [capTest('own_group', viewer, members), 'mine mates'],
  [capTest('team', viewer, members), 'mine mates others'],
  [capTest('team', { ...viewer, teamId: '' }, members), 'mine mates others far'],
  [listFilterTest({ status: '全部状态', route: '克州', keyword: 'Kf' }), 'far'],
])('narrowing %# keeps what it should', (test, ids) =>
  expect(
    owned
      .filter(test)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(ids),
);

it('leaves ghosts out, and counts as unplaced only what has an address', async () => {
  const place = { address: '人民路', latitude: '39.4', longitude: 75.9 };
  const listed = [
    { id: 'pending_1', ...place },
    { id: 'draft_1', ...place },
    { id: 'stripped', region: '喀什市', latitude: 39.4, longitude: 75.9, restricted: true },
    { id: 'unplaced', address: '解放路' },
    { id: 'bare' },
  ];
  const mirror = [
    { id: '12345678-1234-1234-1234-123456789012', ...place },
    { id: 'imported', ...place },
  ];
  const { rows, unplacedCount, withoutAddress } = await gatherRows(
    { listed, mirror, isWhole: true },
    false,
    viewer,
  );
  expect(rows).toMatchObject([
    { id: 'pending_1', groupId: 'g1', latitude: 39.4 },
    { id: 'stripped' },
    { id: 'imported' },
  ]);
  expect(unplacedCount).toBe(1);
  expect(withoutAddress).toMatchObject([{ id: 'bare', name: '（未命名）', source: '服务端' }]);
  expect(outside.requests).toEqual([]);
});

async function place(addresses: string[]) {
  outside.requests.length = 0;
  const placing = await Placing.begin(true);
  const placed = await placing.runBatch(addresses.map((address) => ({ address })));
  await placing.saveCache();
  const kept = Object.keys(JSON.parse((await keyValue.get('geocode_cache_v2')) ?? '{}') as object);
  return { placed: placed.length, asked: outside.requests.length, kept: kept.sort() };
}

it('loses no address to an opening without network, and asks for none twice', async () => {
  const addresses = ['喀什市甲路', '喀什市乙路', '疏勒县丙路', '月球背面', '疏附县丁路', '喀什市甲路'];
  outside.faults.refuse('GET /v3');
  expect(await place(addresses)).toEqual({ placed: 0, asked: 4, kept: [] });
  outside.faults.clear();
  expect(await place(addresses)).toEqual({ placed: 5, asked: 5, kept: [...new Set(addresses)].sort() });
  expect(await place(addresses)).toMatchObject({ placed: 5, asked: 0 });
});

it('does not keep the place of a wider form when the exact one was refused', async () => {
  outside.faults.answer('GET /v3', 200, { status: '0' }, 1);
  expect(await place(['喀什市甲路12号'])).toEqual({ placed: 1, asked: 2, kept: [] });
});
