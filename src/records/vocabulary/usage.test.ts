import { expect, it } from 'vitest';

import {
  formatLeadElectricityUsage,
  formatLeadUsageWan,
  leadUsageBucket,
  normalizeElectricityUsage,
  normalizeLeadUsageClient,
} from './usage';

it.each([
  [5000, '1万度以下'],
  ['5,000度', '1万度以下'],
  ['12 kWh', '1万度以下'],
  [10000, '1-2万度电'],
  [25000, '1-2万度电'],
  [200000, '16-20万度电'],
  [200001, '20-30万度电'],
  [300000, '20-30万度电'],
  [300001, '30-80万度电'],
  [850000, '30-80万度电'],
  [1200000, '90-120万度电'],
  [1200001, '120万度电以上'],
  ['3-5万度电', '3-5万度电'],
  ['0', '0'],
  [-5, '-5'],
  [' 12万 ', '12万'],
  ['0x10', '0x10'],
  [undefined, ''],
])('puts the electricity usage %j into the range %j', (usage, bucket) => {
  expect(normalizeElectricityUsage(usage)).toBe(bucket);
});

it.each([
  ['5000', '5000 度'],
  ['12345', '1.23 万度'],
  ['10050', '1.01 万度'],
  ['20000', '2 万度'],
  ['9999.6', '10000 度'],
  ['3-5万度电', '3-5万度电'],
  ['1.2万度 kWh', '1.2万度'],
  ['800 KWH', '800 KWH'],
  ['待定', '待定'],
])('the entered usage %j is shown as %j', (usage, shown) => {
  expect(formatLeadElectricityUsage(usage)).toBe(shown);
});

it('shows and filters leads by monthly usage', () => {
  const yearly = {
    usage_monthly_kwh: null,
    usage_raw_kwh: 360000,
    usage_period: '年',
    electricity_usage: '1万度以下',
  };
  expect(formatLeadUsageWan(yearly)).toBe('3 万度');
  expect(leadUsageBucket(yearly)).toBe('3-5万度电');
  expect(formatLeadUsageWan({ electricity_usage: 0 })).toBe('0 度');
  expect(formatLeadUsageWan({ electricity_usage: '6-10万度电' })).toBe('6-10万度电');
  expect(leadUsageBucket({ electricity_usage: '60000' })).toBe('6-10万度电');
  expect(formatLeadUsageWan(null)).toBe('');
});

it.each([
  [{ monthKwh: '1.2万' }, { tier: '1-2万度电', period: '月', rawKwh: 12000, monthlyKwh: 12000 }],
  [{ monthKwh: '3（万）' }, { tier: '3-5万度电', period: '月', rawKwh: 30000, monthlyKwh: 30000 }],
  [
    { monthKwh: '0', yearKwh: '36万度' },
    { tier: '3-5万度电', period: '年', rawKwh: 360000, monthlyKwh: 30000 },
  ],
  [
    { legacy: '90,000', periodRaw: ' Q ' },
    { tier: '3-5万度电', period: '季度', rawKwh: 90000, monthlyKwh: 30000 },
  ],
  [{ legacy: '3-5万度电' }, { tier: '3-5万度电', period: '', rawKwh: null, monthlyKwh: null }],
  [{ monthKwh: '约5000' }, null],
])('the imported usage %j becomes %j', (cells, figures) => {
  expect(normalizeLeadUsageClient(cells)).toEqual(figures);
});
