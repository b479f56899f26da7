import type { SeenRequest } from '~server/shared/wire';
import { expect, it, vi } from 'vitest';

import { companyForTests, restartApp, seededRounds, signInOnPhone } from '@/core/testing';

/**
 * Random rounds from fixed seeds: one account works on this phone and elsewhere, and a colleague on the same
 * records. Requests and answers get lost, the backend refuses some, and the app may end at any write or
 * request. In the end everything that was typed exists once, and so does what the colleague has entered.
 *
 * For more rounds: `ROUNDS=1-300 npx vitest run src/records/queue/rounds`
 */
const STEPS = 14;
const ME = '13900000005';

const company = await companyForTests();
const ELSEWHERE = { 'x-elsewhere': '1' };
const mine = company.as(ME, ELSEWHERE);
const colleague = company.as('13900000001', ELSEWHERE);

const load = async () => ({
  ...(await import('@/records/customers')),
  ...(await import('@/records/leads')),
  ...(await import('@/records/files/customerFiles')),
  ...(await import('@/records/files/keptFiles')),
  ...(await import('@/records/files/photoParts')),
  ...(await import('@/records/queue')),
  ...(await import('@/platform/fileSystem/index.node')),
  ...(await import('@/platform/keyValue/index.node')),
});
let app: Awaited<ReturnType<typeof load>>;

let seed = 1;
const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
let isRough = false;
const chance = (share: number) => isRough && random() < share;

/** After the app has ended, it writes and requests nothing until it is started again. */
let hasEnded = false;
const ends = () => (hasEnded ||= !isRefused && chance(0.015));
/** Only the open form has what was refused, so the app doesn't end then. */
let isRefused = false;
let hasSignal = true;
/** How often the queues were written since the last press of a save button. */
let writes = 0;

async function start() {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await restartApp();
  hasEnded = false;
  const started = await load();
  app = started;
  await app.removeUnusedFiles();
  app.keyValueFaults.fail = (operation, key) => {
    if (hasEnded || app !== started || (operation === 'set' && ends())) return true;
    if (operation !== 'set') return false;
    if (/^pending_\w+_ops$/.test(key)) writes++;
    // The app ends right after this write.
    if (!isRefused && chance(0.015)) queueMicrotask(() => (hasEnded = true));
    return false;
  };
}

const isOfPhone = ({ headers }: SeenRequest) => !headers['x-elsewhere'];
function roughenLine() {
  const { faults } = company;
  faults.refuse((request) => isOfPhone(request) && (hasEnded || !hasSignal || chance(0.1) || ends()));
  const isWrite = ({ method, path }: SeenRequest) => /POST|PUT/.test(method) && !path.includes('batch');
  const isRefusing = () => chance(0.04) && (isRefused = true);
  const refusal = { code: 400, msg: '不行', message: '不行' };
  faults.answer((request) => isOfPhone(request) && isWrite(request) && isRefusing(), 400, refusal);
  faults.dropAnswer((request) => isOfPhone(request) && (chance(0.15) || ends()));
}

/**
 * Presses a save button, and again each time the backend refuses. Returns whether the save counts as stored.
 */
async function press(save: () => Promise<unknown>): Promise<boolean> {
  for (;;) {
    [writes, isRefused] = [0, false];
    try {
      await save();
      return !hasEnded || writes > 0;
    } catch (error) {
      if (hasEnded) return writes > 0;
      if (!/不行/.test(String(error))) throw error;
    }
  }
}

interface Shop {
  id: string;
  name: string;
  phone: string;
  remark: string | null;
  visits: Map<string, string>;
  bill: string;
}
interface Call {
  id: string;
  name: string;
  status: string;
  notes: Map<string, string>;
  customer?: Shop;
}

const JPEG = Uint8Array.from([
  0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0,
]);
type Fields = Record<string, unknown>;
let made = 0;
const nextId = (kind: string) => `${kind}_${++made}`;

async function picture() {
  const name = `${nextId('photo')}.jpg`;
  const file_uri = `${app.cacheFolder}${name}`;
  // No two alike.
  await app.writeBytes(file_uri, new Uint8Array([...JPEG, ...new Uint8Array(made)]));
  const rest = { customer_id: '', file_type: 'image', file_size: 0, created_at: '' };
  return { id: name, file_name: name, file_uri, ...rest };
}

/** What the user has typed in this round, as it should be in the end. */
let shops: Shop[] = [];
let calls: Call[] = [];
/** Deleted by their user. */
let gone: Shop[] = [];

const listed = async (path: string, field: string) => (await mine.get(path)).data[field] as Fields[];
const named = (name: string) => (record: Fields) => record.shopSignName === name;
const shopThere = async ({ name }: Shop) =>
  (await listed(`/api/v1/customers?keyword=${encodeURIComponent(name)}`, 'customers')).filter(named(name));
const callThere = async ({ name }: Call) =>
  (await listed('/api/v1/leads?pageSize=500', 'list')).filter(named(name));

const NO_ANSWER = '未接';

async function newShop(round: number, call?: Call) {
  const file = await picture();
  const shop: Shop = {
    id: nextId('pending'),
    name: `店 ${round}-${made}`,
    phone: '1',
    remark: null,
    visits: new Map([[nextId('local_visit'), '初访']]),
    bill: file.file_name,
  };
  const { file_uri } = file;
  const parts = [app.filesPart('bill', { added: [file] })!, app.sitePhotosPart({ added: [file_uri] })!];
  if (call) parts.push(app.conversionPart(call.id, new Date().toISOString()));
  const visits = [...shop.visits].map(([id, content]) => ({
    id,
    content,
    visitType: '实地拜访',
    images: [file_uri],
  }));
  const fields = { shop_sign_name: shop.name, phone: shop.phone };
  const isStored = await press(() =>
    app.saveVisitedCustomer(null, fields, visits, { newId: shop.id, parts }),
  );
  if (!isStored) return;
  shops.push(shop);
  if (call) call.customer = shop;
}

async function changeShop(shop: Shop) {
  const phone = nextId('1');
  if (await press(() => app.updateLocalCustomer(shop.id, { phone }))) shop.phone = phone;
}

async function addVisit(shop: Shop) {
  const id = nextId('local_visit');
  const visit = { id, content: NO_ANSWER, visitType: '电话拜访' };
  const order = { customerId: shop.id, visitId: null, visit, changes: {} };
  if (await press(() => app.saveVisit(order))) shop.visits.set(id, NO_ANSWER);
}

async function changeVisit(shop: Shop) {
  const [id] = oneOf([...shop.visits]) ?? [];
  if (!id) return;
  const content = nextId('改');
  if (await press(() => app.saveVisit({ customerId: shop.id, visitId: id, visit: { content }, changes: {} })))
    shop.visits.set(id, content);
}

async function newCall(round: number) {
  const call: Call = {
    id: nextId('pending_lead'),
    name: `线索 ${round}-${made}`,
    status: '有意向',
    notes: new Map(),
  };
  const lead = {
    id: call.id,
    name: call.name,
    phone: '1',
    customer_status: call.status,
    visibility: 'group',
  } as const;
  if (await press(() => app.addLocalOutcallCustomer(lead))) calls.push(call);
}

const noteOf = (call: Call, id: string, content: string) => ({
  id,
  customer_id: call.id,
  type: '电话',
  content,
  call_status: NO_ANSWER,
});

async function addNote(call: Call, content = NO_ANSWER, id = nextId('followup')) {
  if (await press(() => app.saveLeadFollowup(noteOf(call, id, content), {}, call.name)))
    call.notes.set(id, content);
}

/** Ids of what the user has deleted without an answer from the backend. */
const doubtful = new Set<string>();

async function remove(items: Map<string, string>, work: (id: string) => Promise<unknown>) {
  // Other texts may occur more than once.
  const [id, content] = [...items].find(([, text]) => text.startsWith('改')) ?? [];
  if (!id || !content) return;
  isRefused = false;
  const isSure = await work(id).then(
    () => !hasEnded,
    () => false,
  );
  if (!isSure) doubtful.add(id);
  items.delete(id);
}

async function deleteShop(shop: Shop) {
  isRefused = false;
  const isSure = await app.deleteLocalCustomer(shop.id).catch(() => false);
  shops = shops.filter((other) => other !== shop);
  if (!isSure || hasEnded) return;
  for (const call of calls) if (call.customer === shop) call.customer = undefined;
  // A customer that a colleague has edited isn't taken for the copy of a save without an answer.
  if (shop.remark === null) gone.push(shop);
}

/**
 * Simulates work elsewhere on what has reached the backend: by a colleague, and by the same account on another
 * phone.
 */
async function workElsewhere() {
  const [shop, call] = [oneOf(shops), oneOf(calls)];
  const [customer] = shop ? await shopThere(shop) : [];
  if (customer) {
    shop!.remark = nextId('同事');
    await colleague.put(`/api/v1/customers/${customer.id}`, { remark: shop!.remark });
    const visit = { customer_id: customer.id, type: '电话拜访', content: NO_ANSWER };
    const { data } = await mine.post('/api/v1/customer-timeline', { ...visit, visitDate: '2026-01-01' });
    shop!.visits.set(data.id, NO_ANSWER);
  }
  const [lead] = call ? await callThere(call) : [];
  if (lead) {
    call!.status = '无意向';
    await colleague.put(`/api/v1/leads/${lead.id}`, { customer_status: call!.status });
    const content = nextId('别处');
    await mine.post(`/api/v1/leads/${lead.id}/followups`, { type: 'phone', content, visitResult: NO_ANSWER });
    call!.notes.set(nextId('elsewhere'), content);
  }
}

async function step(round: number) {
  const [shop, call] = [oneOf(shops), oneOf(calls)];
  const works: [number, () => Promise<unknown>][] = [
    [shops.length < 2 ? 4 : 1, () => newShop(round)],
    [calls.length < 2 ? 3 : 1, () => newCall(round)],
  ];
  if (shop) {
    const deleteVisit = (id: string) => app.deleteLocalVisit(shop.id, id);
    works.push([2, () => changeShop(shop)], [4, () => addVisit(shop)], [3, () => changeVisit(shop)]);
    works.push([1, () => remove(shop.visits, deleteVisit)], [0.5, () => deleteShop(shop)]);
  }
  if (call) {
    works.push([4, () => addNote(call)]);
    if (!call.customer) works.push([1, () => newShop(round, call)]);
    const [id] = [...call.notes.keys()].filter((key) => key.startsWith('followup'));
    const deleteNote = (key: string) =>
      app.deleteLeadFollowup(noteOf(call, key, call.notes.get(key)!), call.id);
    if (id) works.push([2, () => addNote(call, nextId('改'), id)], [1, () => remove(call.notes, deleteNote)]);
  }
  if (shop ?? call) works.push([2, workElsewhere]);
  let at = random() * works.reduce((sum, [share]) => sum + share, 0);
  await works.find(([share]) => (at -= share) < 0)![1]();
}

/** Other accounts' saves, which make the queues long, so that they are written differently. */
const savesOfOthers = JSON.stringify(
  Array.from({ length: 60 }, (_, at) => {
    const key = `of_others_${at}`;
    return {
      key,
      id: key,
      time: '',
      account: 'somebody else',
      tries: 0,
      parts: [{ kind: '', key, data: {} }],
    };
  }),
);

const flush = () => app.sendWaiting([app.pendingCustomers, app.pendingLeads]);
const isSure = ({ id }: Fields) =>
  ![...doubtful].some((one) => app.presentId(one) === app.presentId(String(id)));
const contents = (items: Fields[]) =>
  items
    .filter(isSure)
    .map(({ content }) => content as string)
    .sort();

// In the last round, a lead arrives just when the part that marks it as converted looks for it in the queue.
it.each(seededRounds('1-30', 5424))(
  "round %i: every save arrives exactly once and no colleague's change is lost",
  async (round) => {
    [seed, isRough, hasSignal, hasEnded] = [round * 7919, true, true, false];
    [shops, calls, gone] = [[], [], []];
    company.db.run('DELETE FROM leads');
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() });
    try {
      await signInOnPhone(company, ME);
      roughenLine();
      await start();
      if (round % 2 === 0)
        for (const key of ['pending_customer_ops', 'pending_lead_ops'])
          app.storedEntries.set(key, savesOfOthers);
      for (let at = 0; at < STEPS; at++) {
        vi.setSystemTime(Date.now() + 20_000);
        hasSignal = random() < 0.7;
        const behind = random() < 0.3 ? flush() : null;
        await step(round);
        await behind;
        if (random() < 0.5) await flush();
        if (hasEnded || random() < 0.05) await start();
      }
      [isRough, hasSignal] = [false, true];
      await start();
      for (let run = 0; run < 3; run++) await flush();
      for (const store of [app.pendingCustomers, app.pendingLeads]) {
        for (const { key, id, parts } of await store.list()) {
          const isOfRecord = ({ id: other }: Shop | Call) => app.presentId(other) === app.presentId(id);
          const isDoubtful = !parts.every(({ data }) => isSure({ id: data.visit ?? data.id }));
          if ([...shops, ...calls].some(isOfRecord) && !isDoubtful) await app.sendAgain(store, key);
          else await store.drop((save) => save.key === key);
        }
      }
      for (let run = 0; run < 3; run++) await flush();
      expect(await app.pendingCustomers.list()).toEqual([]);
      expect(await app.pendingLeads.list()).toEqual([]);
      await app.removeUnusedFiles();
      expect(await app.listFolder(app.KEPT_FILES_FOLDER)).toEqual([]);

      for (const shop of gone) expect(await shopThere(shop)).toEqual([]);
      for (const shop of shops) {
        const there = await shopThere(shop);
        const uploaded = [expect.stringContaining('/uploads/')];
        expect(there).toMatchObject([{ contactPhone: shop.phone, sitePhotos: uploaded }]);
        const { id, remark = null } = there[0]!;
        expect(remark).toBe(shop.remark);
        const { data: visits } = await mine.get(`/api/v1/customer-timeline?customer_id=${id}&limit=500`);
        expect(contents(visits)).toEqual([...shop.visits.values()].sort());
        const first = visits.find(({ type }: Fields) => type === '实地拜访');
        if (first && isSure(first)) expect(first.mediaUrls).toEqual(uploaded);
        const { data: bills } = await mine.get(`/api/v1/customer-files?customerId=${id}&kind=bill`);
        expect(bills).toMatchObject([{ fileName: shop.bill }]);
      }
      for (const call of calls) {
        const there = await callThere(call);
        expect(there).toMatchObject([{ customerStatus: call.status }]);
        const { id, convertedTo } = there[0]!;
        const { data: notes } = await mine.get(`/api/v1/leads/${id}/followups`);
        expect(contents(notes)).toEqual([...call.notes.values()].sort());
        const { customer } = call;
        if (customer && shops.includes(customer)) expect(convertedTo).toBe(app.presentId(customer.id));
      }
    } finally {
      vi.useRealTimers();
    }
  },
  60_000,
);
