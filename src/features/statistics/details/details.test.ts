import { groups, people } from '~server/company/seed/people';
import { afterEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { handOverFilter } from '@/features/customers';
import { CustomerList } from '@/features/customers/list/CustomerList';
import type { Fields } from '@/records/base/fields';
import type { Visit } from '@/records/base/types';
import { getLocalCustomers, saveLocalCustomers, saveLocalVisits } from '@/records/customers';

import { filterByRange } from './detailRanges';
import { DetailStats } from './DetailStats';
import { handoverOf, statCards } from './statCards';
import { filterByScope, resolveScopeInfo } from './statsScope';

const company = await companyForTests();
afterEach(() => vi.useRealTimers());

const each = (field: string, ...values: unknown[]): Fields[] => values.map((value) => ({ [field]: value }));
const stamp = (day: number, ...time: [number, number, number?, number?]) =>
  new Date(2024, 11, day, ...time).toISOString();
const onASunday = () => vi.useFakeTimers({ now: new Date(2024, 11, 15, 12), toFake: ['Date'] });

it.each<[string, Fields[], string]>([
  ['客户状态', each('status', '', '已拒绝', '暂存', ' 有意向'), '待跟进1 有意向1 暂存1'],
  ['客户类型', each('businessType', '矿山', '', '酒店'), '酒店1 矿山1 未分类1'],
  [
    '更新时间',
    each('updatedAt', stamp(15, 0, 30), stamp(14, 23, 0), stamp(9, 0, 0), stamp(8, 9, 0), '昨天'),
    '今天1 昨天1 本周3 本月4',
  ],
  ['续约状态', each('renewal_status', 'X', 'Y', 'Y', '', '过期未续签'), '过期未续签1 Y2 X1'],
  ['进度状态', each('contract_process', '全部流程办结（正常交易）', '全部流程办结'), '全部流程办结1'],
  [
    '合同到期',
    each('contract_expiry_date', '2024-12-14', '2024-12-15', '2024-12-22', '2024-12-23', '2025-01-15', ''),
    '已过期1 7天内到期2 30天内到期1',
  ],
  [
    '续约日期',
    each('renewal_date', '2025-01-03', '2024-12-02', '2024-10-20', '2025-02-01', '无'),
    '本月续约1 下月续约1 已续约1',
  ],
  [
    '地区分布',
    each('route', '焉耆回族自治县', '塔什库尔干县', ''),
    '喀什地区1 巴音郭楞蒙古自治州1 其他地区1',
  ],
])('counts the records on the card %s', (title, records, counted) => {
  onASunday();
  const { items } = statCards('formal', records, [], []).find((card) => card.title === title)!;
  expect(items.flatMap(({ label, count }) => (count ? [label + count] : [])).join(' ')).toBe(counted);
});

it('tapping a figure opens exactly the customers it has counted', async () => {
  await setAppMode('offline');
  const visits = {
    called: ['电话回访', '状态'],
    seen: ['首次拜访', '实地拜访', '实地拜访'],
    both: ['实地拜访', 'phone'],
    edited: ['状态', '状态'],
  };
  await saveLocalCustomers([
    ...Object.keys(visits).map((id) => ({ id, visit_type: '实地拜访' })),
    { id: 'imported', visit_type: '电话拜访' },
    { id: 'signed', status: '我方已签约', contract_date: '2024-01-05', updated_at: new Date().toISOString() },
  ]);
  await saveLocalVisits(
    Object.entries(visits).flatMap(([customer_id, types]) =>
      types.map((visit_type, index) => ({ id: customer_id + index, customer_id, visit_type })),
    ),
  );
  const stats = new DetailStats();
  await stats.load('formal', 'all');
  const list = new CustomerList(true);
  const opened = async (title: string) => {
    const { filterKey, items } = stats.current().counted!.cards.find((card) => card.title === title)!;
    const counts: [string, number, number][] = [];
    for (const { label, count } of items) {
      await handOverFilter(handoverOf(filterKey!, label));
      await list.handleFocus();
      counts.push([label, count, list.current().total]);
    }
    return counts;
  };
  expect(await opened('拜访类型')).toEqual([
    ['实地拜访', 3, 3],
    ['电话拜访', 3, 3],
  ]);
  expect((await opened('拜访次数'))[0]).toEqual(['0次', 3, 3]);
  expect((await opened('更新时间'))[0]).toEqual(['今天', 1, 1]);
});

it('shows four cards for leads, none of which opens a list', () => {
  const visits = each('content', '领导不在', '今天已签约了', '别的', '') as Visit[];
  const lead = { region: '疏勒县', status: '未联系', customer_status: '有意向' };
  const cards = statCards('outcall', [lead], visits, ['已签约', '领导不在，改天再过来', '法务']);
  expect(cards.map(({ title }) => title)).toEqual(['客户状态', '更新时间', '拜访备注 (共3条)', '地区分布']);
  expect(cards[0]!.items.filter(({ count }) => count > 0)).toEqual([{ label: '有意向', count: 1 }]);
  expect(cards[2]!.items.map(({ label }) => label)).toEqual(['已签约', '领导不在，改天再过来', '其他']);
  expect(cards[3]!.items[0]).toEqual({ label: '喀什地区', count: 1 });
  expect(cards.some(({ filterKey }) => filterKey)).toBe(false);
});

it('filters records by date range and by scope', () => {
  onASunday();
  const times = [stamp(14, 23, 59, 59), stamp(14, 0, 0), stamp(15, 0, 0), stamp(15, 13, 0), null];
  const timed = each('createdAt', ...times);
  expect(filterByRange(timed, 'yesterday')).toEqual(timed.slice(0, 2));
  expect(filterByRange(timed, 'today')).toEqual([timed[2]]);
  const owned = [
    { group_id: 12 },
    { ownerUserId: 34 },
    { id: 'pending_1' },
    { groupId: 13, ownerUserId: 34 },
    {},
  ];
  expect(filterByScope(owned, { scope: 'own_group', groupId: '12', userId: '34', degraded: false })).toEqual(
    owned.slice(0, 3),
  );
});

it("counts all listed customers, and falls back to the stored user's scope without an answer", async () => {
  await signInOnPhone(company, people.wangLei);
  const stats = new DetailStats();
  await Promise.all([stats.load('outcall', 'today'), stats.load('formal', 'all')]);
  expect(stats.current()).toMatchObject({
    counted: { total: (await getLocalCustomers()).length },
    isDegraded: false,
  });

  await signInOnPhone(company, people.liNa);
  company.faults.refuse('GET /api/v1/settings/customer-stats-scope');
  expect(await resolveScopeInfo()).toEqual({
    scope: 'own_group',
    groupId: groups.city,
    userId: people.liNa,
    degraded: true,
  });
  company.faults.clear();
  await stats.load('formal', 'all');
  expect(stats.current().isDegraded).toBe(true);
  await stats.renew('formal', 'all');
  expect(stats.current().isDegraded).toBe(false);
});

it("in the offline edition, a network user's scope doesn't filter the customers", async () => {
  await signInOnPhone(company, people.wangLei);
  await setAppMode('offline');
  await saveLocalCustomers([{ id: 'restored' }, { id: 'restored' }]);
  const stats = new DetailStats();
  await stats.load('formal', 'all');
  expect(stats.current()).toMatchObject({ counted: { total: 1 }, isDegraded: true });
});
