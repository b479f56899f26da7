import { beforeEach, describe, expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import { sqliteFile } from '@/platform/sqlite/index.node';
import { flushPendingCustomerOps, saveVisitedCustomer } from '@/records/customers';

import {
  addLocalOutcallCustomer,
  conversionPart,
  deleteLeadFollowup,
  deleteLocalOutcallCustomer,
  deleteLocalOutcallCustomers,
  readNetLeadFollowups,
  flushPendingLeadOps,
  generateFollowupId,
  getAllCachedFollowups,
  getCachedFollowups,
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
  getPendingLeadCount,
  getPendingLeadCreateViews,
  pendingLeads,
  readLeadList,
  readLocalOutcallCustomers,
  saveCachedFollowup,
  saveLeadFollowup,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from './index';

const company = await companyForTests();
/** A user who isn't allowed to delete leads. */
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
  it('creates, filters, changes and deletes leads on the backend', async () => {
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

  it('keeps a lead and its follow-ups when its deletion is refused, and shows the reason', async () => {
    const id = await addFirst();
    await saveCachedFollowup({ id: 'f', customer_id: id });
    await expect(deleteLocalOutcallCustomer(id)).rejects.toThrow('没有权限');
    await expect(deleteLocalOutcallCustomers([id])).rejects.toThrow('没有权限');
    company.faults.answer(`DELETE ${LEADS}`, 500, '');
    await expect(deleteLocalOutcallCustomer(id)).rejects.toThrow('删除失败(500)');
    expect(await getCachedFollowups(id)).toHaveLength(1);

    await signInOnPhone(company, ADMINISTRATOR);
    expect(await deleteLocalOutcallCustomers([id, 'unknown'])).toEqual({ deleted: [id], skipped: 1 });
    expect(await getCachedFollowups(id)).toEqual([]);
  });

  it("reports a refusal sent with HTTP 200 and doesn't queue the save", async () => {
    const id = await addFirst();
    company.faults.answer(/ .*leads/, 200, { code: 400, msg: '电话已存在' }, 2);
    await expect(addLocalOutcallCustomer({ name: '乙' })).rejects.toThrow('电话已存在');
    await expect(updateLocalOutcallCustomer(id, { phone: '13700137000' })).rejects.toThrow('电话已存在');
    expect(await getPendingLeadCount()).toBe(0);
  });

  it('reads all pages of leads, and shows the cached list when the backend fails', async () => {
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
    const { leads, isWhole } = await readLeadList({ map: '1' });
    expect([leads.length, isWhole]).toEqual([1001, false]);
    await expect(readLocalOutcallCustomers()).rejects.toThrow();
  });

  it("reads a lead's follow-ups from the backend, or cached ones when offline", async () => {
    const id = await addFirst();
    const body = {
      type: 'status_change',
      content: '已报价',
      visitResult: '未联系',
      nextVisitDate: '2026-04-01',
    };
    const { data } = await company.as(SALESMAN).post(`${LEADS}/${id}/followups`, body);
    expect((await readNetLeadFollowups(id)).followups).toEqual([
      {
        id: `srv_${data.id}`,
        server_id: data.id,
        customer_id: id,
        content: '已报价',
        type: '状态',
        visit_type: '状态',
        call_status: '未联系',
        next_action: '2026-04-01',
        location_address: '',
        created_by: expect.any(String),
        created_by_id: SALESMAN,
        created_at: expect.any(String),
        _from_server: true,
      },
    ]);
    expect((await readNetLeadFollowups('unknown')).followups).toEqual([]);
    const before = company.requests.length;
    expect((await readNetLeadFollowups(' ')).followups).toEqual([]);
    expect(company.requests).toHaveLength(before);
    company.faults.refuse(`GET ${LEADS}`);
    expect(await readNetLeadFollowups(id)).toMatchObject({
      followups: [{ content: '已报价' }],
      isWhole: false,
    });
    await expect(readNetLeadFollowups('other')).rejects.toThrow('网络请求失败');
  });
});

describe('without the network', () => {
  it('sends an offline lead with its changes and follow-up once and keeps its old id valid', async () => {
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
    await flushPendingLeadOps();
    expect(await getPendingLeadCount()).toBeGreaterThan(0);
    await flushPendingLeadOps();
    expect(await getPendingLeadCount()).toBe(0);
    const [lead, ...more] = await onBackend();
    expect(more).toEqual([]);
    expect(lead).toMatchObject({ shopSignName: '丙', contactPhone: '2' });
    expect(await getLocalOutcallCustomer(first!.id)).toMatchObject({ id: lead!.id });
    expect(await getCachedFollowups(lead!.id as string)).toMatchObject([{ content: '初次联系' }]);
    expect(JSON.parse(storedEntries.get('outcall_followups_cache')!)).toMatchObject([
      { customer_id: lead!.id },
    ]);
  });

  it('shows offline changes at once and sends them in order', async () => {
    const id = await addFirst();
    await company.offline();
    await updateLocalOutcallCustomer(id, { name: '乙', phone: '1' });
    await updateLocalOutcallCustomer(id, { market_status: '已入市' });
    await company.online();
    expect(await getLocalOutcallCustomers()).toMatchObject([
      { id, customer_name: '乙', entry_status: '已入市', _pendingSync: true },
    ]);
    expect(await updateLocalOutcallCustomer(id, { customer_name: '丙' })).toMatchObject({ isWaiting: false });
    expect(await onBackend()).toMatchObject([
      { shopSignName: '丙', entryStatus: '已入市', contactPhone: '1' },
    ]);
  });

  it('queues the leads of a restored backup except those already pending', async () => {
    await company.offline();
    await addLocalOutcallCustomer({ id: 'outcall_1', name: '甲' });
    await saveLocalOutcallCustomers([...(await getLocalOutcallCustomers()), { name: '乙' }, { name: '丙' }]);
    expect((await getPendingLeadCreateViews()).map(({ name }) => name)).toEqual(['甲', '乙', '丙']);
    await company.online();
    expect(await flushPendingLeadOps()).toEqual({ total: 3, done: 3, failed: 0 });
    expect(await onBackend()).toHaveLength(3);
  });
});

describe('the mark of a converted lead', () => {
  const CUSTOMERS = '/api/v1/customers';
  const convert = (leadId: string) =>
    saveVisitedCustomer(null, { shop_sign_name: '转正商行' }, [], {
      parts: [conversionPart(leadId, '2026-03-01')],
    });
  const customerIds = async () =>
    ((await company.as(SALESMAN).get(`${CUSTOMERS}?keyword=转正商行`)).data.list as { id: string }[]).map(
      ({ id }) => id,
    );

  it('shows at once and reaches the backend, even if the lead is still pending', async () => {
    const id = await addFirst();
    await company.offline();
    await addLocalOutcallCustomer({ name: '乙' });
    const [waiting] = await getLocalOutcallCustomers();
    const saved = [await convert(id), await convert(waiting!.id)].map((result) => result!.customer.id);
    expect(await getLocalOutcallCustomers({ map: '1' })).toMatchObject([
      { converted_to: saved[1] },
      { converted_to: saved[0] },
    ]);
    await company.online();
    expect(await getLocalOutcallCustomer(id)).toMatchObject({
      converted_to: saved[0],
      converted_at: '2026-03-01',
    });
    await flushPendingCustomerOps();
    await flushPendingLeadOps();
    const marked = (await onBackend()).map(({ convertedTo }) => convertedTo);
    expect(marked.sort()).toEqual((await customerIds()).sort());
  });

  it('is sent with a refused lead once that is corrected', async () => {
    await company.offline();
    await addLocalOutcallCustomer({ name: '甲' });
    const [{ id } = { id: '' }] = await getLocalOutcallCustomers();
    await company.online();
    company.faults.answer(`POST ${LEADS}`, 400, { code: 400, msg: '不行' }, 1);
    await flushPendingLeadOps();
    const saved = await convert(id);
    await updateLocalOutcallCustomer(id, { phone: '138' });
    await flushPendingLeadOps();
    expect(await onBackend()).toMatchObject([{ contactPhone: '138', convertedTo: saved!.customer.id }]);
  });

  it("keeps pointing to a colleague's customer unless that one is deleted", async () => {
    const id = await addFirst();
    const colleague = company.as(ADMINISTRATOR);
    const theirs = (await colleague.post(CUSTOMERS, { shopSignName: '同事的' })).data.id;
    await colleague.put(`${LEADS}/${id}`, { converted_to: theirs });
    await convert(id);
    expect(await onBackend()).toMatchObject([{ convertedTo: theirs }]);
    await colleague.delete(`${CUSTOMERS}/${theirs}`);
    const again = await convert(id);
    expect(await onBackend()).toMatchObject([{ convertedTo: again!.customer.id }]);
  });
});

describe('a follow-up', () => {
  const followup = { content: '已报价', type: '电话', call_status: '未联系' };
  let [leadId, id] = ['', ''];
  const theirs = async () =>
    (await company.as(SALESMAN).get(`${LEADS}/${leadId}/followups`)).data as Record<string, unknown>[];
  const save = (changes: object = {}) =>
    saveLeadFollowup({ ...followup, id, customer_id: leadId, ...changes }, { last_note: '已报价' });
  beforeEach(async () => {
    [leadId, id] = [await addFirst(), generateFollowupId()];
  });

  it("is sent before its lead's change, and later edits and deletion reach the same copy", async () => {
    const before = company.requests.length;
    expect(await save()).toMatchObject({ isWaiting: false });
    expect(company.requests.slice(before).map(({ method }) => method)).toEqual(['POST', 'PUT']);
    const [saved] = await getCachedFollowups(leadId);
    expect(await theirs()).toMatchObject([{ id: saved!.server_id, content: '已报价', type: 'phone' }]);
    await save({ ...saved, content: '再报价' });
    expect(await theirs()).toMatchObject([{ id: saved!.server_id, content: '再报价' }]);
    await deleteLeadFollowup(saved!, leadId);
    expect(await theirs()).toEqual([]);
    expect(await getCachedFollowups(leadId)).toMatchObject([{ _deleted: true }]);
  });

  it.each(['answer', 'request'])('is shown and stored only once when the %s is lost', async (lost) => {
    // An identical follow-up exists already.
    await save({ id: generateFollowupId() });
    const [last] = await theirs();
    company.faults[lost === 'answer' ? 'dropAnswer' : 'refuse'](/POST .*followups/, 1);
    expect(await save()).toMatchObject({ isWaiting: true });
    const shown = async () => [
      ...(await getAllCachedFollowups()),
      ...(await readNetLeadFollowups(leadId)).followups,
    ];
    const own = new Set((await shown()).map(({ server_id, id }) => server_id ?? id));
    expect([...own].sort()).toEqual([last!.id, id].sort());
    await save({ content: '改过' });
    await flushPendingLeadOps();
    expect((await theirs()).map(({ content }) => content).sort()).toEqual(['已报价', '改过'].sort());
    expect(await getPendingLeadCount()).toBe(0);
  });

  it('disappears at once when deleted after a lost answer, and later on the backend, too', async () => {
    company.faults.dropAnswer(/POST .*followups/, 1);
    await save();
    const [waiting] = await getCachedFollowups(leadId);
    await deleteLeadFollowup(waiting!, leadId);
    expect((await getCachedFollowups(leadId)).filter(({ _deleted }) => !_deleted)).toEqual([]);
    expect((await readNetLeadFollowups(leadId)).followups).toEqual([]);
    await flushPendingLeadOps();
    expect(await theirs()).toEqual([]);
    expect(await getLocalOutcallCustomer(leadId)).toMatchObject({ last_note: '已报价' });
  });

  it("is kept under its new lead's final id when the backend refuses it", async () => {
    company.db.run('DELETE FROM leads');
    await company.offline();
    leadId = await addFirst();
    await save();
    await company.online();
    company.faults.answer(/POST .*followups/, 400, { code: 400, msg: '太长' }, 1);
    await flushPendingLeadOps();
    const [lead] = await onBackend();
    expect(await pendingLeads.list()).toMatchObject([{ id: lead!.id, refused: '太长' }]);
    await pendingLeads.drop(() => true);
  });

  it("stays visible on its lead after a refusal, but isn't counted until saved again", async () => {
    await company.offline();
    await save();
    await company.online();
    company.faults.answer(/POST .*followups/, 400, { code: 400, msg: '太长' }, 1);
    await flushPendingLeadOps();
    expect(await getCachedFollowups(leadId)).toMatchObject([{ content: '已报价', _refused: '太长' }]);
    expect(await getAllCachedFollowups()).toEqual([]);
    await save({ content: '短' });
    expect(await theirs()).toMatchObject([{ content: '短' }]);
    expect(await getAllCachedFollowups()).toMatchObject([{ content: '短' }]);
  });
});
