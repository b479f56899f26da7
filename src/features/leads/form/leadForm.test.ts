import { expect, it } from 'vitest';

import type { Lead } from '@/records/base/leadTypes';

import { applyUsageNum, formOf, recordOf, usageSummary } from './leadForm';

it.each([
  [{ usage_raw_kwh: 1_800_000, usage_period: '年' }, ['年', 1_800_000, 150_000]],
  [{ usage_raw_kwh: 90_000, usage_period: '季度' }, ['月', 30_000, 30_000]],
  [{ usage_monthly_kwh: 11_000, usage_period: '年' }, ['月', 11_000, 11_000]],
  [{ electricity_usage: '很多' }, ['', null, null]],
])('saving an unchanged form keeps the usage of %o', (lead, usage) => {
  const record = recordOf(formOf(lead as Lead));
  expect([record.usage_period, record.usage_raw_kwh, record.usage_monthly_kwh]).toEqual(usage);
});

it('keeps tags unchanged', () => {
  const follow_up_tag = '["已发 合同","甲,乙"]';
  expect(recordOf(formOf({ follow_up_tag } as Lead))).toMatchObject({ follow_up_tag });
});

it('a typed usage figure selects the matching range, and an invalid one changes nothing', () => {
  const form = { ...formOf(null), ...applyUsageNum(formOf(null), { usageNumber: '1，80' }) };
  expect(form.electricity_usage).toBe('11-15万度电');
  expect(usageSummary(form)).toBe('年体量 180 万度 · 月均 15 万度');
  expect(applyUsageNum(form, { usageNumber: '-1' })).toEqual({ usageNumber: '-1' });
});
