import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, restartApp, signInOnPhone } from '@/core/testing';

import '@/records/files/photoParts';

import { getLocalCustomers, readCustomer, updateLocalCustomer } from './index';

const company = await companyForTests();
const CUSTOMERS = '/api/v1/customers';
const colleague = company.as(people.wangLei);

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, people.wangLei);
});

const add = async (shopSignName: string): Promise<string> =>
  (await colleague.post(CUSTOMERS, { shopSignName, contactName: '艾力' })).data.id;

it('shows a customer with its pending change while offline, even after a restart', async () => {
  const id = await add('戈壁旅馆');
  await readCustomer(id);
  company.faults.refuse(/./);
  await updateLocalCustomer(id, { phone: '13800138000' });
  const cached = {
    shop_sign_name: '戈壁旅馆',
    contact_name: '艾力',
    phone: '13800138000',
    _pendingSync: true,
  };
  expect(await readCustomer(id)).toMatchObject({ customer: cached, isReached: false });

  await restartApp();
  const restarted = await import('./index');
  expect(await restarted.readCustomer(id)).toMatchObject({ customer: cached, isReached: false });
  expect(await restarted.getLocalCustomers()).toMatchObject([cached]);
});

it('shows uploaded changes after a restart while a picture is still pending', async () => {
  const id = await add('胡杨旅馆');
  await readCustomer(id);
  company.faults.refuse('POST /api/v1/customer-files');
  await updateLocalCustomer(id, { department: '工程部', site_photos: ['file:///documents/door.jpg'] });
  await updateLocalCustomer(id, { status: '有意向' });
  company.faults.refuse(/./);

  await restartApp();
  const restarted = await import('./index');
  expect(await restarted.readCustomer(id)).toMatchObject({
    customer: { department: '工程部', status: '有意向' },
    isReached: false,
  });
});

it("forgets a cached customer only when the backend confirms that it's gone", async () => {
  const id = await add('绿洲旅馆');
  await getLocalCustomers();
  company.faults.answer(`GET ${CUSTOMERS}/${id}`, 404, '<html>Not Found</html>', 1);
  expect(await readCustomer(id)).toMatchObject({ customer: { id }, isReached: false });

  await colleague.delete(`${CUSTOMERS}/${id}`);
  expect(await readCustomer(id)).toEqual({ customer: null, isReached: true });
  company.faults.refuse(/./);
  expect(await readCustomer(id)).toEqual({ customer: null, isReached: false });
  expect((await getLocalCustomers()).map((customer) => customer.id)).not.toContain(id);
});
