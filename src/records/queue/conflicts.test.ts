import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, restartApp, signInOnPhone } from '@/core/testing';
import { customerFields } from '@/records/base/customerFields';

/** Changes that wait to be sent while others edit the same records. */
const company = await companyForTests();
const [ME, COLLEAGUE] = ['13900000005', '13900000001'];
const CUSTOMERS = '/api/v1/customers';
const LEADS = '/api/v1/leads';
type Fields = Record<string, unknown>;
const ELSEWHERE = { 'x-elsewhere': '1' };
const me = company.as(ME, ELSEWHERE);
const colleague = company.as(COLLEAGUE, ELSEWHERE);

const load = async () => ({
  ...(await import('@/records/customers')),
  ...(await import('@/records/leads')),
  ...(await import('./index')),
});
let app: Awaited<ReturnType<typeof load>>;

const told: string[] = [];
async function start() {
  await restartApp();
  app = await load();
  app.onSent((refused) => void told.push(...refused.map(({ reason }) => reason)));
}

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
  told.length = 0;
  await signInOnPhone(company, ME);
  await start();
});
afterEach(() => vi.useRealTimers());

const loseSignal = () => company.faults.refuse(({ headers }) => !headers['x-elsewhere']);

const post = async (path: string, body: Fields): Promise<string> => (await me.post(path, body)).data.id;
const there = async (path: string): Promise<Fields> => (await me.get(path)).data;
const waiting = async () => [...(await app.pendingCustomers.list()), ...(await app.pendingLeads.list())];
/** Restores the connection after this many minutes and sends the queue. */
async function sendAfter(minutes: number) {
  vi.setSystemTime(Date.now() + minutes * 60_000);
  company.faults.clear();
  await app.sendWaiting([app.pendingCustomers, app.pendingLeads]);
}

it("keeps a colleague's conflicting change until the user decides, and sends the rest", async () => {
  const id = await post(CUSTOMERS, { shopSignName: '昆仑酒店', customerStatus: '待跟进', contactPhone: '1' });
  await app.getLocalCustomer(id);
  loseSignal();
  const visit = { content: '见到老板', visitType: '实地拜访' };
  await app.saveVisit({ customerId: id, visitId: null, visit, changes: { status: '有意向', phone: '2' } });
  await colleague.put(`${CUSTOMERS}/${id}`, { customerStatus: '我方已签约' });
  await sendAfter(60);
  expect(told).toEqual(['客户状态后来已改为 我方已签约']);
  expect(await there(`${CUSTOMERS}/${id}`)).toMatchObject({
    customerStatus: '我方已签约',
    contactPhone: '2',
  });
  expect(await app.getLocalVisits(id)).toMatchObject([visit]);
  expect(await app.getLocalCustomer(id)).toMatchObject({ status: '我方已签约', _refused: told[0] });

  await start();
  const [conflict, ...others] = await waiting();
  expect(others).toEqual([]);
  expect(app.conflictingValues(conflict!.parts[0]!)).toBe('客户状态 有意向');
  // The user decides about the value that was reported. If somebody changes it once more, that is reported,
  // too.
  await colleague.put(`${CUSTOMERS}/${id}`, { customerStatus: '到期未续约' });
  await expect(app.sendAgain(app.pendingCustomers, conflict!.key)).rejects.toThrow(
    '客户状态后来已改为 到期未续约',
  );
  await app.sendAgain(app.pendingCustomers, conflict!.key);
  expect(await there(`${CUSTOMERS}/${id}`)).toMatchObject({ customerStatus: '有意向' });
  expect(await waiting()).toEqual([]);
});

it('holds back all price fields on a conflict, but still sends the status and last note', async () => {
  const id = await post(LEADS, {
    name: '天山餐厅',
    fixed_price: 0.4,
    customer_status: '待跟进',
    visibility: 'group',
  });
  await app.getLocalOutcallCustomer(id);
  loseSignal();
  const price = { price_mode: '峰平谷', fixed_price: null, peak_price: 0.6 };
  await app.updateLocalOutcallCustomer(id, { ...price, customer_status: '有意向', last_note: '谈价' });
  await colleague.put(`${LEADS}/${id}`, { fixed_price: 0.35, last_note: '未接' });
  await sendAfter(60);
  expect(told).toEqual(['固定价后来已改为 0.35']);
  const lead = await there(`${LEADS}/${id}`);
  expect(lead).toMatchObject({
    priceMode: '固定价',
    fixedPrice: 0.35,
    customerStatus: '有意向',
    lastNote: '谈价',
  });
  expect(lead.peakPrice).toBeUndefined();
  await app.pendingLeads.drop(({ refused }) => refused !== undefined);
  expect(await waiting()).toEqual([]);
});

it("shows a colleague's note on a lead instead of the user's conflicting one", async () => {
  const id = await post(LEADS, { name: '天山餐厅', visibility: 'group' });
  await app.getLocalOutcallCustomer(id);
  loseSignal();
  await app.updateLocalOutcallCustomer(id, { last_note: '没人接', remark: '没人接' });
  const theirs = { last_note: '老板同意，周三签', remark: '老板同意，周三签' };
  await colleague.put(`${LEADS}/${id}`, theirs);
  await sendAfter(5);
  expect(told).toEqual(['备注后来已改为 老板同意，周三签']);
  expect(await app.getLocalOutcallCustomer(id)).toMatchObject(theirs);
  const [conflict] = await waiting();
  await app.sendAgain(app.pendingLeads, conflict!.key);
  expect(await there(`${LEADS}/${id}`)).toMatchObject({ lastNote: '没人接', remark: '没人接' });
});

it("merges pending tag changes into the lead's current tags", async () => {
  const id = await post(LEADS, { name: '天山餐厅', followUpTag: '["已报价","待报价"]', visibility: 'group' });
  await app.getLocalOutcallCustomer(id);
  loseSignal();
  await app.updateLocalOutcallCustomer(id, { follow_up_tag: '["已报价","已加微信"]' });
  await colleague.put(`${LEADS}/${id}`, { followUpTag: '["已报价","待报价","重点跟进"]' });
  await sendAfter(60);
  expect([told, await waiting()]).toEqual([[], []]);
  expect((await there(`${LEADS}/${id}`)).followUpTag).toBe('["已报价","重点跟进","已加微信"]');
});

it("a second offline change doesn't overwrite a colleague's value hidden by the first", async () => {
  const id = await post(CUSTOMERS, { shopSignName: '店', contactPhone: '1' });
  await app.getLocalCustomer(id);
  loseSignal();
  await app.updateLocalCustomer(id, { phone: '2' });
  await colleague.put(`${CUSTOMERS}/${id}`, { contactPhone: '3' });
  company.faults.clear();
  // The connection is back, but nothing is sent yet.
  expect(await app.getLocalCustomer(id)).toMatchObject({ phone: '2' });
  loseSignal();
  await app.updateLocalCustomer(id, { phone: '4' });
  await sendAfter(60);
  expect(await there(`${CUSTOMERS}/${id}`)).toMatchObject({ contactPhone: '3' });
  expect(await waiting()).toMatchObject([{ refused: '电话后来已改为 3', parts: [{ data: { phone: '4' } }] }]);
});

it("the user can overwrite a colleague's value after being told of the conflict", async () => {
  const id = await post(CUSTOMERS, { shopSignName: '店', contactPhone: '1', remark: '甲' });
  await app.getLocalCustomer(id);
  loseSignal();
  await app.updateLocalCustomer(id, { phone: '2', remark: '乙' });
  await colleague.put(`${CUSTOMERS}/${id}`, { remark: '丙' });
  vi.setSystemTime(Date.now() + 300_000);
  company.faults.clear();
  company.faults.refuse(({ method }) => method === 'PUT');
  await app.sendWaiting([app.pendingCustomers]);
  expect(told).toEqual(['备注后来已改为 丙']);
  expect(await app.getLocalCustomer(id)).toMatchObject({ phone: '2', remark: '丙' });
  await app.updateLocalCustomer(id, { remark: '丁' });
  await sendAfter(5);
  expect(await there(`${CUSTOMERS}/${id}`)).toMatchObject({ contactPhone: '2', remark: '丁' });
  expect(await waiting()).toEqual([]);
});

/** By kind of field: the stored value, and the one that is typed. */
const VALUES: Record<string, [unknown, unknown]> = {
  text: ['甲', ' 乙 '],
  day: ['2026-01-05', '2026-02-06T08:00:00.000Z'],
  time: ['10:30', '11:00'],
  price: ['0.40', 0.5],
  amount: [100, '200'],
  position: [43.8, '43.90'],
  flag: [true, false],
};
const entered = customerFields.filter(
  ([name]) => !['site_photos', 'owner_user_id', 'created_by'].includes(name),
);
const customerWith = (at: 0 | 1) =>
  Object.fromEntries(entered.map(([name, { kind = 'text' }]) => [name, VALUES[kind]![at]]));

it.each(['saved offline', 'a lost answer', 'an app restart', 'all fields cleared'])(
  "finds no conflict in the user's own change, however the backend formats it: %s",
  async (way) => {
    const { id } = await app.addLocalCustomer(customerWith(0));
    const lead = await post(LEADS, { name: '线索', fixed_price: '0.40', follow_up_tag: '[]', phone: '1' });
    await app.getLocalOutcallCustomer(lead);
    if (way === 'a lost answer') company.faults.dropAnswer(({ method }) => method === 'PUT', 2);
    else loseSignal();
    const changes = customerWith(1);
    const cleared = Object.fromEntries(Object.keys(changes).map((name) => [name, null]));
    await app.updateLocalCustomer(
      id,
      way === 'all fields cleared' ? { ...cleared, shop_sign_name: '店' } : changes,
    );
    const leadChanges = {
      entry_status: '',
      fixed_price: 0.5,
      follow_up_tag: '["重点跟进"]',
      address: '解放路',
    };
    await app.updateLocalOutcallCustomer(lead, leadChanges);
    if (way === 'an app restart') {
      await start();
      // Now only the queue has the customer's data.
      await app.updateLocalCustomer(id, { department: '采购部' });
    }
    await sendAfter(2);
    expect([told, await waiting()]).toEqual([[], []]);
  },
);

it('finds no conflict with values this phone sent or a position found for its address', async () => {
  const id = await post(CUSTOMERS, { shopSignName: '店', address: '解放路', lat: 39.1, lng: 75.9 });
  await app.getLocalCustomer(id);
  loseSignal();
  await app.updateLocalCustomer(id, { status: '有意向', address: '人民路', latitude: null, longitude: null });
  await app.updateLocalCustomer(id, { status: '我方已签约' });
  company.faults.clear();
  // The first change arrives, then the connection is lost again.
  company.faults.refuse(({ method, body }) => method === 'PUT' && JSON.stringify(body).includes('签约'));
  await app.sendWaiting([app.pendingCustomers]);
  company.faults.clear();
  await app.placeLocalCustomer(id, { latitude: 39.4, longitude: 76 });
  await sendAfter(5);
  expect([told, await waiting()]).toEqual([[], []]);
  expect(await there(`${CUSTOMERS}/${id}`)).toMatchObject({ customerStatus: '我方已签约', lat: 39.4 });
});

it('sends a change within a minute without checking for conflicts first', async () => {
  const id = await post(CUSTOMERS, { shopSignName: '店' });
  await app.getLocalCustomer(id);
  loseSignal();
  await app.updateLocalCustomer(id, { phone: '138' });
  company.faults.clear();
  const before = company.requests.length;
  await sendAfter(0.5);
  expect(company.requests.slice(before).map(({ method }) => method)).toEqual(['PUT']);
});
