import { afterEach, expect, it, vi } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { addLocalCustomer, addLocalVisit, visitView } from '@/records/customers';
import { PagePeople } from '@/records/people/PagePeople';

import { at, onThursday, visit } from '../tab/testing';
import { loadSpanStats, loadStatusStats } from './loads';
import { describeVisitPeriod, statusDays, type VisitPeriod } from './periods';
import { countRegions, leadingRegions } from './regions';
import { RecordCache, Sources } from './sources';
import { countStatuses } from './statusStats';
import { visitList, visitRows } from './visitRows';

afterEach(() => vi.useRealTimers());

it.each<[string, VisitPeriod, string]>([
  ['2026-12-17', 'yesterday', '12/16 ~ 12/16'],
  ['2026-12-20', 'week', '12/14 ~ 12/20'],
  ['2026-12-21', 'week', '12/21 ~ 12/21'],
  ['2027-01-05', 'last_month', '12/1 ~ 12/31'],
  ['2028-03-31', 'last_month', '2/1 ~ 2/29'],
])('on %s the period %s is %s', (today, period, text) => {
  vi.useFakeTimers({ now: new Date(`${today}T12:00:00`) });
  expect(describeVisitPeriod({ period, customStart: '', customEnd: '' })).toBe(text);
});

it('counts a status by visits in the period, and a contract by its own date', () => {
  onThursday();
  const records = [
    { id: 'twice' },
    { id: 'never', status: '有意向' },
    { id: 'ahead', status: '有意向' },
    { id: 'edited', status: 'competitor' },
    { id: 'older word', status: '已签约', contract_date: '2026-12-17' },
    { id: 'unreadable', status: '我方已签约', contract_date: '年底' },
  ];
  const visits = [
    visit('twice', '2026-11-30'),
    visit('twice', at(1)),
    visit('ahead', '2026-12-18'),
    visit('edited', at(17), { visit_type: '状态' }),
  ].map(visitView);
  expect(countStatuses(records, visits, statusDays('month'))).toMatchObject({
    statusStats: { pending: 1, interested: 0, competitor: 1, signed: 0 },
    signedThisPeriod: 1,
  });
  expect(countStatuses(records, visits, statusDays('last_month')).statusStats.pending).toBe(1);
  expect(countStatuses(records, visits, statusDays('all'))).toMatchObject({
    statusStats: { pending: 1, interested: 2, signed: 1 },
    signedThisPeriod: 2,
  });
});

it('shared figures count contracts signed in the period, not visits to signed customers', async () => {
  await setAppMode('offline');
  for (const contract_date of [todayKey(), '2020-01-01', '2020-01-01']) {
    const { id } = await addLocalCustomer({ status: '我方已签约', contract_date });
    await addLocalVisit(id, { visitType: '实地拜访', visitDate: todayKey() });
  }
  const sources = new Sources(new RecordCache(), await new PagePeople('stats').load());
  const { spanStats } = await loadSpanStats(sources, { period: 'today', customStart: '', customEnd: '' });
  expect(spanStats.signed).toBe(1);
});

it('the tab counts customers last visited in the period, shared figures all visited in it', async () => {
  onThursday();
  await setAppMode('offline');
  const { id } = await addLocalCustomer({ status: '有意向' });
  for (const visitDate of ['2026-12-16', '2026-12-17']) {
    await addLocalVisit(id, { visitType: '实地拜访', visitDate });
  }
  const sources = new Sources(new RecordCache(), await new PagePeople('stats').load());
  const { statusStats } = await loadStatusStats(sources, statusDays('yesterday'));
  const { spanStats } = await loadSpanStats(sources, { period: 'yesterday', customStart: '', customEnd: '' });
  expect([statusStats.interested, spanStats.interested]).toEqual([0, 1]);
});

it('groups visits by customer, numeric ids first, and counts only the filtered type', () => {
  const visits = [
    visit('12', at(17), { visit_type: '首次拜访' }),
    visit('abc', at(17), { visit_type: '电话回访', customer_name: '已删除的店' }),
    visit('3', at(17), { visit_type: '电话拜访' }),
    visit('', at(17), { visit_type: null }),
    visit('12', at(17)),
    visit('7', at(17), { visit_type: '状态' }),
    visit('7', ''),
    visit('7', at(16, 23)),
  ].map(visitView);
  const list = (filter: 'all' | 'phone' | 'onsite') =>
    visitList(visitRows(visits, [{ id: '3', name: '三号店' }], ['2026-12-17', '2026-12-17'], filter));
  expect(
    list('all').groups.map((group) => [group.customer_id, group.shop_sign_name, group.visit_count]),
  ).toEqual([
    ['3', '三号店', 1],
    ['12', '未知客户', 2],
    ['abc', '已删除的店', 1],
    ['unknown', '未知客户', 1],
  ]);
  expect(list('all').totals).toEqual({ onsiteTotal: 3, phoneTotal: 2, total: 5 });
  expect([list('phone').totals.total, list('onsite').totals.total]).toEqual([2, 3]);
});

it('shows at most five regions, the largest first and ties in a fixed order', () => {
  const routes = ['北京', '和田市', '和田县', '库尔勒', '温宿县', '克州', '喀什市'];
  const regions = countRegions([...routes.map((route) => ({ route })), {}]);
  expect(leadingRegions(regions)).toEqual([
    '和田地区',
    '喀什地区',
    '克州',
    '阿克苏地区',
    '巴音郭楞蒙古自治州',
  ]);
  expect([...regions.和田地区.children.keys()]).toEqual(['和田市', '和田县']);
});
