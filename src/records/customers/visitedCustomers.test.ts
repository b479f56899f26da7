import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { sqliteFaults } from '@/platform/sqlite/index.node';

import { addLocalCustomer, readLocalCustomersRaw, updateLocalCustomer } from './index';
import { saveVisit, saveVisitedCustomer } from './visitedCustomers';
import { getAllLocalVisits, getLocalVisits } from './visits';

beforeEach(async () => {
  resetMemoryCaches();
  await setAppMode('offline');
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

const onSite = { visitType: '实地拜访', visitDate: '2026-03-05', content: '见到经理' };
const call = { visitType: '电话拜访', visitDate: '2026-03-01', content: '报价' };

/** Counts writes of the customer list from now on. `fails` decides which of them fail. */
function watchWrites(fails: (count: number) => boolean = () => false) {
  const writes = { count: 0 };
  keyValueFaults.fail = (operation, key) =>
    operation === 'set' && key === 'local_customers' && fails(++writes.count);
  return writes;
}

it('saves a customer and its visits with a single write of the customer list', async () => {
  const writes = watchWrites();
  const made = await saveVisitedCustomer(null, { shop_sign_name: '甲' }, [onSite]);
  const { id } = made!.customer;
  expect(writes.count).toBe(1);
  await saveVisitedCustomer(id, { status: '有意向' }, [call, onSite]);
  expect(writes.count).toBe(2);
  await saveVisit({
    customerId: id,
    visitId: null,
    visit: call,
    changes: { phone: '138', last_visit_at: '2026-03-01T12:00:00.000Z' },
  });
  expect(writes.count).toBe(3);

  expect(await readLocalCustomersRaw()).toMatchObject([
    {
      id,
      shop_sign_name: '甲',
      status: '有意向',
      phone: '138',
      onsite_visit_count: 2,
      phone_visit_count: 2,
      last_visit_at: '2026-03-05T12:00:00.000Z',
    },
  ]);
  expect((await getLocalVisits(id)).map(({ content }) => content)).toEqual([
    '见到经理',
    '报价',
    '见到经理',
    '报价',
  ]);
});

it("keeps a new customer when one of its visits can't be saved", async () => {
  let rows = 0;
  sqliteFaults.fail = (sql) => sql.startsWith('INSERT') && ++rows === 2;
  const saved = await saveVisitedCustomer(null, { shop_sign_name: '甲' }, [call, onSite]);
  expect(saved!.visits.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
  const stored = {
    shop_sign_name: '甲',
    phone_visit_count: 1,
    last_visit_at: '2026-03-01T12:00:00.000Z',
  };
  expect(saved!.customer).toMatchObject(stored);
  const [customer] = await readLocalCustomersRaw();
  expect(customer).toMatchObject(stored);
  expect(customer!.onsite_visit_count ?? 0).toBe(0);
  expect(await getLocalVisits(customer!.id)).toHaveLength(1);
});

it("stores no visit for a customer that can't be saved or doesn't exist", async () => {
  watchWrites(() => true);
  await expect(saveVisitedCustomer(null, { shop_sign_name: '甲' }, [onSite])).rejects.toThrow();
  keyValueFaults.fail = null;
  expect(await saveVisitedCustomer('local_gone', { status: '有意向' }, [onSite])).toBeNull();
  await expect(
    saveVisit({ customerId: 'local_gone', visitId: null, visit: onSite, changes: { status: '有意向' } }),
  ).rejects.toThrow('未找到该客户数据');
  expect([await readLocalCustomersRaw(), await getAllLocalVisits()]).toEqual([[], []]);
});

it("leaves the customer unchanged when its visit can't be saved", async () => {
  const customer = await addLocalCustomer({ shop_sign_name: '甲', phone: '138' });
  sqliteFaults.fail = (sql) => sql.startsWith('INSERT');
  await expect(
    saveVisit({
      customerId: customer.id,
      visitId: null,
      visit: onSite,
      changes: { phone: '139', follow_up_date: '2026-04-01' },
    }),
  ).rejects.toThrow();
  expect(await readLocalCustomersRaw()).toEqual([customer]);
  expect(await getLocalVisits(customer.id)).toEqual([]);
});

it('undoing a failed visit keeps changes made to the customer meanwhile', async () => {
  const { id } = await addLocalCustomer({ shop_sign_name: '甲', phone: '138' });
  sqliteFaults.fail = (sql) => sql.startsWith('INSERT');
  let meanwhile: Promise<unknown> | undefined;
  keyValueFaults.fail = (operation, key) => {
    if (operation === 'set' && key.startsWith('local_visits_')) {
      meanwhile ??= updateLocalCustomer(id, { phone: '137' });
    }
    return false;
  };
  await expect(
    saveVisit({ customerId: id, visitId: null, visit: onSite, changes: { phone: '139', status: '有意向' } }),
  ).rejects.toThrow();
  await meanwhile;
  const [customer] = await readLocalCustomersRaw();
  expect(customer).toMatchObject({ phone: '137' });
  expect(customer).not.toHaveProperty('status');
});
