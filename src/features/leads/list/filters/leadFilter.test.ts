import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import type { Lead, LeadFollowup } from '@/records/base/leadTypes';

import { NO_SUMMARY, summarise } from '../lastFollowups';
import { filterLeads, type LeadFilter, NO_FILTER } from './leadFilter';

// A Sunday in January.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2027, 0, 3, 12) }));
afterEach(() => void vi.useRealTimers());

const lead = (fields: Partial<Lead>): Lead => ({
  id: '1',
  name: '',
  customer_name: '',
  phone: '',
  ...fields,
});
const at = (day: number, hour: number) => new Date(2027, 0, day, hour).toISOString();

it.each<[Partial<LeadFilter>, Partial<Lead>, Partial<Lead>]>([
  [{ keyword: 'abc' }, { name: 'ABC 酒店' }, { address: 'abc' }],
  [{ keyword: '13800138000' }, { phone: '138 0013 8000' }, { phone: '13800138001' }],
  [{ keyword: '0.3' }, { flat_price: 0.31 }, { fixed_price: '0.4' }],
  [{ region: '喀什地区疏勒县' }, { region: '疏勒县' }, { region: '疏附县' }],
  [{ region: '喀什地区' }, { address: '莎车县解放路' }, { region: '和田市' }],
  [{ region: '喀什' }, { region: '喀什市疏附县' }, { region: '和田市' }],
  [{ region: '喀什市', isRegionOfBar: true }, { region: ' 喀什市' }, { region: '喀什地区喀什市' }],
  [{ industry: '化工' }, { industry_type: '化 工（危化品）' }, { industry_type: '化肥' }],
  [{ industry: '化' }, { industry_type: ' 化' }, { industry_type: '化工' }],
  [{ entry: '已入市' }, { market_status: '已入市' }, { entry_status: '未入市', market_status: '已入市' }],
  [{ tag: '已报价' }, { follow_up_tag: '["甲","已报价"]' }, { follow_up_tag: '甲,已报价' }],
  [{ usage: '3-5万度电' }, { usage_raw_kwh: 360_000, usage_period: '年' }, { usage_raw_kwh: 25_000 }],
  [{ lowestPrice: '0.2' }, { fixed_price: '0.2' }, {}],
  [{ lowestPrice: 'abc', highestPrice: '0.35' }, { fixed_price: '0.1' }, { fixed_price: '0.36' }],
  [{ overdue: true }, { next_contact_time: at(2, 23) }, { next_contact_time: at(3, 0) }],
  [{ followup: 'today' }, { last_contact_time: at(3, 0) }, { last_contact_time: at(2, 23) }],
  [{ followup: 'week' }, { last_contact_time: '2026-12-28' }, { last_contact_time: '2026-12-27' }],
  [{ followup: 'lastMonth' }, { last_contact_time: '2026-12-31' }, { last_contact_time: '2027-1-1' }],
  [{ followup: 'none' }, {}, { last_contact_time: at(1, 9) }],
])('the filter %o keeps %o and drops %o', (filter, kept, dropped) => {
  expect(filterLeads([lead(kept), lead(dropped)], { ...NO_FILTER, ...filter }, NO_SUMMARY, null)).toEqual([
    lead(kept),
  ]);
});

it('finds the latest follow-up across time zones, and shows no note for a later contact', () => {
  const cached: LeadFollowup[] = [
    { id: 'a', customer_id: '1', created_at: '2027-01-02T04:00:00.000Z', content: ' 后来 ' },
    { id: 'b', customer_id: '1', created_at: '2027-01-02T11:00:00+08:00', content: '先前' },
    { id: 'c', customer_id: '1', created_at: '2027-01-02T12:00:00+08:00', content: '' },
  ];
  const last = (last_contact_time: string) =>
    summarise({ cached, rows: [], marks: [] }, [lead({ last_contact_time })]).leadLastFollowups.get('1');
  expect(last('2027-01-02T04:00:01.000Z')?.note).toBe('后来');
  expect(last(at(3, 12))).toEqual({ date: '2027-01-03', note: '' });
});
