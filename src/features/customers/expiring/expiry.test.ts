import { people } from '~server/company/seed/people';
import { expect, it, vi } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { saveDraftCustomer } from '@/records/customers';

import {
  countWarnings,
  expiringEntries,
  filterEntries,
  getStatusText,
  loadExpiring,
  pickWorseLevel,
} from './expiry';

const company = await companyForTests();

const entries = expiringEntries([
  { id: 'far', contract_expiry_date: todayKeyPlus(500) },
  { id: 'both', renewal_date: todayKeyPlus(80), contract_expiry_date: todayKeyPlus(-5) },
  { id: 'contract', renewal_date: '年底', contract_expiry_date: todayKeyPlus(45) },
  { id: 'today', renewal_date: todayKeyPlus(0) },
  { id: 'unreadable', contract_expiry_date: '待定' },
  { id: 'none' },
]);

it.each([
  ['all', 'all', 'today contract both far'],
  ['all', '30days', 'today both'],
  ['contract', '60days', 'contract both'],
  ['renewal', '90days', 'today both'],
] as const)('lists for the type %s and the period %s: %s', (kind, period, ids) =>
  expect(filterEntries(entries, kind, period).map(({ id }) => id)).toEqual(ids.split(' ')),
);

it('counts past dates as warnings, but not as urgent', () =>
  expect(countWarnings(entries, { renewalDays: 30, contractDays: 45 })).toEqual({
    renewal: 1,
    contract: 2,
    urgent: 1,
    expired: 1,
  }));

it.each([
  [-1, 'expired', '已过期 1 天'],
  [0, 'urgent', '今天到期'],
  [4, 'warn', '4 天后到期'],
  [8, 'notice', '8 天后到期'],
  [31, 'normal', '31 天后到期'],
])('a contract that ends in %i days has the level %s', (days, level, text) =>
  expect([pickWorseLevel(undefined, days), pickWorseLevel(days, 90), getStatusText(days)]).toEqual([
    level,
    level,
    text,
  ]),
);

it('reports a backend failure even if the phone holds a draft', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await signInOnPhone(company, people.wangLei);
  await saveDraftCustomer({ shop_sign_name: '天山酒店' });
  company.faults.refuse(/customers/);
  await expect(loadExpiring()).rejects.toThrow();
  company.faults.clear();
  expect(await loadExpiring()).toMatchObject({ isWhole: true });
});
