import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, restartApp, signInOnPhone } from '@/core/testing';
import type { CustomerFile } from '@/records/base/types';
import { addLocalCustomer, addLocalVisit, flushPendingCustomerOps } from '@/records/customers';
import { changeCustomerFiles } from '@/records/files/customerFiles';
import {
  addLocalOutcallCustomer,
  flushPendingLeadOps,
  getLocalOutcallCustomers,
  saveLeadFollowup,
} from '@/records/leads';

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
  const bill = { id: `bill ${first.lead}`, file_name: 'a.jpg', file_uri: 'data:image/jpeg;base64,/9j/4A' };
  await changeCustomerFiles(first.customer, 'bill', { added: [bill as CustomerFile] });
  await saveLeadFollowup({ id: `call ${first.lead}`, customer_id: first.lead, content: '未接' }, {});
  company.faults.clear();
  await flushPendingCustomerOps();
  await flushPendingLeadOps();
});

const stores = async () => ({
  ...(await import('@/records/leads')),
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/customerFiles')),
  ...(await import('@/records/photos')),
});
type Stores = Awaited<ReturnType<typeof stores>>;

it.each<[string, (app: Stores) => Promise<unknown>, unknown]>([
  [
    'reading a customer',
    ({ getLocalCustomer }) => getLocalCustomer(first.customer),
    { shop_sign_name: '天山' },
  ],
  ['checking whether a customer is gone', ({ isCustomerGone }) => isCustomerGone(first.customer), false],
  [
    "reading a customer's visits",
    ({ getLocalVisits }) => getLocalVisits(first.customer),
    [{ content: '见到经理' }],
  ],
  [
    "reading a customer's bills",
    ({ readCustomerFiles }) => readCustomerFiles(first.customer, 'bill'),
    [{ file_name: 'a.jpg' }],
  ],
  [
    'changing a customer',
    async ({ updateLocalCustomer, getLocalCustomer }) => {
      await updateLocalCustomer(first.customer, { remark: '改' });
      return getLocalCustomer(first.customer);
    },
    { remark: '改' },
  ],
  [
    "setting a customer's position",
    async ({ placeLocalCustomer, getLocalCustomer }) => {
      await placeLocalCustomer(first.customer, { latitude: 39, longitude: 76 });
      return getLocalCustomer(first.customer);
    },
    { latitude: 39 },
  ],
  ['changing a visit', ({ updateLocalVisit }) => updateLocalVisit(first.visit, { content: '再去' }), true],
  [
    'deleting a visit',
    async ({ deleteLocalVisit, getLocalVisits }) => {
      await deleteLocalVisit(first.customer, first.visit);
      return getLocalVisits(first.customer);
    },
    [],
  ],
  ['reading a lead', ({ getLocalOutcallCustomer }) => getLocalOutcallCustomer(first.lead), { name: '天山' }],
  [
    "reading a lead's follow-ups",
    ({ readNetLeadFollowups }) => readNetLeadFollowups(first.lead),
    { followups: [{ content: '未接' }] },
  ],
  [
    "setting a lead's position",
    async ({ placeLocalOutcallCustomer, getLocalOutcallCustomer }) => {
      await placeLocalOutcallCustomer(first.lead, { latitude: 39, longitude: 76 });
      return getLocalOutcallCustomer(first.lead);
    },
    { latitude: 39 },
  ],
  [
    'deleting leads',
    ({ deleteLocalOutcallCustomers }) => deleteLocalOutcallCustomers([first.lead]),
    { skipped: 0 },
  ],
])("accepts a record's temporary id right after a restart: %s", async (_, act, outcome) => {
  await restartApp();
  const answer = await act(await stores());
  if (typeof outcome === 'object') expect(answer).toMatchObject(outcome as object);
  else expect(answer).toBe(outcome);
});
