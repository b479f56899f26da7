import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { DAY_MS } from '@/core/lib/dateKeys';
import { clearNetSession } from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import type { CustomerFile } from '@/records/base/types';
import { changeCustomerFiles, getCustomerBills, saveCustomerBills } from '@/records/files/customerFiles';
import '@/records/files/photoParts';
import { presentId } from '@/records/queue';

import {
  addLocalCustomer,
  batchDeleteLocalCustomers,
  deleteLocalCustomer,
  getLocalCustomer,
  getLocalCustomers,
  readAllCustomers,
  readCustomerList,
  readLocalCustomersRaw,
  saveDraftCustomer,
  saveVisit,
  saveVisitedCustomer,
  submitCustomerSave,
  updateLocalCustomer,
} from './index';
import { flushPendingCustomerOps, getPendingCount, pendingCustomers } from './onBackend/pendingQueue';
import {
  addLocalVisit,
  deleteLocalVisit,
  getAllLocalVisitsCached,
  getLocalVisits,
  readCustomerVisits,
  updateLocalVisit,
} from './visits';

const company = await companyForTests({ seed: true });
const SALESMAN = '13900000005';
const OTHER = '13900000006';
const ADMIN = '13900000001';

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, SALESMAN);
});

afterEach(async () => {
  keyValueFaults.fail = null;
  storedEntries.delete('pending_customer_ops');
  await company.online().catch(() => undefined);
});

let names = 0;
const newName = () => `网络客户 ${++names}`;
/** Returns the backend's customers with this shop name. */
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
  it('an update sends only the fields it changes', async () => {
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

  it('reports how many deletions of a batch failed, even if it includes drafts', async () => {
    await saveDraftCustomer({ shop_sign_name: newName() });
    const [draft] = await readLocalCustomersRaw();
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    await expect(batchDeleteLocalCustomers([id, draft!.id, 'unknown'])).rejects.toThrow(
      '已删除 2 条，1 条无权限或不存在',
    );
    await expect(batchDeleteLocalCustomers(['unknown'])).rejects.toThrow('删除失败：1 条无权限或不存在');
  });

  it.each(['no network', 'a lost answer'])(
    'turns a completed draft into a single customer, even with %s',
    async (fault) => {
      const name = newName();
      await saveDraftCustomer({ shop_sign_name: name });
      const [draft] = await readLocalCustomersRaw();
      if (fault === 'no network') await company.offline();
      else company.faults.dropAnswer('POST /api/v1/customers', 1);
      const made = await updateLocalCustomer(draft!.id, { ...draft, status: '有意向', isDraft: false });
      await updateLocalCustomer(made!.id, { address: '解放路' });
      expect(
        (await getLocalCustomers()).filter(({ shop_sign_name }) => shop_sign_name === name),
      ).toMatchObject([{ status: '有意向', address: '解放路' }]);
      if (fault === 'no network') await company.online();
      await flushPendingCustomerOps();
      expect(await onBackend(name)).toMatchObject([{ address: '解放路', customerStatus: '有意向' }]);
      expect(await readLocalCustomersRaw()).toEqual([]);
    },
  );

  it('completing a draft of an existing customer updates that customer', async () => {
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

describe('without a reliable network', () => {
  it('sends a customer saved offline with its changes, visits and files exactly once', async () => {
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

    expect(await getLocalCustomer(made.id)).toMatchObject({ phone: '13800138000', status: '有意向' });
    expect(await getLocalCustomers()).toMatchObject([{ id: made.id, address: '解放路', _pendingSync: true }]);
    expect(await getLocalVisits(made.id)).toMatchObject([{ content: '初访，已报价' }]);
    expect(await getCustomerBills(made.id)).toMatchObject([{ file_name: 'bill.jpg' }]);
    expect(storedEntries.get('pending_customer_ops')).not.toContain('13800138000');
    expect(await flushPendingCustomerOps()).toMatchObject({ done: 0 });

    await company.online();
    expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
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

    // Screens still use the temporary id.
    expect(await getLocalCustomer(made.id)).toMatchObject({ id: customer!.id });
    expect(await getCustomerBills(made.id)).toMatchObject([{ file_name: 'bill.jpg' }]);
    await updateLocalVisit(visit, { content: '复核' });
    expect(await entriesOf(customer!.id)).toMatchObject([{ content: '复核' }]);
    await deleteLocalCustomer(made.id);
    expect(await onBackend(name)).toEqual([]);
  });

  it('lists cached visits together with pending ones, newest first', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    await addLocalVisit(id, { content: '联网时' });
    const before = await getAllLocalVisitsCached();
    await company.offline();
    const told = async () => (await getAllLocalVisitsCached()).map(({ content }) => content);
    const made = await saveVisitedCustomer(null, { shop_sign_name: newName() }, [{ content: '断网时' }]);
    const first = await told();
    const customerId = made!.customer.id;
    await saveVisit({ customerId, visitId: null, visit: { content: '又一次' }, changes: {} });
    const second = await told();
    await company.online();
    const earlier = before.map(({ content }) => content);
    expect([first, second]).toEqual([
      ['断网时', ...earlier],
      ['又一次', '断网时', ...earlier],
    ]);
    expect(earlier).toContain('联网时');
  });

  it("removes a deleted customer's visits from the lists immediately", async () => {
    const sent = await addLocalCustomer({ shop_sign_name: newName() });
    await addLocalVisit(sent.id, { content: '联网时的店' });
    const left = async () =>
      (await getAllLocalVisitsCached()).filter(({ content }) => content?.endsWith('时的店')).length;
    expect(await left()).toBe(1);
    await deleteLocalCustomer(sent.id);
    expect(await left()).toBe(0);
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    await addLocalVisit(id, { content: '断网时的店' });
    expect(await left()).toBe(1);
    await deleteLocalCustomer(id);
    expect(await left()).toBe(0);
  });

  it('sends a change and a visit that are added while their new customer is being sent', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name, phone: '138' });
    await company.online();
    const release = company.faults.hold('POST /api/v1/customers');
    const flush = flushPendingCustomerOps();
    await vi.waitFor(() =>
      expect(company.requests.at(-1)).toMatchObject({ method: 'POST', path: '/api/v1/customers' }),
    );
    const since = [
      updateLocalCustomer(id, { phone: '139' }),
      addLocalVisit(id, { visitType: '实地拜访', content: '途中' }),
    ];
    await vi.waitFor(async () => expect(await getPendingCount()).toBe(3));
    release();
    await Promise.all([flush, ...since]);
    const [customer] = await onBackend(name);
    expect(customer).toMatchObject({ contactPhone: '139' });
    expect(await entriesOf(customer!.id)).toMatchObject([{ content: '途中' }]);
  });

  it.each(['the save', 'a retry'])(
    'creates and shows a customer only once when the answer to %s is lost',
    async (when) => {
      const name = newName();
      const CREATE = 'POST /api/v1/customers';
      if (when === 'a retry') company.faults.refuse(CREATE, 1);
      company.faults.dropAnswer(CREATE, 1);
      const { id } = await addLocalCustomer({
        shop_sign_name: name,
        phone: '13800138000',
        notes: ' 下午在 ',
        latitude: 39.47,
        needs_green_power: false,
        created_by: '小王',
      });
      if (when === 'a retry') await flushPendingCustomerOps();
      const shown = (await getLocalCustomers()).filter((customer) => customer.shop_sign_name === name);
      expect(shown).toMatchObject([{ id, _pendingSync: true }]);
      await updateLocalCustomer(id, { phone: '139' });
      await addLocalVisit(id, { content: '初访' });
      const customers = await onBackend(name);
      expect(customers).toMatchObject([{ contactPhone: '139' }]);
      expect(await entriesOf(customers[0]!.id)).toMatchObject([{ content: '初访' }]);
      expect(await getPendingCount()).toBe(0);
    },
  );

  it('shows a customer in the lists as soon as it is found after a lost answer', async () => {
    const name = newName();
    const release = company.faults.hold('POST /api/v1/customers');
    company.faults.dropAnswer('POST /api/v1/customers', 1);
    const saving = addLocalCustomer({ shop_sign_name: name });
    // Loaded while the request is in flight, and cached for some seconds.
    await getLocalCustomers();
    release();
    await saving;
    await flushPendingCustomerOps();
    expect(await getPendingCount()).toBe(0);
    const shown = async () => (await getLocalCustomers()).filter((one) => one.shop_sign_name === name);
    expect(await shown()).toHaveLength(1);
    await company.offline();
    clearNetCustomersCache();
    expect(await shown()).toHaveLength(1);
  });

  const post = (phone: string, body: object) => company.as(phone).post('/api/v1/customers', body);
  it.each<[string, (body: { shopSignName: string; source: string }) => Promise<unknown>]>([
    ["a colleague's", (body) => post(OTHER, body)],
    ['one from another source', (body) => post(SALESMAN, { ...body, source: '转介绍' })],
    ['one saved on this phone just before', (body) => addLocalCustomer(body)],
    [
      'one that is still pending',
      (body) => (company.faults.dropAnswer('POST /api/v1/customers', 1), addLocalCustomer(body)),
    ],
    [
      'an older one',
      async (body) => {
        company.clock.advance(-2 * DAY_MS);
        await post(SALESMAN, body);
        company.clock.advance(2 * DAY_MS);
      },
    ],
  ])('retries a failed customer even if another one has the same name: %s', async (_, makeNamesake) => {
    const body = { shopSignName: newName(), source: '录入' };
    await makeNamesake(body);
    company.faults.refuse('POST /api/v1/customers', 1);
    await addLocalCustomer(body);
    await flushPendingCustomerOps();
    expect(await onBackend(body.shopSignName)).toHaveLength(2);
  });

  it('sends two identical visits once each and in order, despite a lost answer', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    const first = await addLocalVisit(id, { visitType: '实地拜访', content: '甲' });
    const second = await addLocalVisit(id, { visitType: '实地拜访', content: '甲' });
    await company.online();
    company.faults.dropAnswer('POST /api/v1/customer-timeline', 1);
    expect(await flushPendingCustomerOps()).toEqual({ total: 3, done: 1, failed: 2 });
    expect(await getLocalVisits(id)).toHaveLength(2);
    expect(await flushPendingCustomerOps()).toEqual({ total: 2, done: 2, failed: 0 });
    const entries = await entriesOf((await onBackend(name))[0]!.id);
    expect(entries.map((entry) => entry.id)).toEqual([second, first].map(presentId));
  });

  it('retries a save answered with HTTP 200 but a "too many requests" error', async () => {
    const name = newName();
    const busy = () => company.faults.answer(/ .*customers/, 200, { code: 429, msg: '操作太频繁' }, 1);
    busy();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await flushPendingCustomerOps();
    busy();
    await updateLocalCustomer(id, { wechat: 'wx' });
    await flushPendingCustomerOps();
    expect(await onBackend(name)).toMatchObject([{ wechat: 'wx' }]);
    busy();
    await expect(readAllCustomers()).rejects.toThrow('客户列表加载失败');
  });

  it('shows offline changes at once and sends them in order', async () => {
    const name = newName();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await company.offline();
    await updateLocalCustomer(id, { status: '有意向', phone: '138' });
    expect(await updateLocalCustomer(id, { address: '解放路' })).toMatchObject({ id, _pendingSync: true });
    expect(await getPendingCount()).toBe(2);
    await company.online();
    const saved = { status: '有意向', address: '解放路', phone: '138', _pendingSync: true };
    expect(await getLocalCustomer(id)).toMatchObject(saved);
    expect((await getLocalCustomers()).find((customer) => customer.id === id)).toMatchObject(saved);
    await updateLocalCustomer(id, { status: '无意向' });
    expect(await getPendingCount()).toBe(0);
    expect(await onBackend(name)).toMatchObject([
      { customerStatus: '无意向', address: '解放路', contactPhone: '138' },
    ]);
  });

  it('never creates a customer that was deleted before it was sent', async () => {
    const name = newName();
    await company.offline();
    const first = await addLocalCustomer({ shop_sign_name: name });
    const second = await addLocalCustomer({ shop_sign_name: name });
    expect(await deleteLocalCustomer(first.id)).toBe(true);
    expect(await batchDeleteLocalCustomers([second.id])).toBe(1);
    await company.online();
    await flushPendingCustomerOps();
    expect(await getPendingCount()).toBe(0);
    expect(await onBackend(name)).toEqual([]);
    await expect(updateLocalCustomer(first.id, { phone: '1' })).rejects.toThrow('未找到该客户数据');
  });

  it('deleting an unsent customer keeps one with the same name on the backend', async () => {
    const name = newName();
    company.faults.refuse('POST /api/v1/customers', 1);
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await company.as(SALESMAN).post('/api/v1/customers', { shopSignName: name, contactPhone: '13800138000' });
    await deleteLocalCustomer(id);
    await flushPendingCustomerOps();
    expect(await onBackend(name)).toHaveLength(1);
  });

  it("doesn't count a refused visit, and shows the old text after a refused change", async () => {
    const refusing = async (method: string) => {
      await company.online();
      company.faults.answer(
        `${method} /api/v1/customer-timeline`,
        403,
        { code: 403, message: '没有权限' },
        1,
      );
      await flushPendingCustomerOps();
      company.faults.clear();
    };
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    const visitId = await addLocalVisit(id, { visitType: '实地拜访', content: '原文' });
    await company.offline();
    await updateLocalVisit(visitId, { content: '改文' });
    await refusing('PUT');
    expect(await getLocalVisits(id)).toMatchObject([{ content: '原文' }]);
    await company.offline();
    await addLocalVisit(id, { visitType: '实地拜访', content: '被拒' });
    await refusing('POST');
    expect(await getLocalVisits(id)).toMatchObject([{ content: '被拒', _refused: '没有权限' }, {}]);
    expect((await getAllLocalVisitsCached()).filter(({ content }) => content === '被拒')).toEqual([]);
  });

  it("rejects changes while the queue can't be read and keeps what is pending", async () => {
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    const visit = await addLocalVisit(id, { visitType: '实地拜访', content: '初访' });
    await withPicture('another');
    await saveCustomerBills(id, [bill('another')]);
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

  it('lists a visit once if it is uploaded while the visits are being read', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    await company.offline();
    await addLocalVisit(id, { visitType: '实地拜访', content: '初访' });
    await company.online();
    const release = company.faults.hold('GET /api/v1/customer-timeline');
    const before = company.requests.length;
    const reading = readCustomerVisits(id);
    await vi.waitFor(() => expect(company.requests.length).toBeGreaterThan(before));
    await flushPendingCustomerOps();
    expect(await pendingCustomers.list()).toEqual([]);
    release();
    expect(await reading).toMatchObject([{ content: '初访' }]);
  });

  it('refuses a visit to a draft and leaves the draft unchanged', async () => {
    await company.offline();
    await saveDraftCustomer({ shop_sign_name: newName(), phone: '13800138000' });
    const drafts = await readLocalCustomersRaw();
    const visit = { customerId: drafts[0]!.id, visitId: null, visit: { content: '初访' }, changes: {} };
    await expect(saveVisit(visit)).rejects.toThrow('暂存');
    expect(await readLocalCustomersRaw()).toEqual(drafts);
  });

  it('links a draft of a pending customer to the final id once it is created', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await saveDraftCustomer({ id, shop_sign_name: name, address: '解放路' });
    const idsShown = async () => {
      const { customers } = await readCustomerList(undefined, { unfinishedChanges: true });
      return customers.map((customer) => customer.id.split('_')[0]);
    };
    expect(await idsShown()).toEqual(['pending', 'draft']);
    await company.online();
    expect((await idsShown()).slice(0, 2)).toEqual(['pending', 'draft']);
    await flushPendingCustomerOps();
    const [draft] = await readLocalCustomersRaw();
    expect(draft!.draft_of).toBe((await onBackend(name))[0]!.id);
  });

  it('keeps pending changes for the account that made them', async () => {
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

  it('saves directly to the backend when the phone is full, without duplicates', async () => {
    const name = newName();
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'pending_customer_ops';
    company.faults.dropAnswer('POST /api/v1/customers', 1);
    const request = { id: null, newId: 'pending_full', fields: { shop_sign_name: name, phone: '138' } };
    await expect(submitCustomerSave(request)).rejects.toThrow('网络请求失败');
    await submitCustomerSave({ ...request, fields: { ...request.fields, phone: '139' } });
    keyValueFaults.fail = null;
    expect(await onBackend(name)).toMatchObject([{ contactPhone: '139' }]);
    await company.offline();
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'pending_customer_ops';
    await expect(addLocalCustomer({ shop_sign_name: newName() })).rejects.toThrow('网络请求失败');
    keyValueFaults.fail = null;
    expect(await getPendingCount()).toBe(0);
  });

  it("never sends text that can't be decrypted", async () => {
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

  it('changes or deletes a pending visit on the backend if it had already arrived', async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    const changed = await addLocalVisit(id, { visitType: '实地拜访', content: '甲' });
    const deleted = await addLocalVisit(id, { visitType: '实地拜访', content: '乙' });
    await company.online();
    for (let run = 0; run < 2; run++) {
      company.faults.dropAnswer('POST /api/v1/customer-timeline', 1);
      await flushPendingCustomerOps();
    }
    await company.offline();
    await updateLocalVisit(changed, { content: '丙' });
    await deleteLocalVisit(id, deleted);
    expect(await getLocalVisits(id)).toMatchObject([{ content: '丙' }]);
    await company.online();
    expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
    expect(await entriesOf((await onBackend(name))[0]!.id)).toMatchObject([{ content: '丙' }]);
  });

  it("deletes a customer on the backend even if the queue couldn't record its creation", async () => {
    const name = newName();
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await company.online();
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'pending_customer_ops';
    await flushPendingCustomerOps();
    keyValueFaults.fail = null;
    expect(await onBackend(name)).toHaveLength(1);
    await deleteLocalCustomer(id);
    expect((await getLocalCustomers()).filter((customer) => customer.shop_sign_name === name)).toEqual([]);
    await flushPendingCustomerOps();
    expect(await onBackend(name)).toEqual([]);
  });
});

it('misses no customer when others change while a long list is read page by page', async () => {
  const person = company.as(SALESMAN);
  const pageOf = async (page: number) =>
    (await person.get(`/api/v1/customers?page=${page}&pageSize=500`)).data as {
      list: { id: string }[];
      total: number;
    };
  // The last page is full.
  const customers = Array.from({ length: 1000 - (await pageOf(1)).total }, (_, at) => ({
    shopSignName: `长名单 ${at}`,
  }));
  await person.post('/api/v1/customers/import', { customers });
  const [last, other] = (await pageOf(2)).list.reverse();

  for (const [heldPage, write] of [
    ['2', () => person.put(`/api/v1/customers/${last!.id}`, { shopSignName: '改名' })],
    ['2', () => person.post('/api/v1/customers', { shopSignName: '新来的' })],
    // By now there is a third page, of one customer.
    ['3', () => company.as(ADMIN).delete(`/api/v1/customers/${other!.id}`)],
    ['2', () => company.as(ADMIN).delete(`/api/v1/customers/${last!.id}`)],
  ] as const) {
    clearNetCustomersCache();
    let isAsked = false;
    const release = company.faults.hold(
      ({ path, query }) => path === '/api/v1/customers' && query.page === heldPage && (isAsked = true),
    );
    // Unlike reads for screens, this one waits for the answer, even on a busy machine.
    const reading = readAllCustomers();
    await eventually(() => expect(isAsked).toBe(true));
    await write();
    release();
    const ids = new Set((await reading).map(({ id }) => id));
    const present = (await Promise.all([1, 2, 3].map(pageOf))).flatMap(({ list }) => list);
    expect(present.filter(({ id }) => !ids.has(id))).toEqual([]);
    company.faults.clear();
  }
});
