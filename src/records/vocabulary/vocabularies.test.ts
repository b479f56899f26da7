import { expect, it } from 'vitest';

import {
  getCustomerBadgeColor,
  getCustomerStatusColor,
  getEntryStatusColor,
  getMapStatusColor,
} from './statusColors';
import {
  contractProcessOptionsFor,
  isPhoneRequiredForBusinessType,
  normalizePricingMode,
  pricingModeLabel,
  shouldShowFollowUpSchedule,
} from './vocabularies';

it('stores every spelling of a pricing mode as fixed or tou and keeps other texts', () => {
  expect(
    ['固定价', ' 分时段 ', 'tou', 'peak_valley', '面议', '', undefined, 'constructor'].map(
      normalizePricingMode,
    ),
  ).toEqual(['fixed', 'tou', 'tou', 'tou', '面议', '', '', 'constructor']);
  expect(['fixed', 'peak_valley', ' 面议 ', null].map(pricingModeLabel)).toEqual([
    '一口价',
    '峰平谷分时电价',
    '面议',
    '',
  ]);
});

it('offers unbinding from the old retailer only for renewals or if already chosen', () => {
  const unbind = '已签次年合同，待解绑原售电公司';
  const offered = (renewal: string, process?: string) =>
    contractProcessOptionsFor(renewal, process).map(({ value }) => value);
  expect(offered('今年年底要续约')).toHaveLength(7);
  expect(offered('过期未续签')).toHaveLength(6);
  expect(offered('过期未续签')).not.toContain(unbind);
  expect(offered('过期未续签', unbind).at(-1)).toBe(unbind);
});

it('looks up phone, follow-up and colour rules, with defaults for unknown values', () => {
  expect(isPhoneRequiredForBusinessType('医疗机构')).toBe(false);
  expect(isPhoneRequiredForBusinessType(undefined)).toBe(true);
  expect(shouldShowFollowUpSchedule(' 到期未续约 ')).toBe(true);
  expect(shouldShowFollowUpSchedule('我方已签约')).toBe(false);

  expect([' 有意向 ', 'draft', '已拒绝', null].map(getMapStatusColor)).toEqual([
    '#06B6D4',
    '#64748B',
    '#6B7280',
    '#6B7280',
  ]);
  expect(getCustomerBadgeColor('已拒绝')).toEqual({ bg: '#f3f4f6', text: '#6b7280' });
});

it('gives an unknown status the same generated colour everywhere', () => {
  expect(getCustomerStatusColor(' abc ')).toEqual({ bg: 'hsl(234, 70%, 94%)', text: 'hsl(234, 65%, 34%)' });
  // Long enough to pass 32 bits.
  const hash = [...'客户要求年后再联系'].reduce(
    (sum, letter) => (sum * 31n + BigInt(letter.charCodeAt(0))) % 2n ** 32n,
    0n,
  );
  expect(getEntryStatusColor('客户要求年后再联系').text).toBe(`hsl(${hash % 360n}, 65%, 34%)`);
  expect(getCustomerStatusColor('')).toEqual({ bg: '#f3f4f6', text: '#6b7280' });
});
