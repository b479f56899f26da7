import { beforeEach, describe, expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import {
  cacheApiResponse,
  deleteCustomerOffline,
  fetchWithCache,
  getCachedResponse,
  getDeletedCustomers,
  getOfflineCustomers,
  getOfflineStats,
  getOfflineVisits,
  removeDeletedCustomer,
  saveDeletedCustomer,
  saveOfflineCheckin,
  saveOfflineCustomer,
  saveOfflineVisit,
  syncAllOfflineData,
  syncDeletedCustomers,
} from './index';

const company = await companyForTests();

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => undefined));

const customer = (id: string, more: object = {}) => ({
  id,
  shop_sign_name: `${id} 号店`,
  phone: '13800000001',
  ...more,
});

describe('the offline lists', () => {
  it('keep concurrent additions, encrypt personal fields and count pending records', async () => {
    await Promise.all([
      saveOfflineCustomer(customer('1')),
      saveOfflineCustomer(customer('2', { synced: true })),
      saveOfflineCheckin({ id: 'c' }),
    ]);
    expect(await getOfflineCustomers()).toEqual([customer('1'), customer('2', { synced: true })]);
    expect(JSON.parse(storedEntries.get('offline_customers')!)[0].phone).toMatch(/^enc:v1:/);
    expect(await getOfflineStats()).toEqual({ pendingCheckins: 1, pendingCustomers: 1 });
    await deleteCustomerOffline('1', false);
    expect(await getOfflineCustomers()).toHaveLength(1);
  });

  it('lose nothing after a failed read, but replace corrupt data', async () => {
    await saveOfflineCustomer(customer('1'));
    keyValueFaults.fail = (operation) => operation === 'get';
    await expect(saveOfflineCustomer(customer('2'))).rejects.toThrow();
    await deleteCustomerOffline('1', false);
    expect(await getOfflineCustomers()).toEqual([]);
    await expect(syncAllOfflineData()).rejects.toThrow();
    keyValueFaults.fail = null;
    expect(await getOfflineCustomers()).toHaveLength(1);
    storedEntries.set('offline_customers', '{');
    await saveOfflineCustomer(customer('3'));
    expect(await getOfflineCustomers()).toEqual([customer('3')]);
  });

  it("remove a deleted customer's entry by either of its ids", async () => {
    await saveDeletedCustomer({ id: '1', local_id: 'local_1', deleted_at: '' });
    await deleteCustomerOffline('2', true);
    await removeDeletedCustomer('local_1');
    expect(await getDeletedCustomers()).toMatchObject([{ id: '2', synced: false }]);
  });
});

describe('sending offline records', () => {
  beforeEach(() => signInOnPhone(company, '13900000005'));

  const sentNames = () =>
    company.db
      .all<{ name: string }>("SELECT fields ->> 'shopSignName' AS name FROM customers ORDER BY rowid")
      .map(({ name }) => name)
      .filter((name) => name.endsWith('号店'));

  it("keeps records that couldn't be sent and sends nothing twice", async () => {
    for (const id of ['1', '2', '3']) {
      await saveOfflineCustomer(customer(id));
      for (const content of ['初访', '复访']) {
        await saveOfflineVisit({
          customer_local_id: id,
          visit_type: '电话拜访',
          content: `${id} ${content}`,
        });
      }
    }
    await saveOfflineCheckin({ id: 'c' });
    // The second customer arrives, its second visit does not.
    let visits = 0;
    company.faults.answer(
      ({ method, path }) => method === 'POST' && path === '/api/v1/customer-timeline' && ++visits === 4,
      500,
      { message: '忙' },
    );
    expect(await syncAllOfflineData()).toMatchObject({
      success: false,
      syncedCustomers: 2,
      failedCustomers: 1,
      failedCheckins: 1,
      errors: [expect.stringMatching(/^打卡处理异常: /), '客户处理异常: 2 - 忙'],
    });
    expect((await getOfflineCustomers()).map(({ id }) => id)).toEqual(['2']);
    expect(await getOfflineVisits()).toHaveLength(2);

    const [one, other] = await Promise.all([syncAllOfflineData(), syncAllOfflineData()]);
    expect(one).toBe(other);
    expect(one).toMatchObject({ syncedCustomers: 1, failedCustomers: 0 });
    expect(await getOfflineVisits()).toEqual([]);
    expect(sentNames().sort()).toEqual(['1 号店', '2 号店', '3 号店']);
    const posts = company.requests.filter(
      ({ method, path }) => method === 'POST' && path === '/api/v1/customer-timeline',
    );
    expect(posts).toHaveLength(7);
  });

  it('keeps a deletion that the backend refuses', async () => {
    await saveDeletedCustomer({ id: 'a', deleted_at: '' });
    await saveDeletedCustomer({ id: 'b', deleted_at: '' });
    company.faults.answer('DELETE /api/v1/customers/a', 200, { code: 200 });
    company.faults.answer('DELETE /api/v1/customers/b', 403, { code: 403, message: '没有权限' });
    expect(await syncDeletedCustomers()).toEqual({ success: 1, failed: 1 });
    expect(await getDeletedCustomers()).toMatchObject([{ id: 'b' }]);
  });
});

it('returns the cached answer when the backend fails, however old it is', async () => {
  const address = `${company.url}/settings`;
  const noAnswer = () => company.faults.answer('GET /settings', 500, { code: 500 });
  noAnswer();
  expect(await fetchWithCache('settings', address)).toEqual({ data: null, fromCache: false });
  company.faults.clear();
  const fresh = await fetchWithCache('settings', address);
  expect(fresh).toMatchObject({ data: { code: 200 }, fromCache: false });
  noAnswer();
  expect(await fetchWithCache('settings', address)).toEqual({ data: fresh.data, fromCache: true });

  await cacheApiResponse('old', [1], -1);
  expect(await getCachedResponse('old')).toEqual([1]);
  storedEntries.set('api_cache_old', '[');
  expect(await getCachedResponse('old')).toBeNull();
});
