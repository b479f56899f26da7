import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, restartApp, signInOnPhone } from '@/core/testing';
import { addLocalCustomer, addLocalVisit, flushPendingCustomerOps } from '@/records/customers';
import { addLocalOutcallCustomer, flushPendingLeadOps, getLocalOutcallCustomers } from '@/records/leads';

const company = await companyForTests();
const ME = '13900000005';
/** Temporary ids from before the backend has assigned its own. */
const first = { customer: '', visit: '', lead: '' };

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, ME);
  company.faults.refuse(/./);
  first.customer = (await addLocalCustomer({ shop_sign_name: '天山' })).id;
  first.visit = await addLocalVisit(first.customer, { visitType: '电话拜访', content: '见到经理' });
  await addLocalOutcallCustomer({ name: '天山' });
  first.lead = (await getLocalOutcallCustomers())[0]!.id;
  company.faults.clear();
  await flushPendingCustomerOps();
  await flushPendingLeadOps();
});

const rooms = async () => ({
  ...(await import('@/records/leads')),
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/customerFiles')),
  ...(await import('@/records/photos')),
});
type Rooms = Awaited<ReturnType<typeof rooms>>;

it.each<[string, (app: Rooms) => Promise<unknown>, unknown]>([
  [
    'a customer is read',
    ({ getLocalCustomer }) => getLocalCustomer(first.customer),
    { shop_sign_name: '天山' },
  ],
  ['it is asked whether he is gone', ({ isCustomerGone }) => isCustomerGone(first.customer), false],
  ['his visits are read', ({ getLocalVisits }) => getLocalVisits(first.customer), [{ content: '见到经理' }]],
  ['his bills are read', ({ readCustomerFiles }) => readCustomerFiles(first.customer, 'bill'), []],
  [
    'he is changed',
    async ({ updateLocalCustomer, getLocalCustomer }) => {
      await updateLocalCustomer(first.customer, { remark: '改' });
      return getLocalCustomer(first.customer);
    },
    { remark: '改' },
  ],
  [
    'he is placed',
    async ({ placeLocalCustomer, getLocalCustomer }) => {
      await placeLocalCustomer(first.customer, { latitude: 39, longitude: 76 });
      return getLocalCustomer(first.customer);
    },
    { latitude: 39 },
  ],
  [
    'his visit is changed',
    ({ updateLocalVisit }) => updateLocalVisit(first.visit, { content: '再去' }),
    true,
  ],
  [
    'his visit is deleted',
    async ({ deleteLocalVisit, getLocalVisits }) => {
      await deleteLocalVisit(first.customer, first.visit);
      return getLocalVisits(first.customer);
    },
    [],
  ],
  ['a lead is read', ({ getLocalOutcallCustomer }) => getLocalOutcallCustomer(first.lead), { name: '天山' }],
  [
    'his follow-ups are read',
    ({ readNetLeadFollowups }) => readNetLeadFollowups(first.lead),
    { isWhole: true },
  ],
  [
    'a lead is placed',
    async ({ placeLocalOutcallCustomer, getLocalOutcallCustomer }) => {
      await placeLocalOutcallCustomer(first.lead, { latitude: 39, longitude: 76 });
      return getLocalOutcallCustomer(first.lead);
    },
    { latitude: 39 },
  ],
  [
    'leads are deleted',
    ({ deleteLocalOutcallCustomers }) => deleteLocalOutcallCustomers([first.lead]),
    { skipped: 0 },
  ],
])("accepts a record's temporary id right after a restart: %s", async (_, act, outcome) => {
  await restartApp();
  const answer = await act(await rooms());
  if (typeof outcome === 'object') expect(answer).toMatchObject(outcome as object);
  else expect(answer).toBe(outcome);
});
