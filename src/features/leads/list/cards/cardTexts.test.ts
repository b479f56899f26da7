import { expect, it } from 'vitest';

import type { Lead } from '@/records/base/leadTypes';

import { cardAsText, usageLine } from './cardTexts';

it.each([
  [{ usage_monthly_kwh: 5000 }, '年体量 6 万度 · 月均 5000 度'],
  [{ usage_raw_kwh: 90_000, usage_period: '季度' }, '年体量 36 万度 · 月均 3 万度'],
  [{ electricity_usage: '6-10万度电' }, '月体量 6-10万度电'],
  [{}, ''],
])('the usage %o reads "%s"', (lead, line) => expect(usageLine(lead as Lead)).toBe(line));

it('omits empty fields when a lead is copied', () => {
  const lead = { name: '甲', phone: '', price_mode: '峰平谷', peak_price: 0.8, follow_up_tag: '["a","b"]' };
  expect(cardAsText(lead as Lead)).toBe('公司: 甲\n签约价格: 峰:0.8 平:- 谷:-\n入市状态: 未入市\n标签: a、b');
});
