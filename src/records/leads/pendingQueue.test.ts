import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { companyForTests, eventually, restartApp, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { isNetworkError, onSent } from '@/records/queue';

import {
  addLocalOutcallCustomer,
  deleteLocalOutcallCustomer,
  flushPendingLeadOps,
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
  getPendingLeadCount,
  pendingLeads,
  updateLocalOutcallCustomer,
  updateLocalOutcallCustomers,
} from '.';

const company = await companyForTests();
const SALESMAN = '13900000005';
/** Isn't allowed to delete leads; sees those that her colleague shares with the group. */
const COLLEAGUE = '13900000006';
const LEADS = '/api/v1/leads';
const anyLead = new RegExp(`^PUT ${LEADS}/`);

type Fields = Record<string, unknown>;
const onBackend = async () => (await company.as(SALESMAN).get(`${LEADS}?pageSize=500`)).data.list as Fields[];
const writesSince = (count: number) =>
  company.requests.slice(count).flatMap(({ method, path }) => (method === 'GET' ? [] : `${method} ${path}`));
const told: string[] = [];
onSent((refused) => void told.push(...refused.map(({ name, reason }) => `${name}：${reason}`)));

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  company.db.run('DELETE FROM leads');
  told.length = 0;
  await signInOnPhone(company, SALESMAN);
});

it.each([
  [new Error('Connection TIMEOUT'), true],
  [new Error('网络请求失败，请检查后端服务是否已启动'), true],
  ['socket hang up', true],
  [new Error('更新客户失败'), false],
  [null, false],
])('%s is treated as a network error: %s', (error, expected) => {
  expect(isNetworkError(error)).toBe(expected);
});

describe('a new lead that got no answer from the backend', () => {
  const lead = { name: '甲', phone: '138', customer_status: '有意向', visibility: 'group' } as const;

  it("is not created again after a restart and keeps a colleague's changes", async () => {
    company.faults.dropAnswer(`POST ${LEADS}`, 1);
    expect(await addLocalOutcallCustomer(lead)).toMatchObject({ isWaiting: true });
    const [made] = await onBackend();
    await company.as(COLLEAGUE).put(`${LEADS}/${made!.id}`, { phone: '139', customer_status: '无意向' });
    const [waiting] = await getLocalOutcallCustomers();
    await company.offline();
    await updateLocalOutcallCustomer(waiting!.id, { address: '解放路' });
    await company.online();

    await restartApp();
    const app = await import('.');
    expect(await app.getLocalOutcallCustomer(waiting!.id)).toMatchObject({ phone: '138', address: '解放路' });
    await app.flushPendingLeadOps();
    expect(await app.getPendingLeadCount()).toBe(0);
    expect(await onBackend()).toMatchObject([
      { id: made!.id, contactPhone: '139', customerStatus: '无意向', address: '解放路' },
    ]);
  });

  it('is created with all its fields if the request never arrived', async () => {
    company.faults.refuse(`POST ${LEADS}`, 1);
    await addLocalOutcallCustomer(lead);
    await flushPendingLeadOps();
    expect(await onBackend()).toMatchObject([
      { shopSignName: '甲', contactPhone: '138', customerStatus: '有意向', visibility: 'group' },
    ]);
  });

  it('is listed once, next to another lead of the same name', async () => {
    await company.as(SALESMAN).post(LEADS, { name: '甲', phone: '139' });
    company.faults.dropAnswer(`POST ${LEADS}`, 1);
    await addLocalOutcallCustomer(lead);
    expect((await getLocalOutcallCustomers()).map(({ phone }) => phone)).toEqual(['138', '139']);
  });

  it('disappears at once when deleted, and later from the backend', async () => {
    await company.as(SALESMAN).post(LEADS, { name: '甲', phone: '138' });
    company.faults.dropAnswer(`POST ${LEADS}`, 1);
    await addLocalOutcallCustomer({ ...lead, name: '乙' });
    const [waiting] = await getLocalOutcallCustomers();
    await deleteLocalOutcallCustomer(waiting!.id);
    expect(await getLocalOutcallCustomers()).toMatchObject([{ name: '甲' }]);
    await flushPendingLeadOps();
    expect(await onBackend()).toMatchObject([{ shopSignName: '甲' }]);
  });

  it('reappears with a message when the backend refuses to delete it', async () => {
    await signInOnPhone(company, COLLEAGUE);
    company.faults.dropAnswer(`POST ${LEADS}`, 1);
    await addLocalOutcallCustomer(lead);
    await deleteLocalOutcallCustomer((await getLocalOutcallCustomers())[0]!.id);
    await flushPendingLeadOps();
    expect(told).toEqual([expect.stringContaining('甲：没有权限')]);
    expect(await getLocalOutcallCustomers()).toMatchObject([{ name: '甲' }]);
  });

  it('is never sent if it is deleted before it arrived', async () => {
    company.faults.refuse(`POST ${LEADS}`, 1);
    await addLocalOutcallCustomer(lead);
    await deleteLocalOutcallCustomer((await getLocalOutcallCustomers())[0]!.id);
    const before = company.requests.length;
    await flushPendingLeadOps();
    expect(writesSince(before)).toEqual([]);
    expect(await getPendingLeadCount()).toBe(0);
  });
});

it("an unsent change doesn't overwrite a colleague's newer one made on the same phone", async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { data } = await company.as(SALESMAN).post(LEADS, { name: '甲', phone: '1', visibility: 'group' });
  await getLocalOutcallCustomer(data.id);
  await company.offline();
  await updateLocalOutcallCustomer(data.id, { phone: '2' });
  await company.online();
  await signInOnPhone(company, COLLEAGUE);
  await updateLocalOutcallCustomer(data.id, { phone: '3' });
  vi.setSystemTime(Date.now() + 300_000);
  await signInOnPhone(company, SALESMAN);
  await flushPendingLeadOps();
  expect(told).toEqual([expect.stringContaining('后来已改为 3')]);
  expect(await onBackend()).toMatchObject([{ contactPhone: '3' }]);
});

describe('when the backend refuses a lead', () => {
  it('keeps nothing pending while the form is open, and the next save succeeds', async () => {
    company.faults.answer(`POST ${LEADS}`, 400, { code: 400, msg: '名称太长' }, 1);
    await expect(addLocalOutcallCustomer({ name: '甲' })).rejects.toThrow('名称太长');
    expect(await getLocalOutcallCustomers()).toEqual([]);
    await addLocalOutcallCustomer({ name: '甲' });
    const { id } = (await getLocalOutcallCustomers())[0]!;
    company.faults.answer(anyLead, 400, { code: 400, msg: '不行' }, 1);
    await expect(updateLocalOutcallCustomer(id, { phone: '1' })).rejects.toThrow('不行');
    expect(await getPendingLeadCount()).toBe(0);
    expect(told).toEqual([]);
  });

  it("reports a refused change once, doesn't retry it, and replaces it with the next save", async () => {
    await addLocalOutcallCustomer({ name: '甲', phone: '1' });
    const { id } = (await getLocalOutcallCustomers())[0]!;
    await company.offline();
    await updateLocalOutcallCustomer(id, { phone: '2' });
    await company.online();
    company.faults.answer(anyLead, 400, { code: 400, msg: '不行' }, 1);
    for (let run = 0; run < 2; run++) await flushPendingLeadOps();
    expect(told).toEqual(['甲：不行']);
    expect(await getLocalOutcallCustomer(id)).toMatchObject({ phone: '1', _refused: '不行' });

    await updateLocalOutcallCustomer(id, { phone: '3' });
    expect(await getLocalOutcallCustomer(id)).not.toHaveProperty('_refused');
    expect(await onBackend()).toMatchObject([{ contactPhone: '3' }]);
  });

  it.each([
    ['its data is corrected', { phone: '138' }],
    ['it is saved again unchanged', { phone: undefined }],
  ])('keeps a refused new lead listed with its pending changes until %s', async (_, changes) => {
    await company.offline();
    await addLocalOutcallCustomer({ name: '甲', phone: '一' });
    const { id } = (await getLocalOutcallCustomers())[0]!;
    await updateLocalOutcallCustomer(id, { address: '解放路', last_note: '月底', followup_notes: '再谈' });
    for (const text of ['甲', '一', '解放路', '月底', '再谈'])
      expect(storedEntries.get('pending_lead_ops')).not.toContain(text);
    await company.online();
    company.faults.answer(`POST ${LEADS}`, 400, { code: 400, msg: '号码无效' }, 1);
    await flushPendingLeadOps();
    expect(await getLocalOutcallCustomers()).toMatchObject([{ id, name: '甲', _refused: '号码无效' }]);
    expect(await getPendingLeadCount()).toBe(0);
    await updateLocalOutcallCustomer(id, changes);
    expect(await onBackend()).toMatchObject([{ contactPhone: changes.phone ?? '一', address: '解放路' }]);
    expect(await getPendingLeadCount()).toBe(0);
  });

  it('treats a gateway page or a server error as temporary and retries', async () => {
    await addLocalOutcallCustomer({ name: '甲' });
    const { id } = (await getLocalOutcallCustomers())[0]!;
    company.faults.answer(anyLead, 404, '<html>404</html>', 1);
    expect(await updateLocalOutcallCustomer(id, { phone: '1' })).toMatchObject({ isWaiting: true });
    company.faults.answer(anyLead, 500, { code: 500, msg: '出错了' }, 1);
    await flushPendingLeadOps();
    expect(await getPendingLeadCount()).toBe(1);
    await flushPendingLeadOps();
    expect(await onBackend()).toMatchObject([{ contactPhone: '1' }]);
  });
});

it('drops pending changes of a lead when its user deletes it', async () => {
  await addLocalOutcallCustomer({ name: '甲' });
  const { id } = (await getLocalOutcallCustomers())[0]!;
  company.faults.answer(anyLead, 502, '');
  await updateLocalOutcallCustomer(id, { phone: '1' });
  await deleteLocalOutcallCustomer(id);
  expect(await getPendingLeadCount()).toBe(0);
});

it('stores a hundred changed leads at once and returns within three seconds', async () => {
  const ids = Array.from({ length: 100 }, (_, at) => `lead-${at}`);
  for (const id of ids) {
    const row = { id, owner_id: SALESMAN, fields: { shopSignName: id }, created_at: 0, updated_at: 0 };
    company.db.insert('leads', row);
  }
  const release = company.faults.hold(anyLead);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const saving = updateLocalOutcallCustomers(new Map(ids.map((id) => [id, { region: '喀什市' }])));
    while (vi.getTimerCount() === 0) await new Promise((resolve) => setImmediate(resolve));
    expect(JSON.parse(storedEntries.get('pending_lead_ops')!)).toHaveLength(100);
    vi.advanceTimersByTime(3000);
    expect([...(await saving).values()].every(({ isWaiting }) => isWaiting)).toBe(true);
  } finally {
    vi.useRealTimers();
  }
  expect(await getLocalOutcallCustomer('lead-99')).toMatchObject({ region: '喀什市' });
  release();
  await eventually(async () => expect(await getPendingLeadCount()).toBe(0));
  expect((await onBackend()).every(({ region }) => region === '喀什市')).toBe(true);
});

it('sends a queue stored by the previous app version without duplicates', async () => {
  const createdAt = '2026-12-01T00:00:00.000Z';
  const create = (id: string, payload: Fields) => {
    const view = { ...payload, id, created_at: createdAt, updated_at: createdAt };
    return { op: 'create', id, payload, view, createdAt, tries: 1 };
  };
  // These leads reached the backend, but its answers were lost.
  const arrived = ['甲', '乙'].map((name) => ({ id: `pending_lead_${name}`, name, phone: '1' }));
  for (const lead of arrived) await company.as(SALESMAN).post(LEADS, { ...lead, visibility: 'group' });
  const [first, second] = (await onBackend()).sort((one) => (one.shopSignName === '甲' ? -1 : 1));
  await company.as(COLLEAGUE).put(`${LEADS}/${first!.id}`, { phone: '3' });
  const queue = [
    ...arrived.map((lead) => create(lead.id, lead)),
    create('pending_lead_丙', { id: 'outcall_1', name: '丙', visibility: 'self' }),
    { op: 'update', id: second!.id, payload: { region: '喀什市' }, createdAt, tries: 0 },
  ];
  storedEntries.set('pending_lead_ops', JSON.stringify(queue));
  await restartApp();
  const app = await import('.');
  expect(await app.getPendingLeadCount()).toBe(3);
  await app.flushPendingLeadOps();
  expect(
    (await onBackend()).map(({ id, contactPhone, region }) => [id, contactPhone, region]).sort(),
  ).toEqual(
    [
      [first!.id, '3', undefined],
      [second!.id, '1', '喀什市'],
    ].sort(),
  );
  expect(await app.getLocalOutcallCustomers()).toMatchObject([{ id: 'pending_lead_丙' }, {}, {}]);
});

it("creates no duplicate lead when the queue can't be saved after the request", async () => {
  keyValueFaults.fail = (operation, key) =>
    operation === 'set' && key === 'pending_lead_ops' && company.requests.at(-1)?.method === 'POST';
  await addLocalOutcallCustomer({ name: '甲' });
  keyValueFaults.fail = null;
  expect(await getLocalOutcallCustomers()).toHaveLength(1);
  await flushPendingLeadOps();
  expect(await getPendingLeadCount()).toBe(0);
  expect(await onBackend()).toHaveLength(1);
});

it('saves directly to the backend when the phone is full, without duplicate leads', async () => {
  const lead = { id: 'outcall_1', name: '甲', phone: '138' };
  keyValueFaults.fail = (operation) => operation === 'set';
  company.faults.dropAnswer(`POST ${LEADS}`, 1);
  await expect(addLocalOutcallCustomer(lead)).rejects.toThrow('网络请求失败');
  expect(await addLocalOutcallCustomer({ ...lead, phone: '139' })).toMatchObject({ isWaiting: false });
  const { id } = (await getLocalOutcallCustomers())[0]!;
  await updateLocalOutcallCustomer(id, { region: '喀什市' });
  expect(await onBackend()).toMatchObject([{ contactPhone: '139', region: '喀什市' }]);
});

it("sets a corrupt queue aside and never overwrites one that can't be read", async () => {
  storedEntries.set('pending_lead_ops', '{"torn');
  await company.offline();
  await addLocalOutcallCustomer({ name: '甲' });
  expect(storedEntries.get('pending_lead_ops_unreadable')).toBe('{"torn');
  keyValueFaults.fail = (operation, key) => operation === 'get' && key === 'pending_lead_ops';
  await expect(addLocalOutcallCustomer({ name: '乙' })).rejects.toThrow();
  keyValueFaults.fail = null;
  await company.online();
  expect(await pendingLeads.list()).toHaveLength(1);
});
