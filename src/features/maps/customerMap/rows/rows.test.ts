import { expect, it } from 'vitest';

import { outsideForTests } from '@/core/testing';
import { keyValue } from '@/platform/keyValue';
import type { Fields } from '@/records/base/fields';

import { EVERYTHING } from '../../scope/selection';
import { NO_VIEWER } from '../../scope/viewer';
import { distinct, notAmong } from './duplicates';
import { capTest, listFilterTest, scopeTest } from './narrowing';
import { formatAddressForDisplay } from './pickers';
import { Placing } from './Placing';

const outside = await outsideForTests();

it.each([
  [{ address: '路', shop_address: 'enc:v1:00', addressText: ' 人民  路 ' }, '人民 路'],
  [{ region: '疏勒县' }, '疏勒县（未填详细地址）'],
  [{ region: '', route: '疏勒县' }, '暂无地址'],
])('customer %o is shown with the address %s', (row, address) =>
  expect(formatAddressForDisplay(row)).toBe(address),
);

it('merges customers only by id, and hides older records with a known name and phone number', () => {
  const shops = Array.from({ length: 10 }, (_, at) => ({
    id: `c${at}`,
    name: '沙县小吃',
    phone: `138${at}`,
  }));
  const customers = distinct<Fields>([...shops, shops[3]!]);
  expect(customers).toEqual(shops);
  const older = [
    { id: 'o1', shop_sign_name: '沙县 小吃', phone: '1385' },
    { id: 'o2', name: '沙县小吃', phone: '139' },
  ];
  expect(notAmong(customers, older)).toEqual([older[1]]);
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
])('filter %# keeps the right customers', (test, ids) =>
  expect(
    owned
      .filter(test)
      .map(({ id }) => id)
      .join(' '),
  ).toBe(ids),
);

async function place(rows: Fields[]) {
  outside.requests.length = 0;
  const placing = await Placing.begin(true);
  const counts: number[] = [];
  const isDone = await placing.lookUp(rows, () => counts.push(placing.placed(rows).length));
  return { isDone, counts, placed: placing.placed(rows), asked: outside.requests.length };
}
const at = (...addresses: string[]) => addresses.map((address) => ({ address }));
const storedPositions = async () => JSON.parse((await keyValue.get('geocode_cache_v2')) ?? '{}') as object;

it('retries addresses after a start without network, and looks up each only once', async () => {
  const rows = at('喀什市甲路', '喀什市乙路', '疏勒县丙路', '月球背面', '疏附县丁路', '喀什市甲路');
  outside.faults.refuse('GET /v3');
  expect(await place(rows)).toMatchObject({ placed: [], asked: 4 });
  expect(await storedPositions()).toEqual({});
  outside.faults.clear();
  expect(await place(rows)).toMatchObject({ placed: { length: 5 }, asked: 5, counts: [4, 5] });
  expect(await place(rows)).toMatchObject({ placed: { length: 5 }, asked: 0, counts: [] });
});

it('stops after four addresses when the API key is refused', async () => {
  outside.faults.answer('GET /v3', 200, { status: '0' });
  const rows = at(...Array.from({ length: 20 }, (_, index) => `喀什市第${index}街`));
  expect(await place(rows)).toMatchObject({ placed: [], asked: 4, isDone: false });
});

it("continues after addresses that the map platform can't resolve", async () => {
  const rows = at('不详', '暂无', '同上', '待补', '喀什市甲路');
  expect(await place(rows)).toMatchObject({ placed: { length: 1 } });
});

it('retries while the map platform is over its rate limit', async () => {
  outside.faults.answer('GET /v3', 200, { status: '0', infocode: '10021' }, 5);
  expect(await place(at('喀什市甲路'))).toMatchObject({ placed: { length: 1 }, asked: 6, isDone: true });
});

it("doesn't store an approximate position when the exact lookup was refused", async () => {
  outside.faults.answer('GET /v3', 200, { status: '0' }, 1);
  expect(await place(at('喀什市甲路12号'))).toMatchObject({ placed: { length: 1 }, asked: 2 });
  expect(await storedPositions()).toEqual({});
});

it('tells streets of the same name in two counties apart', async () => {
  const { placed } = await place([
    { address: '解放路12号', region: '疏勒县' },
    { address: '解放路12号', region: '喀什地区莎车县' },
  ]);
  expect(placed.map(({ longitude }) => Math.round(longitude))).toEqual([76, 77]);
});

it('stores the positions found before it was stopped, and continues from there', async () => {
  const rows = at(...Array.from({ length: 12 }, (_, index) => `喀什市第${index}街`));
  const placing = await Placing.begin(true);
  const release = outside.faults.hold('GET /v3');
  const looking = placing.lookUp(rows, () => expect.unreachable());
  placing.stop();
  release();
  await looking;
  expect(await place(rows)).toMatchObject({ placed: { length: 12 }, asked: 8 });
});
