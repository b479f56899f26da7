import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { getServerUploadSwitches, refreshServerUploadSwitches } from '@/core/backend/serverSettings';
import { DAY_MS } from '@/core/lib/dateKeys';
import { clearNetSession } from '@/core/session/netToken';
import { userPhone } from '@/core/session/signedIn';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { cacheFolder, writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import {
  addLocalCustomer,
  addLocalVisit,
  deleteLocalCustomer,
  deleteLocalVisit,
  getLocalCustomer,
  getLocalVisits,
  pendingCustomers,
  readLocalCustomersRaw,
  readLocalVisits,
  saveDraftCustomer,
  saveVisit,
  saveVisitedCustomer,
  updateLocalCustomer,
  updateLocalVisit,
} from '@/records/customers';
import { readSitePhotos } from '@/records/base/sitePhotos';
import { filesPart } from '@/records/files/customerFiles';
import { sitePhotosPart } from '@/records/files/photoParts';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import {
  addLocalOutcallCustomer,
  deleteLeadFollowup,
  pendingLeads,
  saveLeadFollowup,
  updateLocalOutcallCustomer,
} from '@/records/leads';
import { runAutoCustomerSync } from '@/records/upkeep/autoCustomerSync';

import { onSent, sendWaiting } from './index';

const company = await companyForTests();
const [ME, OTHER, ADMIN] = ['13900000005', '13900000006', '13900000002'];
const CUSTOMERS = '/api/v1/customers';
const TIMELINE = '/api/v1/customer-timeline';
const LEADS = '/api/v1/leads';
type Fields = Record<string, unknown>;

const told: string[] = [];
onSent((refused) => void told.push(...refused.map(({ name, reason }) => `${name}：${reason}`)));
const sendAll = () => sendWaiting([pendingCustomers, pendingLeads]);
const waiting = async () => [...(await pendingCustomers.list()), ...(await pendingLeads.list())];

let names = 0;
let name = '';
const get = async (path: string) => (await company.as(ME).get(path)).data;
const customersThere = async () =>
  (await get(`${CUSTOMERS}?keyword=${encodeURIComponent(name)}`)).customers as Fields[];
const visitsThere = async (id: unknown) => (await get(`${TIMELINE}?customer_id=${id}`)) as Fields[];
const post = async (path: string, body: Fields) => (await company.as(ME).post(path, body)).data.id as string;

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  name = `店铺 ${++names}。`;
  told.length = 0;
  await signInOnPhone(company, ME);
});
afterEach(() => company.online().catch(() => undefined));

it('creates no duplicates when the phone is full as the answer arrives', async () => {
  const isAnswered = () => company.requests.at(-1)?.method === 'POST';
  const whileFull = async (save: () => Promise<unknown>) => {
    await get(LEADS);
    keyValueFaults.fail = (operation, key) =>
      operation === 'set' && key.startsWith('pending_') && isAnswered();
    await save();
    keyValueFaults.fail = null;
    await sendAll();
  };
  await whileFull(() => addLocalCustomer({ shop_sign_name: name }));
  const [customer, ...others] = await customersThere();
  expect(others).toEqual([]);
  await whileFull(() => addLocalVisit(customer!.id as string, { content: '初访' }));
  expect(await visitsThere(customer!.id)).toHaveLength(1);
  const lead = await post(LEADS, { name });
  const followup = { id: 'followup_1', customer_id: lead, type: '电话', content: '未接' };
  await whileFull(() => saveLeadFollowup(followup, {}));
  expect(await get(`${LEADS}/${lead}/followups`)).toHaveLength(1);
  expect(await waiting()).toEqual([]);
});

const billOf = async (id: string) => {
  const file_uri = `${cacheFolder}${id}.jpg`;
  await writeBytes(file_uri, Uint8Array.from([0xff, 0xd8, 0xff, 0xe0]));
  const file = { id, file_name: 'bill.jpg', file_uri, file_size: 4, file_type: 'image' };
  return filesPart('bill', { added: [{ ...file, customer_id: '', created_at: '' }] })!;
};
const billsThere = (id: unknown) => get(`/api/v1/customer-files?customerId=${id}&kind=bill`);

it('sends every part of a save from a full phone except the refused one', async () => {
  keyValueFaults.fail = (operation, key) => operation === 'set' && key.startsWith('pending_');
  company.faults.answer(`POST ${TIMELINE}`, 400, { code: 400, msg: '不行' }, 1);
  const visits = [{ content: '甲' }, { content: '乙' }];
  const parts = [await billOf('bill_1')];
  const saved = await saveVisitedCustomer(null, { shop_sign_name: name }, visits, { parts });
  keyValueFaults.fail = null;
  expect(saved!.visits.map(({ status }) => status)).toEqual(['rejected', 'fulfilled']);
  expect(await visitsThere(saved!.customer.id)).toMatchObject([{ content: '乙' }]);
  expect(await billsThere(saved!.customer.id)).toHaveLength(1);
});

it('uploads bills even if site photos must stay on the phone', async () => {
  const settings = { upload: { enabled: true, sitePhoto: false } };
  company.faults.answer('GET /settings', 200, { code: 200, data: settings });
  refreshServerUploadSwitches();
  const parts = [sitePhotosPart({ added: [`${cacheFolder}bill_2.jpg`] })!, await billOf('bill_2')];
  const saved = await saveVisitedCustomer(null, { shop_sign_name: name }, [], { parts });
  // The photos count as saved, so the user isn't told that they will follow.
  expect(saved!.isWaiting).toBe(false);
  expect(await getLocalCustomer(saved!.customer.id)).not.toHaveProperty('_pendingSync');
  refreshServerUploadSwitches();
  expect(await billsThere(saved!.customer.id)).toHaveLength(1);
  const { id } = saved!.customer;
  // Stored with the backend's id, because the temporary one is forgotten some day.
  expect(await waiting()).toMatchObject([{ id, parts: [{ kind: 'sitePhotos' }] }]);

  const photos = readSitePhotos((await getLocalCustomer(id))!.site_photos);
  expect(photos).toHaveLength(1);
  expect(readSitePhotos((await changeSitePhotos(id, { removed: photos })).site_photos)).toEqual([]);
  expect(await waiting()).toEqual([]);
});

it('keeps a photo on the phone while uploads are switched off and sends it later', async () => {
  const { id } = await addLocalCustomer({ shop_sign_name: name });
  await writeBytes(`${cacheFolder}door.jpg`, Uint8Array.from([0xff, 0xd8, 0xff, 0xe0]));
  await getServerUploadSwitches();
  company.setSetting('upload_site_photo', false);
  // Simulates a slow connection.
  setTimeout(company.faults.hold('GET /settings'), 1200);
  const { site_photos } = await changeSitePhotos(id, { added: [`${cacheFolder}door.jpg`] });
  expect(readSitePhotos(site_photos)).toEqual([expect.stringContaining('customer_files')]);
  await sendAll();
  expect((await waiting()).map(({ refused }) => refused)).toEqual([undefined]);
  company.setSetting('upload_site_photo', true);
  refreshServerUploadSwitches();
  expect(await runAutoCustomerSync(true)).toEqual({ done: 1, failed: 0 });
});

it("a second change doesn't wait again for a backend that just timed out", async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  const release = company.faults.hold('PUT /api/v1/customers');
  const waitedFor = async (phone: string) => {
    const began = performance.now();
    await updateLocalCustomer(id, { phone });
    return performance.now() - began;
  };
  const first = await waitedFor('1');
  expect(await waitedFor('2')).toBeLessThan(first / 2);
  release();
  await sendAll();
  expect((await customersThere()).find((customer) => customer.id === id)).toMatchObject({
    contactPhone: '2',
  });
});

it('creates no second follow-up when the check for a duplicate fails', async () => {
  const lead = await post(LEADS, { name });
  const path = `${LEADS}/${lead}/followups`;
  company.faults.dropAnswer(`POST ${path}`, 1);
  await saveLeadFollowup({ id: 'followup_3', customer_id: lead, type: '电话', content: '未接' }, {});
  company.faults.answer(`GET ${path}`, 503, '', 1);
  await sendAll();
  await sendAll();
  expect(await get(path)).toHaveLength(1);
});

it('sends everything left pending by an older app version', async () => {
  const existing = await post(CUSTOMERS, { shopSignName: name, sitePhotos: ['/uploads/old.jpg'] });
  const photos = ['a', 'b'].map((file) => `file:///documents/photos/${file}.jpg`);
  for (const photo of photos) await writeBytes(photo, Uint8Array.from([0xff, 0xd8, 0xff, 0xe0, names]));
  const createdAt = new Date().toISOString();
  const ops = [
    {
      op: 'create',
      id: 'pending_older',
      payload: { shopSignName: `${name}新`, source: '录入', sitePhotos: JSON.stringify([photos[0]]) },
      view: { id: 'pending_older', shop_sign_name: `${name}新`, site_photos: JSON.stringify([photos[0]]) },
    },
    {
      op: 'update',
      id: existing,
      payload: { contactPhone: '138', sitePhotos: JSON.stringify(['/uploads/old.jpg', photos[1]]) },
    },
  ].map((op) => ({ ...op, createdAt, tries: 1 }));
  storedEntries.set('pending_customer_ops', JSON.stringify(ops));
  await sendAll();
  expect(await waiting()).toEqual([]);
  const there = new Map((await customersThere()).map((customer) => [customer.id, customer]));
  expect(there.get(existing)).toMatchObject({
    contactPhone: '138',
    sitePhotos: ['/uploads/old.jpg', expect.stringContaining('/uploads/')],
  });
  there.delete(existing);
  expect([...there.values()]).toMatchObject([{ sitePhotos: [expect.stringContaining('/uploads/')] }]);
});

it('stops sending a visit that was saved twice and is refused each time', async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  await company.offline();
  for (const content of ['初访', '再访']) await addLocalVisit(id, { id: 'local_visit_e', content });
  await company.online();
  company.faults.answer(`POST ${TIMELINE}`, 400, { code: 400, msg: '不行' }, 10);
  await sendAll();
  expect(await visitsThere(id)).toEqual([]);
  await pendingCustomers.drop(({ refused }) => refused !== undefined);
  company.faults.clear();
});

it('reports and keeps data of an unknown kind without blocking the rest', async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  const unknown = { kind: 'ofTomorrow', key: 'a', data: { text: '甲' } };
  const visit = { kind: 'visit', key: 'local_visit_d', data: { content: '初访' } };
  await pendingCustomers.add([{ id, name, time: new Date().toISOString(), parts: [unknown, visit] }]);
  await sendAll();
  expect(told).toEqual([`${name}：当前版本的应用无法上传这项内容，请更新后重试`]);
  expect(await visitsThere(id)).toMatchObject([{ content: '初访' }]);
  expect(await waiting()).toMatchObject([{ parts: [unknown] }]);
  await pendingCustomers.drop(({ refused }) => refused !== undefined);
});

it.each<[string, (id: string, visit: string) => Promise<unknown>, string[]]>([
  ['its visit is changed', (_, visit) => updateLocalVisit(visit, { content: '丙' }), ['丙', '未接']],
  ['it is changed', (id) => updateLocalCustomer(id, { address: '解放路' }), ['乙', '未接']],
  [
    'it is visited',
    (id) => saveVisit({ customerId: id, visitId: null, visit: { content: '丁' }, changes: {} }),
    ['丁', '乙', '未接'],
  ],
])('sends a refused customer again with all later edits when %s', async (_, press, contents) => {
  const photo = `${cacheFolder}photo.jpg`;
  await writeBytes(photo, Uint8Array.from([0xff, 0xd8, 0xff, 0xe0]));
  await company.offline();
  const visits = [{ content: '甲', images: [photo] }, { content: '误记' }, { content: '未接' }];
  const parts = [sitePhotosPart({ added: [photo] })!];
  const saved = await saveVisitedCustomer(null, { shop_sign_name: name, phone: '1' }, visits, { parts });
  const { id } = saved!.customer;
  const [first, second] = (await getLocalVisits(id)).map((visit) => visit.id).reverse();
  await updateLocalCustomer(id, { phone: '2' });
  await updateLocalVisit(first!, { content: '乙' });
  await company.online();
  company.faults.answer(`POST ${CUSTOMERS}`, 400, { code: 400, msg: '不行' }, 1);
  await sendAll();
  expect(told).toEqual([`${name}：不行`]);
  await deleteLocalVisit(id, second!);
  await press(id, first!);
  await sendAll();
  expect(await waiting()).toEqual([]);
  const uploaded = [expect.stringContaining('/uploads/')];
  const there = await customersThere();
  expect(there).toMatchObject([{ contactPhone: '2', sitePhotos: uploaded }]);
  const entries = await visitsThere(there[0]!.id);
  expect(entries.map(({ content }) => content).sort()).toEqual([...contents].sort());
  expect(entries.flatMap(({ mediaUrls }) => mediaUrls)).toEqual(uploaded);
});

it('reports pending changes only once after a colleague deleted their customer', async () => {
  const [id, other] = [
    await post(CUSTOMERS, { shopSignName: name }),
    await post(CUSTOMERS, { shopSignName: name }),
  ];
  await getLocalCustomer(id);
  await company.offline();
  await updateLocalCustomer(id, { phone: '138' });
  await saveVisit({ customerId: id, visitId: null, visit: { content: '谈了很久' }, changes: {} }, { name });
  await updateLocalCustomer(other, { phone: '139' });
  await company.online();
  await company.as(ADMIN).delete(`${CUSTOMERS}/${id}`);
  await sendAll();
  expect(told).toHaveLength(2);
  expect(await customersThere()).toMatchObject([{ id: other, contactPhone: '139' }]);
  const before = company.requests.length;
  await sendAll();
  expect([company.requests.length, told.length]).toEqual([before, 2]);
  expect(await getLocalVisits(id)).toMatchObject([{ content: '谈了很久', _refused: expect.any(String) }]);
  await pendingCustomers.drop((save) => save.refused !== undefined);
  expect(await waiting()).toEqual([]);
});

it("reports a refused visit as pending when it's corrected offline", async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  await company.offline();
  const visitId = await addLocalVisit(id, { content: '甲' });
  await company.online();
  company.faults.answer(`POST ${TIMELINE}`, 400, { code: 400, msg: '不行' }, 1);
  await sendAll();
  await company.offline();
  const corrected = { customerId: id, visitId, visit: { content: '乙' }, changes: {} };
  expect(await saveVisit(corrected)).toMatchObject({ isWaiting: true });
  await company.online();
  await sendAll();
  expect(await visitsThere(id)).toMatchObject([{ content: '乙' }]);
});

it("treats pending data that can't be decrypted as refused and shows it as empty", async () => {
  await company.offline();
  const { id } = await addLocalCustomer({ shop_sign_name: name, phone: '13800138000' });
  await addLocalVisit(id, { content: '初访' });
  const stored = storedEntries.get('pending_customer_ops')!;
  storedEntries.set('pending_customer_ops', stored.replaceAll(/enc:v1:\w{4}/g, 'enc:v1:0000'));
  expect(await getLocalCustomer(id)).toMatchObject({ phone: '' });
  expect(await getLocalVisits(id)).toMatchObject([{ content: '' }]);
  await company.online();
  await sendAll();
  const reason = '加密内容已无法读取，请重新填写';
  expect(told).toEqual([`未命名：${reason}`]);
  expect(await waiting()).toMatchObject([{ refused: reason }, {}]);
  await deleteLocalCustomer(id);
  expect(await waiting()).toEqual([]);
});

it('sends nothing under another account that signs in during an upload', async () => {
  await company.offline();
  await addLocalCustomer({ shop_sign_name: name });
  for (const content of ['甲', '乙'])
    await addLocalVisit((await pendingCustomers.list())[0]!.id, { content });
  await company.online();
  const release = company.faults.hold(`POST ${CUSTOMERS}`);
  const before = company.requests.length;
  const sending = sendAll();
  await vi.waitFor(() => expect(company.requests.at(-1)).toMatchObject({ method: 'POST', path: CUSTOMERS }));
  await clearNetSession();
  await signInOnPhone(company, OTHER);
  release();
  await sending;
  await sendAll();
  const writes = company.requests.slice(before).filter(({ method }) => method !== 'GET');
  expect(writes.map(({ path }) => path)).toEqual([CUSTOMERS]);
  expect(await waiting()).toEqual([]);
  await clearNetSession();
  await signInOnPhone(company, ME);
  await sendAll();
  const [made, ...others] = await customersThere();
  expect(others).toEqual([]);
  expect((await visitsThere(made!.id)).map(({ content }) => content).sort()).toEqual(['乙', '甲']);
});

it('stops sending when the session ends and continues after the next sign-in', async () => {
  await userPhone.write(ME);
  await company.offline();
  for (const branch of ['一店', '二店']) await addLocalCustomer({ shop_sign_name: `${name}${branch}` });
  await company.online();
  company.revokeSessions(ME);
  const before = company.requests.length;
  await sendAll();
  // Without a token, changes would be sent in the name of whoever signs in at that moment.
  expect(company.requests.slice(before).filter(({ headers }) => !headers.authorization)).toEqual([]);
  await signInOnPhone(company, ME);
  await sendAll();
  expect(await customersThere()).toHaveLength(2);
});

it('retries a change that was refused while another account was signed in', async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  await company.offline();
  await updateLocalCustomer(id, { phone: '138' });
  await company.online();
  const release = company.faults.hold(`PUT ${CUSTOMERS}`);
  company.faults.answer(`PUT ${CUSTOMERS}`, 403, { code: 403, msg: '没有权限' }, 1);
  const sending = sendAll();
  await vi.waitFor(() => expect(company.requests.at(-1)).toMatchObject({ method: 'PUT' }));
  await clearNetSession();
  await signInOnPhone(company, OTHER);
  release();
  await sending;
  await clearNetSession();
  await signInOnPhone(company, ME);
  await sendAll();
  expect([told, await waiting()]).toEqual([[], []]);
  expect(await customersThere()).toMatchObject([{ contactPhone: '138' }]);
});

it('leaves no customer on the backend, whenever it is deleted during its upload', async () => {
  const turns = async (count: number) => {
    for (let turn = 0; turn < count; turn++) await new Promise((resolve) => setImmediate(resolve));
  };
  for (let moment = 0; moment < 20; moment++) {
    await company.offline();
    const { id } = await addLocalCustomer({ shop_sign_name: name });
    await company.online();
    const sending = sendAll();
    await turns(moment);
    await deleteLocalCustomer(id);
    await sending;
    await sendAll();
    expect(await customersThere(), `after ${moment} turns`).toEqual([]);
  }
});

it("sends a completed draft's visit once when the customer changes meanwhile", async () => {
  await saveDraftCustomer({ shop_sign_name: name });
  const draft = (await readLocalCustomersRaw()).find((row) => row.shop_sign_name === name)!;
  const isAdded = ({ method, path }: { method: string; path: string }) =>
    method === 'POST' && path === TIMELINE;
  const release = company.faults.hold(isAdded);
  const saving = saveVisitedCustomer(draft.id, { shop_sign_name: name }, [{ content: '初访' }]);
  await vi.waitFor(() => expect(company.requests.at(-1)).toSatisfy(isAdded));
  const id = (await customersThere())[0]!.id as string;
  const change = updateLocalCustomer(id, { phone: '138' });
  await vi.waitFor(async () => expect(await waiting()).toHaveLength(2));
  await saving;
  release();
  await change;
  await sendAll();
  expect(await visitsThere(id)).toHaveLength(1);
});

it('includes a visit that is uploaded while all visits are being read', async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  await company.offline();
  await addLocalVisit(id, { content: '途中' });
  await company.online();
  const { fetch } = globalThis;
  let isSent = false;
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (...asked) => {
    const answer = await fetch(...asked);
    if (!isSent && String(asked[0]).includes(`${TIMELINE}/batch`)) {
      isSent = true;
      await sendAll();
    }
    return answer;
  });
  const read = await readLocalVisits();
  expect(await waiting()).toEqual([]);
  expect(read.filter(({ content }) => content === '途中')).toHaveLength(1);
});

it('drops pending changes of a customer when its user deletes it', async () => {
  const id = await post(CUSTOMERS, { shopSignName: name });
  company.faults.answer(`PUT ${CUSTOMERS}`, 502, '');
  await updateLocalCustomer(id, { phone: '138' });
  await deleteLocalCustomer(id);
  expect(await waiting()).toEqual([]);
});

it.each([-1, 1])("creates no duplicates when the phone's clock is %i hours ahead", async (hours) => {
  company.clock.advance(-hours * (DAY_MS / 24));
  company.faults.dropAnswer(`POST ${CUSTOMERS}`, 1);
  const { id } = await addLocalCustomer({ shop_sign_name: name, phone: '138' });
  company.faults.dropAnswer(`POST ${TIMELINE}`, 1);
  await addLocalVisit(id, { content: '初访' });
  await sendAll();
  await sendAll();
  company.clock.advance(hours * (DAY_MS / 24));
  const [customer, ...others] = await customersThere();
  expect(others).toEqual([]);
  expect(await visitsThere(customer!.id)).toHaveLength(1);
});

it('stores every save at once and waits at most three seconds for the backend', async () => {
  const customer = await post(CUSTOMERS, { shopSignName: name });
  const visit = await post(TIMELINE, { customer_id: customer, content: '初访' });
  const lead = await post(LEADS, { name });
  const file_uri = `${cacheFolder}bill.jpg`;
  await writeBytes(file_uri, Uint8Array.from([0xff, 0xd8, 0xff, 0xe0]));
  const file = {
    id: 'bill',
    file_name: 'bill.jpg',
    file_uri,
    file_size: 4,
    file_type: 'image',
    customer_id: '',
  };
  const parts = [
    filesPart('bill', { added: [{ ...file, created_at: '' }] })!,
    sitePhotosPart({ added: [file_uri] })!,
  ];
  const followup = { id: 'followup_2', customer_id: lead, type: '电话', content: '未接' };
  const sentOne = { ...followup, id: 'srv_1', server_id: '1' };
  const visits = [{ content: '初访', images: [file_uri] }];
  const changes = { status: '有意向' };
  const saves: (() => Promise<unknown>)[] = [
    () => saveVisitedCustomer(null, { shop_sign_name: name }, visits, { parts }),
    () => saveVisitedCustomer(customer, { phone: '138' }, [], { parts }),
    () => saveVisit({ customerId: customer, visitId: null, visit: visits[0]!, changes }),
    () => saveVisit({ customerId: customer, visitId: visit, visit: { content: '改' }, changes }),
    () => updateLocalVisit(visit, { content: '再改' }),
    () => addLocalOutcallCustomer({ name }),
    () => updateLocalOutcallCustomer(lead, { phone: '138' }),
    () => saveLeadFollowup(followup, { customer_status: '有意向' }),
    () => saveLeadFollowup(sentOne, {}),
    () => deleteLeadFollowup(sentOne, lead),
  ];
  const release = company.faults.hold(() => true);
  const stored = () => storedEntries.get('pending_customer_ops') + '' + storedEntries.get('pending_lead_ops');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  try {
    for (const save of saves) {
      const before = stored();
      let isClosed = false;
      const closing = save().then(() => (isClosed = true));
      const turns = async () => {
        for (let turn = 0; turn < 300; turn++) await new Promise((resolve) => setImmediate(resolve));
      };
      await turns();
      expect.soft(stored(), String(save)).not.toBe(before);
      vi.advanceTimersByTime(3000);
      await turns();
      expect.soft(isClosed, String(save)).toBe(true);
      vi.advanceTimersByTime(60_000);
      await closing;
    }
  } finally {
    vi.useRealTimers();
    release();
  }
});
