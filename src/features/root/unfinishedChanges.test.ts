import { people } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { loadExpiring } from '@/features/customers/expiring/expiry';
import { loadCustomers, showOutlines } from '@/features/customers/list/listedCustomers';
import { readListed } from '@/features/maps/customerMap/rows/gathering';
import { type BindingScreen, PhotoBinding } from '@/features/photos/records/PhotoBinding';
import { readAgenda } from '@/features/reminders/appointments/list/agenda';
import { generateAutoMessages } from '@/features/reminders/messages/autoMessages';
import { getLocalMessages } from '@/features/reminders/messages/messageStore';
import { readCountedCustomers, readCountedOutlines } from '@/features/statistics/counting/customers';
import { readEntered } from '@/features/statistics/people/sources';
import { addLocalCustomer, addLocalCustomers, saveDraftCustomer } from '@/records/customers';
import { searchDuplicateCustomers } from '@/records/duplicates/duplicateCheck';
import { findDuplicateCustomers } from '@/records/duplicates/merge';

const company = await companyForTests();
const NAME = '天山酒店';

/** For each place that shows customers, a function that returns what it shows. */
const PLACES: Record<string, () => Promise<readonly unknown[]>> = {
  appointments: async () => (await readAgenda()).appointments.map(({ reminder }) => reminder.customer_name),
  messages: async () => {
    await generateAutoMessages();
    return (await getLocalMessages()).filter(({ type }) => type === 'contract');
  },
  statistics: async () => (await readCountedCustomers()).customers,
  'user query': async () => (await readEntered('[UserQuery]'))[0] ?? [],
  'contracts that end': async () => (await loadExpiring()).entries,
  'duplicate search': async () => (await searchDuplicateCustomers(NAME)).list,
  'photo binding': async () => {
    const binding = new PhotoBinding({} as BindingScreen);
    await binding.loadCustomers();
    return binding.current().customers ?? [];
  },
};

it.each(['offline', 'network'] as const)(
  '%s edition: a customer with unfinished changes appears twice only in the customer list',
  async (edition) => {
    await setAppMode(edition);
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
    const today = todayKey();
    const customer = await addLocalCustomer({
      shop_sign_name: NAME,
      phone: '13800138000',
      status: '待跟进',
      follow_up_date: today,
      contract_expiry_date: today,
    });
    await saveDraftCustomer({ ...customer, wechat: 'wx' });

    const named = (found: readonly unknown[]) => found.filter((one) => JSON.stringify(one).includes(NAME));
    for (const [place, read] of Object.entries(PLACES)) expect(named(await read()), place).toHaveLength(1);
    const map = await readListed(edition === 'offline');
    expect(named(map.customers)).toHaveLength(1);
    expect(named(await findDuplicateCustomers())).toEqual([]);
    const list = await loadCustomers(edition === 'network', null, () => undefined);
    expect(named(list.customers)).toHaveLength(2);
  },
);

it('counts a customer with unfinished changes once even before customers are decrypted', async () => {
  await setAppMode('offline');
  const [customer] = await addLocalCustomers(Array.from({ length: 101 }, () => ({ shop_sign_name: NAME })));
  await saveDraftCustomer({ ...customer, wechat: 'wx' });
  resetMemoryCaches();
  expect((await readCountedOutlines())?.customers).toHaveLength(101);
  const shown: number[] = [];
  await showOutlines(({ customers }) => shown.push(customers.length));
  expect(shown).toEqual([102, 102]);
});
