import { beforeEach, describe, expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import { sqliteFile } from '@/platform/sqlite/index.node';
import { addLocalCustomer } from '@/records/customers';
import { flushPendingCustomerOps } from '@/records/customers/pendingQueue';

import {
  addLocalOutcallCustomer,
  deleteLocalOutcallCustomer,
  deleteLocalOutcallCustomers,
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
  readLocalOutcallCustomers,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from './index';
import { getCachedFollowups, saveCachedFollowup } from './leadCache';
import {
  addNetLeadFollowup,
  deleteNetLeadFollowup,
  fetchNetLeadFollowups,
  updateNetLeadFollowup,
} from './leadFollowups';
import { flushPendingLeadOps, getPendingLeadOps } from './pendingQueue';

const company = await companyForTests();
/** May not delete. */
const SALESMAN = '13900000006';
const ADMINISTRATOR = '13900000001';
const LEADS = '/api/v1/leads';

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  company.db.run('DELETE FROM leads');
  await signInOnPhone(company, SALESMAN);
});

const onBackend = async () =>
  (await company.as(SALESMAN).get(`${LEADS}?pageSize=500`)).data.list as Record<string, unknown>[];
const addFirst = async () => {
  await addLocalOutcallCustomer({ name: '甲' });
  return (await getLocalOutcallCustomers())[0]!.id;
};
const rowsOnPhone = () => sqliteFile('local_outcall.db').prepare('SELECT id FROM outcall_customers').all();

describe('with the network', () => {
  it('leads are made, found, changed and deleted on the backend', async () => {
    await addLocalOutcallCustomer({ name: '甲', customer_status: '有意向', visibility: 'group' });
    await addLocalOutcallCustomer({ name: '乙' });
    const [lead, ...others] = await getLocalOutcallCustomers({ status: '有意向' });
    expect(others).toEqual([]);
    await updateLocalOutcallCustomer(lead!.id, { phone: '138' });
    expect(await getLocalOutcallCustomer(lead!.id)).toMatchObject({ name: '甲', phone: '138' });
    expect(await readLocalOutcallCustomers()).toHaveLength(2);
    await signInOnPhone(company, ADMINISTRATOR);
    await deleteLocalOutcallCustomer(lead!.id);
    await deleteLocalOutcallCustomer(lead!.id);
    expect(await onBackend()).toMatchObject([{ shopSignName: '乙' }]);
    expect(rowsOnPhone()).toEqual([]);
  });

  it('a refusal keeps the lead with its follow-ups and says why', async () => {
    const id = await addFirst();
    await saveCachedFollowup({ id: 'f', customer_id: id });
    await expect(deleteLocalOutcallCustomer(id)).rejects.toThrow('没有权限');
    await expect(deleteLocalOutcallCustomers([id])).rejects.toThrow('没有权限');
    company.faults.answer(`PUT ${LEADS}`, 200, { code: 500 });
    await expect(updateLocalOutcallCustomer(id, { name: '乙' })).rejects.toThrow('更新线索失败（HTTP 200）');
    company.faults.answer(`DELETE ${LEADS}`, 500, '');
    await expect(deleteLocalOutcallCustomer(id)).rejects.toThrow('删除失败(500)');
    expect(await getCachedFollowups(id)).toHaveLength(1);

    await signInOnPhone(company, ADMINISTRATOR);
    expect(await deleteLocalOutcallCustomers([id, 'unknown'])).toEqual({ deleted: [id], skipped: 1 });
    expect(await getCachedFollowups(id)).toEqual([]);
  });

  it('the whole list is read in pages, and what cannot be read is empty only for display', async () => {
    for (let index = 0; index < 1001; index++) {
      const lead = {
        id: `lead-${index}`,
        fields: { shopSignName: `线索 ${index}` },
        created_at: 0,
        updated_at: 0,
      };
      company.db.insert('leads', { ...lead, owner_id: SALESMAN });
    }
    const before = company.requests.length;
    expect(new Set((await getLocalOutcallCustomers()).map(({ name }) => name)).size).toBe(1001);
    expect(await getLocalOutcallCustomers()).toHaveLength(1001);
    expect(company.requests).toHaveLength(before + 3);
    company.faults.answer(`GET ${LEADS}`, 500, { code: 500 });
    expect(await getLocalOutcallCustomers({ map: '1' })).toEqual([]);
    await expect(readLocalOutcallCustomers()).rejects.toThrow();
  });

  it('follow-ups are written and read; a refusal gives nothing, a dead line an error', async () => {
    const id = await addFirst();
    const followup = await addNetLeadFollowup(id, { type: '状态', content: '已报价', visitResult: '未联系' });
    expect(await updateNetLeadFollowup(id, followup, { nextVisitDate: '2026-04-01' })).toBe(true);
    expect(await fetchNetLeadFollowups(id)).toEqual([
      {
        id: `srv_${followup}`,
        server_id: followup,
        customer_id: id,
        content: '已报价',
        type: '状态',
        visit_type: '状态',
        call_status: '未联系',
        next_action: '2026-04-01',
        location_address: '',
        created_by: expect.any(String),
        created_at: expect.any(String),
        _from_server: true,
      },
    ]);
    expect(await deleteNetLeadFollowup(id, followup)).toBe(true);
    expect(await deleteNetLeadFollowup(id, followup)).toBe(false);
    expect(await addNetLeadFollowup('unknown', {})).toBe('');
    const before = company.requests.length;
    expect(await fetchNetLeadFollowups(' ')).toEqual([]);
    expect(await deleteNetLeadFollowup(id, '')).toBe(false);
    expect(company.requests).toHaveLength(before);
    company.faults.refuse(`GET ${LEADS}`);
    await expect(fetchNetLeadFollowups(id)).rejects.toThrow('网络请求失败');
  });
});

describe('without the network', () => {
  it('a lead is made, changed and followed up, and arrives once with the id that the screens hold', async () => {
    await company.offline();
    await addLocalOutcallCustomer({ id: 'outcall_1', name: '甲', phone: '1' });
    await addLocalOutcallCustomer({ name: '乙' });
    const [first, second] = await getLocalOutcallCustomers();
    expect(first).toMatchObject({
      id: expect.stringMatching(/^pending_lead_/),
      name: '甲',
      _pendingSync: true,
    });
    await updateLocalOutcallCustomer(first!.id, { customer_name: '丙', phone: '2' });
    await saveCachedFollowup({ id: 'f', customer_id: first!.id, content: '初次联系' });
    await deleteLocalOutcallCustomer(second!.id);
    await expect(deleteLocalOutcallCustomer('of-the-backend')).rejects.toThrow('网络请求失败');
    expect(await getLocalOutcallCustomer(first!.id)).toMatchObject({ name: '丙', phone: '2' });

    await company.online();
    company.faults.dropAnswer(`POST ${LEADS}`, 1);
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 0, failed: 1 });
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 1, failed: 0 });
    const [lead, ...more] = await onBackend();
    expect(more).toEqual([]);
    expect(lead).toMatchObject({ shopSignName: '丙', contactPhone: '2' });
    expect(await getLocalOutcallCustomer(first!.id)).toMatchObject({ id: lead!.id });
    expect(await getCachedFollowups(lead!.id as string)).toMatchObject([{ content: '初次联系' }]);
    expect(JSON.parse(storedEntries.get('outcall_followups_cache')!)).toMatchObject([
      { customer_id: lead!.id },
    ]);
  });

  it('a first try whose answer was lost makes no second lead', async () => {
    company.faults.dropAnswer(`POST ${LEADS}`, 1);
    await addLocalOutcallCustomer({ name: '甲' });
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await onBackend()).toHaveLength(1);
  });

  it('changes join, show as saved, and never arrive after a newer one', async () => {
    const id = await addFirst();
    await company.offline();
    await updateLocalOutcallCustomer(id, { name: '乙', phone: '1' });
    await updateLocalOutcallCustomer(id, { market_status: '已入市' });
    await company.online();
    expect(await getLocalOutcallCustomers()).toMatchObject([
      { id, customer_name: '乙', entry_status: '已入市', _pendingSync: true },
    ]);
    await updateLocalOutcallCustomer(id, { customer_name: '丙' });
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await onBackend()).toMatchObject([
      { shopSignName: '丙', entryStatus: '已入市', contactPhone: '1' },
    ]);
  });

  it('a lead made into a customer names it once that customer is there', async () => {
    const id = await addFirst();
    await company.offline();
    const customer = await addLocalCustomer({ shop_sign_name: '甲' });
    await updateLocalOutcallCustomer(id, { converted_to: customer.id, converted_at: '2026-03-01' });
    await addLocalOutcallCustomer({ name: '乙' });
    const [waiting] = await getLocalOutcallCustomers();
    await updateLocalOutcallCustomer(waiting!.id, { converted_to: customer.id });
    expect(await getLocalOutcallCustomers({ map: '1' })).toMatchObject([{ converted_to: customer.id }]);
    await company.online();
    expect(await getLocalOutcallCustomer(id)).toMatchObject({ converted_to: customer.id });
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
    const { data } = await company.as(SALESMAN).get('/api/v1/customers?keyword=甲');
    expect(await onBackend()).toMatchObject([{ convertedTo: data.list[0].id, convertedAt: '2026-03-01' }]);
  });

  it('a restored backup waits as a whole, without what already waits', async () => {
    await company.offline();
    await addLocalOutcallCustomer({ id: 'outcall_1', name: '甲' });
    await saveLocalOutcallCustomers([...(await getLocalOutcallCustomers()), { name: '乙' }, { name: '丙' }]);
    expect((await getPendingLeadOps()).map(({ view }) => view?.name).sort()).toEqual(['丙', '乙', '甲']);
    await company.online();
    expect(await flushPendingLeadOps()).toEqual({ total: 3, done: 3, failed: 0 });
    expect(await onBackend()).toHaveLength(3);
  });
});
