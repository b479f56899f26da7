import { afterEach, expect, it, vi } from 'vitest';

import type { Lead, LeadFollowup, LeadFollowupRow } from '@/records/base/leadTypes';
import { NOBODY } from '@/records/people/viewer';

import { priceBucket, STATS_COLORS, type StatsDim } from './dimensions';
import { computeOutcallStats } from './outcallStats';
import { type RangeKey, resolveStatsRange } from './ranges';

afterEach(() => void vi.useRealTimers());

function stats(leads: object[], { rows = [] as object[], cached = [] as object[], day = '' } = {}) {
  return computeOutcallStats(
    leads.map((lead, at) => ({ id: `l${at}`, ...lead }) as Lead),
    { rows: rows as LeadFollowupRow[], cached: cached as LeadFollowup[] },
    { start: day, end: day },
  );
}
const shown = (rows: StatsDim[]) => rows.map(({ label, count, pct }) => `${label} ${count} ${pct}%`);

it.each<[RangeKey, string, string]>([
  ['yesterday', '2026-02-28', '2026-02-28'],
  ['week', '2026-02-23', '2026-03-01'],
  ['last_month', '2026-02-01', '2026-02-28'],
  ['all', '', ''],
])('on Sunday the first of March, %s runs from %s to %s', (key, start, end) => {
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 7) });
  expect(resolveStatsRange(key, '2020-01-01', '2020-01-02')).toEqual({ start, end });
});

it('groups leads by category, largest first, including empty default categories', () => {
  const figures = stats([
    {
      entry_status: '已入市',
      follow_up_tag: '["已报价","重点跟进"]',
      electricity_usage: '25000',
      usage_monthly_kwh: 9,
    },
    { market_status: '已入市 ', follow_up_tag: 'constructor', status: '未联系', usage_monthly_kwh: 15_000 },
    { customer_status: '有意向', power_station: ' 城东所 ' },
  ]);
  expect(shown(figures.entry)).toEqual(['已入市 2 67%', '未填写 1 33%', '未入市 0 0%', '未续约合同 0 0%']);
  expect(shown(figures.status)).toEqual(['待跟进 1 33%', '有意向 1 33%', '未联系 1 33%', '无意向 0 0%']);
  expect(shown(figures.tags)).toEqual(['重点跟进 1 33%', '已报价 1 33%', 'constructor 1 33%']);
  expect(figures.tags[2]!.color).toBe(STATS_COLORS.teal);
  expect(shown(figures.usage)).toEqual(['1-2万度电 2 67%', '未填写 1 33%']);
  expect(shown(figures.stations)).toEqual(['城东所 1 100%']);
});

it('shows the eight largest regions and sums up the rest', () => {
  const { regions } = stats([...'甲987654321', '1'].map((region) => ({ region })));
  expect(regions.map(({ label }) => label).join(' ')).toBe('1 甲 9 8 7 6 5 4 其它');
  expect(regions[0]!.color).toBe(STATS_COLORS.teal);
  expect(regions[8]).toEqual({ label: '其它', count: 2, pct: 18, color: STATS_COLORS.gray });
});

it.each([
  ['0', '未报价'],
  ['0.19', '0.20 以下'],
  ['0.30', '0.30-0.40'],
  ['0.5', '0.50 及以上'],
])('a quote of %s belongs to the price range "%s"', (fixed_price, bucket) => {
  expect(priceBucket({ fixed_price } as Lead)).toBe(bucket);
});

it('counts each follow-up once, by local day, including those of older leads', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 5, 9) });
  const early = '2026-03-04T23:00:00Z';
  const ofOld = { customer_id: 'l1', created_at: early };
  const figures = stats(
    [
      { created_at: early, next_contact_time: early },
      { created_at: '2025-01-01', next_contact_time: '2026-03-04 23:00' },
      { next_contact_time: '下周' },
    ],
    {
      day: '2026-03-05',
      rows: [
        { ...ofOld, id: 'a', contact_type: 'phone', contact_status: 'no_answer' },
        { ...ofOld, id: 'b', contact_time: '2026-03-04 10:00' },
      ],
      cached: [
        { ...ofOld, id: 'a', type: '微信' },
        { ...ofOld, id: 'b' },
        { ...ofOld, visit_type: '微信', type: '电话', call_status: '无法接通' },
        { ...ofOld, type: '实地拜访' },
        { ...ofOld, customer_id: 'gone' },
      ],
    },
  );
  expect(figures.total).toBe(1);
  expect(figures.followups).toEqual({
    total: 3,
    phone: 1,
    wechat: 1,
    onsite: 1,
    failed: 2,
    dueToday: 1,
    overdue: 1,
  });
});

it("credits a follow-up to its author, or else to the lead's salesperson", () => {
  const wang = { owner_user_id: 5, owner_name: '王磊' };
  const { users } = stats(
    [{ created_by: '李娜' }, { ...wang, entry_status: '已入市' }, { ...wang, status: '有意向' }, wang, {}],
    {
      cached: [
        { customer_id: 'l0', type: '电话' },
        { customer_id: 'l0', type: '电话', created_by: '王磊' },
        { customer_id: 'l1', type: '电话' },
        { customer_id: 'l1', type: '实地拜访', created_by: '李娜' },
      ],
    },
  );
  expect(users).toMatchObject([
    { name: '王磊', total: 3, marketed: 1, interested: 1, rate: 33, phone: 2, onsite: 0, followups: 2 },
    { name: '李娜', total: 1, phone: 1, onsite: 1, followups: 2 },
    { name: '未分配', followups: 0 },
  ]);
});

it('in the network edition counts follow-ups only for the user, and new leads as theirs', () => {
  const me = { ...NOBODY, isNetwork: true, id: '139', name: '王磊' };
  const leads = [
    { id: 'new', created_by: '王磊' },
    { id: 'a', owner_user_id: '139' },
    { id: 'b', owner_name: '李娜' },
  ];
  const cached = [
    { id: 'f', customer_id: 'a', type: '电话', created_by: '王磊' },
    { id: 'g', customer_id: 'b', type: '微信', created_by: '以前的名字', created_by_id: '139' },
  ];
  const followups = { rows: [], cached: cached as LeadFollowup[] };
  const { users } = computeOutcallStats(leads as Lead[], followups, { start: '', end: '' }, me);
  expect(users).toMatchObject([
    { name: '王磊', total: 2, phone: 1, onsite: 0, followups: 2 },
    { name: '李娜', total: 1, phone: null, onsite: null, followups: null },
  ]);
});
