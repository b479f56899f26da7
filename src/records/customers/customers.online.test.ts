import { beforeEach, describe, expect, it, vi } from 'vitest';

import { clearNetSession } from '@/core/session/netToken';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import type { CustomerFile } from '@/records/base/types';
import {
  changeCustomerFiles,
  getCustomerBills,
  saveCustomerBills,
  uploadSitePhotosToServer,
} from '@/records/files/customerFiles';

import {
  addLocalCustomer,
  batchDeleteLocalCustomers,
  deleteLocalCustomer,
  getLocalCustomer,
  getLocalCustomerById,
  getLocalCustomers,
  readLocalCustomersRaw,
  saveDraftCustomer,
  updateLocalCustomer,
} from './index';
import { flushPendingCustomerOps, getPendingCount, getPendingOps } from './pendingQueue';
import {
  addLocalVisit,
  deleteLocalVisit,
  getAllLocalVisitsCached,
  getLocalVisits,
  updateLocalVisit,
} from './visits';

const company = await companyForTests({ seed: true });
const SALESMAN = '13900000005';
const OTHER = '13900000006';

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, SALESMAN);
});

let names = 0;
const newName = () => `网络客户 ${++names}`;
/** What the backend holds under a shop sign. */
const onBackend = async (name: string) => {
  const { data } = await company.as(SALESMAN).get(`/api/v1/customers?keyword=${encodeURIComponent(name)}`);
  return data.list as Record<string, unknown>[];
};
const entriesOf = async (id: unknown) =>
  (await company.as(SALESMAN).get(`/api/v1/customer-timeline?customer_id=${id}`)).data as Record<
    string,
    unknown
  >[];

const JPEG = new Uint8Array([
  0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0,
]);
const bill = (name: string): CustomerFile => ({
  id: name,
  customer_id: '',
  file_name: `${name}.jpg`,
  file_uri: `file:///cache/${name}.jpg`,
  file_type: 'image',
  file_size: 20,
  created_at: '2026-03-01T00:00:00.000Z',
});
const withPicture = async (name: string) => {
  await writeBytes(`file:///cache/${name}.jpg`, JPEG);
  return `file:///cache/${name}.jpg`;
};

describe('with the network', () => {
  it('an update sends only what it names', async () => {
    const name = newName();
    const { id } = await addLocalCustomer({
      shop_sign_name: name,
      status: '我方已签约',
      phone: '138',
      source: '转介绍',
    });
    await updateLocalCustomer(id, {
      last_visit_at: '2026-03-01T12:00:00.000Z',
      phone: '',
      address: '解放路',
    });
    expect(await onBackend(name)).toMatchObject([
      { customerStatus: '我方已签约', source: '转介绍', contactPhone: null, address: '解放路' },
    ]);
  });

  it('a refused batch says so, also with drafts among the ids', async () => {
    await saveDraftCustomer({ shop_sign_name: newName() });
    const [draft] = await readLocalCustomersRaw();
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    await expect(batchDeleteLocalCustomers([id, draft!.id, 'unknown'])).rejects.toThrow(
      '已删除 2 条，1 条无权限或不存在',
    );
    await expect(batchDeleteLocalCustomers(['unknown'])).rejects.toThrow('删除失败：1 条无权限或不存在');
  });

  it('a draft becomes a customer; without network it stays', async () => {
    const name = newName();
    await saveDraftCustomer({ shop_sign_name: name });
    const [draft] = await readLocalCustomersRaw();
    await company.offline();
    const completed = { ...draft, status: '有意向', isDraft: false };
    await expect(updateLocalCustomer(draft!.id, completed)).rejects.toThrow('网络请求失败');
    expect(await getLocalCustomerById(draft!.id)).toMatchObject({ shop_sign_name: name });
    await company.online();
    const customer = await updateLocalCustomer(draft!.id, completed);
    expect(await onBackend(name)).toMatchObject([{ id: customer!.id, customerStatus: '有意向' }]);
    expect(await readLocalCustomersRaw()).toEqual([]);
  });

  it('a draft whose completion was not answered becomes one customer, with what was changed since', async () => {
    const name = newName();
    await saveDraftCustomer({ shop_sign_name: name });
    const [draft] = await readLocalCustomersRaw();
    const completed = { ...draft, status: '有意向', isDraft: false };
    company.faults.dropAnswer('POST /api/v1/customers', 1);
    await expect(updateLocalCustomer(draft!.id, completed)).rejects.toThrow('网络请求失败');
    const customer = await updateLocalCustomer(draft!.id, { ...completed, address: '解放路' });
    expect(await onBackend(name)).toMatchObject([{ id: customer!.id, address: '解放路' }]);
    expect(await readLocalCustomersRaw()).toEqual([]);
  });

  it('a draft of an existing customer changes that customer', async () => {
    const name = newName();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await saveDraftCustomer({ id, shop_sign_name: name, address: 'a' });
    await saveDraftCustomer({ shop_sign_name: name, address: 'another customer of that name' });
    await saveDraftCustomer({ id, shop_sign_name: name, address: '解放路' });
    const [draft, other] = await readLocalCustomersRaw();
    expect(draft).toMatchObject({ id: expect.stringMatching(/^draft_/), draft_of: id, address: '解放路' });
    expect(other).not.toHaveProperty('draft_of');
    expect(await updateLocalCustomer(draft!.id, { address: '人民路' })).toMatchObject({
      id,
      address: '人民路',
    });
    expect(await onBackend(name)).toHaveLength(1);
    expect(await readLocalCustomersRaw()).toEqual([other]);
  });
});

describe('without the network', () => {
  it('a customer is created, changed, visited and given files, and all of it arrives once', async () => {
    const name = newName();
    await withPicture('bill');
    const photo = await withPicture('photo');
    await company.offline();

    const made = await addLocalCustomer({ shop_sign_name: name, phone: '13800138000', site_photos: [photo] });
    expect(made).toMatchObject({
      id: expect.stringMatching(/^pending_\d+_[0-9a-z]{9}$/),
      _pendingSync: true,
    });
    await updateLocalCustomer(made.id, { status: '有意向', address: '解放路' });
    const visit = await addLocalVisit(made.id, {
      visitType: '实地拜访',
      visitDate: '2026-03-01',
      content: '初访',
    });
    const gone = await addLocalVisit(made.id, {
      visitType: '电话拜访',
      visitDate: '2026-03-01',
      content: '误记',
    });
    await updateLocalVisit(visit, { content: '初访，已报价' });
    await deleteLocalVisit(made.id, gone);
    await saveCustomerBills(made.id, [bill('bill')]);
    const { addresses, failed } = await uploadSitePhotosToServer(made.id, [photo]);
    expect(failed).toEqual([]);
    await updateLocalCustomer(made.id, { site_photos: addresses });

    expect(await getLocalCustomer(made.id)).toMatchObject({ phone: '13800138000', status: '有意向' });
    expect(await getLocalCustomers()).toMatchObject([{ id: made.id, address: '解放路', _pendingSync: true }]);
    expect(await getLocalVisits(made.id)).toMatchObject([{ content: '初访，已报价' }]);
    expect(await getCustomerBills(made.id)).toMatchObject([{ file_name: 'bill.jpg' }]);
    expect(storedEntries.get('pending_customer_ops')).not.toContain('13800138000');
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 0, failed: 1 });

    await company.online();
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await flushPendingCustomerOps()).toEqual({ total: 0, done: 0, failed: 0 });
    const [customer, ...more] = await onBackend(name);
    expect(more).toEqual([]);
    expect(customer).toMatchObject({
      customerStatus: '有意向',
      address: '解放路',
      contactPhone: '13800138000',
    });
    expect(customer!.sitePhotos).toEqual([expect.stringContaining('/uploads/')]);
    expect(await entriesOf(customer!.id)).toMatchObject([{ content: '初访，已报价' }]);

    // The screens still hold the first id.
    expect(await getLocalCustomer(made.id)).toMatchObject({ id: customer!.id });
    expect(await getCustomerBills(made.id)).toMatchObject([{ file_name: 'bill.jpg' }]);
    await updateLocalVisit(visit, { content: '复核' });
    expect(await entriesOf(customer!.id)).toMatchObject([{ content: '复核' }]);
    await deleteLocalCustomer(made.id);
    expect(await onBackend(name)).toEqual([]);
  });

  it('lists tell of the visits that were read before and of those that wait, the newest first', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    await addLocalVisit(id, { content: '联网时' });
    const before = await getAllLocalVisitsCached();
    await company.offline();
    const made = await addLocalCustomer({ shop_sign_name: newName() });
    for (const content of ['断网时', '又一次']) await addLocalVisit(made.id, { content });
    const contents = (await getAllLocalVisitsCached()).map(({ content }) => content);
    await company.online();
    expect(contents).toEqual(['又一次', '断网时', ...before.map(({ content }) => content)]);
    expect(contents).toContain('联网时');
  });

  it('a change made while its customer is on its way follows it', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name, phone: '138' });
    await company.online();
    const release = company.faults.hold('POST /api/v1/customers');
    const flush = flushPendingCustomerOps();
    await vi.waitFor(() =>
      expect(company.requests.at(-1)).toMatchObject({ method: 'POST', path: '/api/v1/customers' }),
    );
    await updateLocalCustomer(id, { phone: '139' });
    await addLocalVisit(id, { visitType: '实地拜访', content: '途中' });
    release();
    expect(await flush).toEqual({ total: 1, done: 1, failed: 0 });
    const [customer] = await onBackend(name);
    expect(customer).toMatchObject({ contactPhone: '139' });
    expect(await entriesOf(customer!.id)).toMatchObject([{ content: '途中' }]);
  });

  it.each(['the save', 'a replay'])(
    'a customer that arrived with %s unanswered is made once',
    async (when) => {
      const name = newName();
      const CREATE = 'POST /api/v1/customers';
      if (when === 'a replay') company.faults.refuse(CREATE, 1);
      company.faults.dropAnswer(CREATE, 1);
      const { id } = await addLocalCustomer({
        shop_sign_name: name,
        phone: '13800138000',
        notes: ' 下午在 ',
        latitude: 39.47,
        needs_green_power: false,
        created_by: '小王',
      });
      if (when === 'a replay') {
        await updateLocalCustomer(id, { address: '解放路', notes: '' });
        await flushPendingCustomerOps();
      }
      await updateLocalCustomer(id, { phone: '139' });
      await addLocalVisit(id, { content: '初访' });
      expect(storedEntries.get('pending_customer_ops')).not.toContain('13800138000');

      company.faults.refuse('GET /api/v1/customers', 1);
      expect(await flushPendingCustomerOps()).toMatchObject({ failed: 1 });
      expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
      const customers = await onBackend(name);
      expect(customers).toMatchObject([{ contactPhone: '139' }]);
      expect(await entriesOf(customers[0]!.id)).toMatchObject([{ content: '初访' }]);
    },
  );

  const post = (phone: string, body: object) => company.as(phone).post('/api/v1/customers', body);
  it.each<[string, (body: { shopSignName: string; source: string }) => Promise<unknown>]>([
    ["a colleague's", (body) => post(OTHER, body)],
    ['one with a telephone number', (body) => post(SALESMAN, { ...body, contactPhone: '138' })],
    ['one saved here just before', (body) => addLocalCustomer(body)],
    [
      'one that waits before it',
      (body) => (company.faults.dropAnswer('POST /api/v1/customers', 1), addLocalCustomer(body)),
    ],
    [
      'an older one',
      async (body) => {
        company.clock.advance(-3_600_000);
        await post(SALESMAN, body);
        company.clock.advance(3_600_000);
      },
    ],
  ])('a customer that did not arrive is not taken for its namesake: %s', async (_, makeNamesake) => {
    const body = { shopSignName: newName(), source: '录入' };
    await makeNamesake(body);
    company.faults.refuse('POST /api/v1/customers', 1);
    await addLocalCustomer(body);
    await flushPendingCustomerOps();
    expect(await onBackend(body.shopSignName)).toHaveLength(2);
  });

  it('a step that fails stays without its customer, and one whose answer was lost is not repeated', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await addLocalVisit(id, { visitType: '实地拜访', content: '甲' });
    await addLocalVisit(id, { visitType: '实地拜访', content: '乙' });
    await company.online();
    company.faults.dropAnswer('POST /api/v1/customer-timeline', 1);
    company.faults.refuse('POST /api/v1/customer-timeline', 1);
    expect(await flushPendingCustomerOps()).toEqual({ total: 2, done: 1, failed: 1 });
    const [customer] = await onBackend(name);
    expect(await getPendingOps()).toMatchObject([{ op: 'update', id: customer!.id, tries: 1 }]);
    expect(await getLocalVisits(id)).toHaveLength(3);
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect((await entriesOf(customer!.id)).map(({ content }) => content).sort()).toEqual(['乙', '甲']);
    expect(await onBackend(name)).toHaveLength(1);
  });

  it('updates join, show as saved, and never arrive after a newer one', async () => {
    const name = newName();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await company.offline();
    await updateLocalCustomer(id, { status: '有意向', phone: '138' });
    expect(await updateLocalCustomer(id, { address: '解放路' })).toMatchObject({ id, _pendingSync: true });
    expect(await getPendingOps()).toMatchObject([
      { payload: { customerStatus: '有意向', contactPhone: '138', address: '解放路' }, tries: 0 },
    ]);
    await company.online();
    expect(await getLocalCustomer(id)).toMatchObject({
      status: '有意向',
      address: '解放路',
      _pendingSync: true,
    });
    expect((await getLocalCustomers()).find((customer) => customer.id === id)).toMatchObject({
      status: '有意向',
    });
    await updateLocalCustomer(id, { status: '无意向' });
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await onBackend(name)).toMatchObject([
      { customerStatus: '无意向', address: '解放路', contactPhone: '138' },
    ]);
  });

  it('a customer that was deleted before it was sent is never made', async () => {
    const name = newName();
    await company.offline();
    const first = await addLocalCustomer({ shop_sign_name: name });
    const second = await addLocalCustomer({ shop_sign_name: name });
    expect(await deleteLocalCustomer(first.id)).toBe(true);
    expect(await batchDeleteLocalCustomers([second.id])).toBe(1);
    await company.online();
    expect(await flushPendingCustomerOps()).toEqual({ total: 0, done: 0, failed: 0 });
    expect(await onBackend(name)).toEqual([]);
    await expect(updateLocalCustomer(first.id, { phone: '1' })).rejects.toThrow('未找到该客户数据');
  });

  it('a queue that cannot be read is not taken for an empty one', async () => {
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    const visit = await addLocalVisit(id, { visitType: '实地拜访', content: '初访' });
    await withPicture('bill');
    await saveCustomerBills(id, [bill('bill')]);
    const works = [
      () => deleteLocalCustomer(id),
      () => deleteLocalVisit(id, visit),
      () => updateLocalVisit(visit, { content: '改' }),
      () => changeCustomerFiles(id, 'bill', { added: [bill('second')] }),
    ];
    for (const work of works) {
      keyValueFaults.fail = (operation, key) => {
        if (operation !== 'get' || key !== 'pending_customer_ops') return false;
        keyValueFaults.fail = null;
        return true;
      };
      await expect(work()).rejects.toThrow();
    }
    expect(await getLocalVisits(id)).toMatchObject([{ content: '初访' }]);
    expect(await getCustomerBills(id)).toHaveLength(1);
    await company.online();
  });

  it('a draft of a customer that is not made yet finds it later', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await saveDraftCustomer({ id, shop_sign_name: name, address: '解放路' });
    const idsShown = async () => (await getLocalCustomers()).map((customer) => customer.id.split('_')[0]);
    expect(await idsShown()).toEqual(['draft', 'pending']);
    await company.online();
    expect((await idsShown()).slice(0, 2)).toEqual(['pending', 'draft']);
    await flushPendingCustomerOps();
    const [draft] = await readLocalCustomersRaw();
    expect(draft!.draft_of).toBe((await onBackend(name))[0]!.id);
  });

  it("another account's changes wait for their own", async () => {
    const name = newName();
    await company.offline();
    await addLocalCustomer({ shop_sign_name: name });
    await company.online();
    await clearNetSession();
    await signInOnPhone(company, OTHER);
    expect(await getPendingCount()).toBe(0);
    expect(await flushPendingCustomerOps()).toEqual({ total: 0, done: 0, failed: 0 });
    await clearNetSession();
    await signInOnPhone(company, SALESMAN);
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await onBackend(name)).toMatchObject([{ ownerUserId: SALESMAN }]);
  });

  it('a change that the queue cannot keep is no success', async () => {
    await company.offline();
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'pending_customer_ops';
    await expect(addLocalCustomer({ shop_sign_name: newName() })).rejects.toThrow('store failure');
    keyValueFaults.fail = null;
    await company.online();
    expect(await getPendingCount()).toBe(0);
  });

  it('a text that could not be decrypted is never sent', async () => {
    const name = newName();
    await company.offline();
    await addLocalCustomer({ shop_sign_name: name, phone: '13800138000' });
    const damaged = storedEntries.get('pending_customer_ops')!.replaceAll(/enc:v1:\w{4}/g, 'enc:v1:0000');
    storedEntries.set('pending_customer_ops', damaged);
    await company.online();
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 0, failed: 1 });
    expect(await onBackend(name)).toEqual([]);
    await saveDraftCustomer({ shop_sign_name: name });
    const [draft] = await readLocalCustomersRaw();
    await expect(updateLocalCustomer(draft!.id, { ...draft, address: 'enc:v1:00:00' })).rejects.toThrow(
      '加密内容已无法读取，请重新填写',
    );
    expect(await readLocalCustomersRaw()).toHaveLength(1);
  });

  it('a visit whose answer was lost is not written twice when it is saved again', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    const visit = { visitType: '实地拜访', visitDate: '2026-03-01', content: '初访', images: ['data:a'] };
    company.faults.dropAnswer('POST /api/v1/customer-timeline', 1);
    await expect(addLocalVisit(id, visit)).rejects.toThrow('网络请求失败');
    const saved = await addLocalVisit(id, visit);
    expect(await entriesOf(id)).toMatchObject([{ id: saved }]);
    await addLocalVisit(id, visit);
    expect(await entriesOf(id)).toHaveLength(2);
    company.faults.refuse('DELETE /api/v1/customer-timeline', 1);
    await expect(deleteLocalVisit(id, saved)).rejects.toThrow('网络请求失败');
  });

  it('visits that read the same are told apart when they are saved again', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    const call = { visitType: '电话拜访', visitDate: '2026-03-01', content: '未接' };
    const other = { ...call, content: '报价' };
    await addLocalVisit(id, call);
    company.faults.refuse('POST /api/v1/customer-timeline', 1);
    await expect(addLocalVisit(id, call)).rejects.toThrow('网络请求失败');
    company.faults.dropAnswer('POST /api/v1/customer-timeline', 1);
    await expect(addLocalVisit(id, other)).rejects.toThrow('网络请求失败');
    await addLocalVisit(id, call);
    await addLocalVisit(id, other);
    expect((await entriesOf(id)).map(({ content }) => content).sort()).toEqual(['报价', '未接', '未接']);
  });

  it('a waiting visit that may have arrived is changed or deleted there', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    const changed = await addLocalVisit(id, { visitType: '实地拜访', content: '甲' });
    const deleted = await addLocalVisit(id, { visitType: '实地拜访', content: '乙' });
    await company.online();
    company.faults.dropAnswer('POST /api/v1/customer-timeline', 2);
    await flushPendingCustomerOps();
    await company.offline();
    await updateLocalVisit(changed, { content: '丙' });
    await deleteLocalVisit(id, deleted);
    expect(await getLocalVisits(id)).toMatchObject([{ content: '丙' }]);
    await company.online();
    expect(await flushPendingCustomerOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await entriesOf((await onBackend(name))[0]!.id)).toMatchObject([{ content: '丙' }]);
  });

  it('a customer that was made while the queue could not be written is deleted there', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await company.online();
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'pending_customer_ops';
    await flushPendingCustomerOps();
    keyValueFaults.fail = null;
    expect(await onBackend(name)).toHaveLength(1);
    await deleteLocalCustomer(id);
    expect(await onBackend(name)).toEqual([]);
  });
});
