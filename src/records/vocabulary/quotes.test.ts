import { expect, it } from 'vitest';

import { inferFollowUpTag } from './followUpTagHint';
import { getLeadQuotePrice } from './quotes';

it.each([
  [{ price_mode: '峰平谷', flat_price: '0.40', fixed_price: '0.42' }, 0.4],
  [{ price_mode: '固定价', fixed_price: '0.42元', flat_price: '0.3' }, 0.42],
  [{ price_mode: '固定价', fixed_price: 0, peak_price: '0.55' }, 0.55],
  [{ pricing_mode: 'TOU', fixed_price: '0.42' }, null],
  [{ price_mode: '', pricing_mode: 'tou', contract_price: 0.5, flat_price: 0.4 }, 0.5],
  [{ fixed_price: '0.4-0.5', flat_price: '' }, null],
])('a lead with %j is quoted at %j', (record, price) => {
  expect(getLeadQuotePrice(record)).toBe(price);
});

it.each([
  [{ last_note: '不需要，已加微信' }, '已拒绝'],
  [{ followup_notes: '已加', last_note: '下次上门' }, '已加微信'],
  [{ electricity_usage: '1,200,000' }, '重点跟进'],
  [{ electricity_usage: '120万度电以上' }, ''],
])('a lead with %j suggests the tag %j', (lead, tag) => {
  expect(inferFollowUpTag(lead)).toBe(tag);
});
