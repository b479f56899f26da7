import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { fileFaults, writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import { KEPT_FILES_FOLDER } from '@/records/base/pictureFiles';
import { readSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFile } from '@/records/base/types';
import {
  addLocalCustomer,
  flushPendingCustomerOps,
  getLocalCustomer,
  getLocalCustomers,
  saveDraftCustomer,
  saveVisitedCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import { addLocalVisit, getAllLocalVisits, getLocalVisits } from '@/records/customers/visits';
import {
  changeCustomerFiles,
  getCustomerBills,
  getCustomerContracts,
  saveCustomerBills,
  saveCustomerContracts,
} from '@/records/files/customerFiles';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import { getPhotoRecords, savePhotoRecord } from '@/records/photos';
import { presentId } from '@/records/queue';
import {
  addLocalReminder,
  readFollowUpState,
  readReminders,
  saveArrangedTime,
  updateLocalReminderStatus,
} from '@/records/reminders';

import { groupDuplicates, mergeCustomers } from './merge';
import { mergedFields } from './mergedFields';

const company = await companyForTests();

beforeEach(() => {
  resetMemoryCaches();
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const JPEG = new Uint8Array([
  0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0,
]);

async function file(name: string): Promise<CustomerFile> {
  const file_uri = `file:///photos/${name}.jpg`;
  await writeBytes(file_uri, JPEG);
  return {
    id: name,
    customer_id: '',
    file_name: `${name}.jpg`,
    file_uri,
    file_type: 'image',
    file_size: 0,
    created_at: '',
  };
}

async function bindPhoto({ id }: Customer) {
  const place = { latitude: null, longitude: null, address: '' };
  const time = new Date().toISOString();
  const photo = { id: `photo_${id}`, photoUri: '', timestamp: time, createdAt: time, ...place };
  await savePhotoRecord({ ...photo, boundCustomerId: id, boundCustomerName: '旧名' });
}

const photoNamesOf = async (customerId: string) =>
  (await getPhotoRecords())
    .filter(({ boundCustomerId }) => boundCustomerId === customerId)
    .map(({ boundCustomerName }) => boundCustomerName);

const addReminder = ({ id }: Customer, content: string, note?: string) =>
  addLocalReminder({
    reminder_time: '2099-01-05 15:00',
    appointment_date: '2099-01-05',
    appointment_time: '15:00',
    customer_id: id,
    content,
    note,
    status: 'pending',
    effective_status: 'active',
    calendar_sync_status: 'not_synced',
  });

const remindersOf = async (customerId: string) =>
  (await readReminders())
    .filter(({ customer_id }) => customer_id === customerId)
    .map(({ content }) => content)
    .sort();

const namesOf = (files: readonly CustomerFile[]) => files.map(({ file_name }) => file_name).sort();

it('groups duplicates by phone number first, then by company name', () => {
  const customer = (id: string, fields: Partial<Customer>): Customer => ({ id, ...fields });
  const groups = groupDuplicates([
    customer('a', { company_name: '新华商贸', phone: '99887766' }),
    customer('b', { phone: '138 0013 8000' }),
    customer('c', { phone: '138-0013-8000', company_name: '  ', shop_sign_name: '老王' }),
    customer('d', { phone: '+8613800138000', company_name: '新华商贸' }),
    customer('e', { phone: '123456', company_name: ' 新华商贸' }),
    customer('f', { phone: '123456', shop_sign_name: '老王' }),
  ]);
  expect(groups.map(({ key, type, customers }) => [type, key, ...customers.map(({ id }) => id)])).toEqual([
    ['phone', '13800138000', 'b', 'd'],
    ['company', '新华商贸', 'a', 'e'],
  ]);
});

describe('in the offline edition', () => {
  beforeEach(() => setAppMode('offline'));

  async function pair() {
    const kept = await addLocalCustomer({
      shop_sign_name: '新华超市',
      notes: '甲',
      peak_price: 0,
      business_type: '店铺',
      site_photos: JSON.stringify(['file:///1.jpg']),
    });
    const dropped = await addLocalCustomer({
      shop_sign_name: '新华',
      phone: '13800138000',
      notes: '乙',
      remark: '老客户',
      peak_price: 0.5,
      businessType: '酒店',
      latitude: 39.4,
      longitude: 76,
      site_photos: [{ uri: 'file:///1.jpg' }, 'file:///2.jpg'],
    });
    await addLocalVisit(kept.id, { visitType: '电话拜访', visitDate: '2026-03-01' });
    await addLocalVisit(dropped.id, { visitType: '实地拜访', visitDate: '2026-04-02', content: '见到老板' });
    await saveCustomerBills(kept.id, [await file('三月')]);
    await saveCustomerBills(dropped.id, [await file('四月')]);
    await bindPhoto(dropped);
    return { kept: kept.id, dropped: dropped.id };
  }

  const merged = {
    shop_sign_name: '新华超市',
    phone: '13800138000',
    notes: '甲\n[合并自另一客户] 乙',
    remark: '甲\n[合并自另一客户] 老客户',
    peak_price: 0.5,
    business_type: '店铺',
    latitude: 39.4,
    site_photos: ['file:///1.jpg', 'file:///2.jpg'],
    onsite_visit_count: 1,
    phone_visit_count: 1,
    last_visit_at: '2026-04-02T12:00:00.000Z',
  };

  it('gives the kept customer the data, visits and files of both', async () => {
    const { kept, dropped } = await pair();
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    const customers = await getLocalCustomers();
    expect(customers).toMatchObject([{ id: kept, ...merged }]);
    expect(customers[0]?.businessType).toBeUndefined();
    expect(await getLocalVisits(kept)).toHaveLength(2);
    expect((await getAllLocalVisits()).map(({ customer_id }) => customer_id)).toEqual([kept, kept]);
    expect(namesOf(await getCustomerBills(kept))).toEqual(['三月.jpg', '四月.jpg']);
  });

  it('deletes nothing when any write fails, and succeeds on the second try', async () => {
    for (let failing = 0; ; failing++) {
      resetMemoryCaches();
      const { kept, dropped } = await pair();
      let writes = 0;
      // The note for the next start may fail without stopping the merge.
      const isNote = (key: string) => key === 'unfinished_visits';
      keyValueFaults.fail = (operation, key) => operation === 'set' && !isNote(key) && writes++ === failing;
      const done = await mergeCustomers(kept, dropped);
      keyValueFaults.fail = null;
      if (done) {
        expect(failing).toBeGreaterThan(3);
        return;
      }
      expect(await getLocalCustomer(dropped)).not.toBeNull();
      expect(await mergeCustomers(kept, dropped)).toBe(true);
      expect(await getLocalCustomer(kept)).toMatchObject(merged);
      expect(await getLocalVisits(kept)).toHaveLength(2);
      expect(namesOf(await getCustomerBills(kept))).toEqual(['三月.jpg', '四月.jpg']);
      expect(await photoNamesOf(kept)).toEqual(['新华超市']);
    }
  });

  it("refuses to merge a customer with itself or with one that doesn't exist", async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '新华超市' });
    expect(await mergeCustomers(id, id)).toBe(false);
    expect(await mergeCustomers(id, 'local_0')).toBe(false);
    expect(await getLocalCustomer(id)).not.toBeNull();
  });
});

describe('in the network edition', () => {
  beforeEach(() => signInOnPhone(company, '13900000005'));

  async function pair() {
    const kept = await addLocalCustomer({ shop_sign_name: '网上甲', remark: '甲', status: '我方已签约' });
    const dropped = await addLocalCustomer({ shop_sign_name: '网上乙', remark: '乙', wechat: 'yi' });
    await addLocalVisit(dropped.id, { visitType: '实地拜访', content: '见到老板', visitDate: '2026-03-01' });
    await saveCustomerContracts(dropped.id, [await file('合同')]);
    await bindPhoto(dropped);
    await addReminder(dropped, '去签合同');
    return { kept: kept.id, dropped: dropped.id };
  }

  it('moves visits and files to the kept customer and deletes the other one', async () => {
    const { kept, dropped } = await pair();
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    expect(await getLocalCustomer(dropped)).toBeNull();
    expect(await getLocalCustomer(kept)).toMatchObject({
      remark: '甲\n[合并自另一客户] 乙',
      wechat: 'yi',
      status: '我方已签约',
    });
    expect(await getLocalVisits(kept)).toMatchObject([{ content: '见到老板' }]);
    expect(namesOf(await getCustomerContracts(kept))).toEqual(['合同.jpg']);
  });

  it.each([
    'GET /uploads',
    'POST /api/v1/customer-files',
    'PUT /api/v1/customer-timeline',
    'PUT /api/v1/customers',
    'GET /api/v1/photo-records',
    'POST /api/v1/photo-records',
    'POST /api/v1/reminders',
    'DELETE /api/v1/reminders',
  ])('deletes nothing when %s is refused, and succeeds on the second try', async (request) => {
    const { kept, dropped } = await pair();
    // A binding that gets no answer is queued, so only a refusal makes the merge fail.
    company.faults.answer(request, 403, { code: 403, msg: '没有权限' });
    expect(await mergeCustomers(kept, dropped)).toBe(false);
    company.faults.clear();
    expect(await getLocalCustomer(dropped)).not.toBeNull();
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    expect(await getLocalCustomer(kept)).toMatchObject({ remark: '甲\n[合并自另一客户] 乙' });
    expect(await getLocalVisits(kept)).toHaveLength(1);
    expect(await getCustomerContracts(kept)).toHaveLength(1);
    expect(await photoNamesOf(kept)).toEqual(['网上甲']);
    expect(await remindersOf(kept)).toEqual(['去签合同']);
  });

  it('moves pending and refused visits to the kept customer', async () => {
    const { kept, dropped } = await pair();
    const add = (content: string) => addLocalVisit(dropped, { visitType: '实地拜访', content });
    company.faults.refuse(/./);
    await add('被退回');
    company.faults.clear();
    company.faults.answer('POST /api/v1/customer-timeline', 403, { code: 403, msg: '没有权限' });
    await flushPendingCustomerOps();
    company.faults.clear();
    company.faults.refuse('POST /api/v1/customer-timeline');
    await add('还没上传');
    company.faults.clear();
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    await flushPendingCustomerOps();
    const visits = (await getLocalVisits(kept)).map(({ content, _refused }) => [content, _refused]);
    expect(visits.sort()).toEqual([
      ['被退回', expect.any(String)],
      ['见到老板', undefined],
      ['还没上传', undefined],
    ]);
  });

  it('moves the visits of a customer that the backend refused', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '网上丁' });
    company.faults.refuse(/./);
    const visits = [{ visitType: '实地拜访', content: '见到老板' }];
    const saved = await saveVisitedCustomer(null, { shop_sign_name: '网上丁' }, visits);
    company.faults.clear();
    company.faults.answer('POST /api/v1/customers', 400, { code: 400, msg: '客户已存在' });
    await flushPendingCustomerOps();
    company.faults.clear();
    expect(await mergeCustomers(id, saved!.customer.id)).toBe(true);
    await flushPendingCustomerOps();
    expect(await company.as(people.wangLei).get(`/api/v1/customer-timeline?customer_id=${id}`)).toMatchObject(
      {
        data: [{ content: '见到老板' }],
      },
    );
  });

  it("doesn't merge an existing customer into one that the backend refuses", async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '网上庚' });
    let refused = '';
    await withoutSignal(
      async () => void (refused = (await addLocalCustomer({ shop_sign_name: '网上庚' })).id),
    );
    company.faults.answer('POST /api/v1/customers', 400, { code: 400, msg: '客户已存在' });
    await flushPendingCustomerOps();
    company.faults.refuse('POST /api/v1/customer-timeline');
    await addLocalVisit(id, { visitType: '实地拜访', content: '见到老板' });
    expect(await mergeCustomers(refused, id)).toBe(false);
    expect(await getLocalVisits(id)).toMatchObject([{ content: '见到老板' }]);
    company.faults.clear();
    expect(await mergeCustomers(refused, id)).toBe(true);
  });

  /** Texts are sent first, so no file is tried. */
  async function withoutSignal(work: () => Promise<unknown>) {
    company.faults.refuse(/./);
    await work();
    company.faults.clear();
  }

  it('uploads the visits of two merged customers that are both pending', async () => {
    const ids: string[] = [];
    await withoutSignal(async () => {
      for (const name of ['一店', '二店']) {
        const { id } = await addLocalCustomer({ shop_sign_name: name });
        await addLocalVisit(id, { visitType: '电话拜访', content: name });
        ids.push(id);
      }
    });
    const [kept, dropped] = ids as [string, string];
    company.faults.refuse('POST');
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    company.faults.clear();
    await flushPendingCustomerOps();
    const visits = await company
      .as(people.wangLei)
      .get(`/api/v1/customer-timeline?customer_id=${presentId(kept)}`);
    expect((visits.data as { content: string }[]).map(({ content }) => content).sort()).toEqual([
      '一店',
      '二店',
    ]);
  });

  const uploaded = async (kind: string, id: string) =>
    (await company.as(people.wangLei).get(`/api/v1/customer-files?customerId=${id}&kind=${kind}`)).data
      .length;

  it('uploads pending files and photos of the kept customer exactly once', async () => {
    const { kept, dropped } = await pair();
    const add = async (id: string, name: string) => {
      await changeCustomerFiles(id, 'contract', { added: [await file(name)] });
      await changeSitePhotos(id, { added: [(await file(`${name}照片`)).file_uri] });
    };
    await add(dropped, '乙');
    await withoutSignal(async () => {
      await updateLocalCustomer(kept, { wechat: 'jia' });
      await add(kept, '甲');
    });
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    await flushPendingCustomerOps();
    expect(await uploaded('contract', kept)).toBe(3);
    expect(readSitePhotos((await getLocalCustomer(kept))?.site_photos)).toHaveLength(2);
  });

  it('keeps a bill uploaded during the merge, even if the kept customer is pending', async () => {
    const dropped = await addLocalCustomer({ shop_sign_name: '网上戊' });
    await withoutSignal(async () => {
      await updateLocalCustomer(dropped.id, { wechat: 'wu' });
      await changeCustomerFiles(dropped.id, 'bill', { added: [await file('五月')] });
    });
    company.faults.refuse('POST /api/v1/customer');
    const kept = await addLocalCustomer({ shop_sign_name: '网上己' });
    const goOn = company.faults.hold('DELETE /api/v1/customers');
    const merging = mergeCustomers(kept.id, dropped.id);
    await eventually(() => expect(company.requests.at(-1)?.method).toBe('DELETE'));
    company.faults.clear();
    await flushPendingCustomerOps();
    goOn();
    expect(await merging).toBe(true);
    expect(await uploaded('bill', presentId(kept.id))).toBe(1);
  });

  it('succeeds when only the answer to the final deletion is lost', async () => {
    const { kept, dropped } = await pair();
    company.faults.dropAnswer('DELETE /api/v1/customers');
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    expect(await getLocalCustomer(dropped)).toBeNull();
  });

  it('moves own open appointments once despite lost answers, and leaves all others', async () => {
    const { kept, dropped } = await pair();
    const customer = (await getLocalCustomer(dropped))!;
    for (const content of ['去签合同', '', '带样品']) await addReminder(customer, content, '要盖公章');
    await updateLocalReminderStatus((await addReminder(customer, '已谈过')).id, 'completed');
    await company.as(people.kashgarAdmin).post('/api/v1/reminders', {
      customer_id: dropped,
      reminder_time: '2099-01-05 15:00',
      content: '同事的',
    });

    for (let attempt = 0; attempt < 3; attempt++) {
      company.faults.dropAnswer(attempt < 2 ? 'POST /api/v1/reminders' : 'DELETE /api/v1/reminders');
      expect(await mergeCustomers(kept, dropped)).toBe(false);
      company.faults.clear();
      resetMemoryCaches();
    }
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    expect(await remindersOf(kept)).toEqual(['去签合同', '去签合同', '带样品', '要盖公章']);
    expect(await remindersOf(dropped)).toEqual(['同事的', '已谈过']);
  });

  it('deletes no customer while a contract can neither be uploaded nor stored', async () => {
    const { kept, dropped } = await pair();
    company.faults.refuse('POST /api/v1/customer-files');
    fileFaults.fail = (operation, uri) => operation === 'write' && uri.startsWith(KEPT_FILES_FOLDER);
    expect(await mergeCustomers(kept, dropped)).toBe(false);
    fileFaults.fail = null;
    company.faults.clear();
    expect(namesOf(await getCustomerContracts(dropped))).toEqual(['合同.jpg']);
    expect(await mergeCustomers(kept, dropped)).toBe(true);
    expect(namesOf(await getCustomerContracts(kept))).toEqual(['合同.jpg']);
  });

  it("moves a photo that can't be uploaded yet to the kept customer", async () => {
    const kept = await addLocalCustomer({ shop_sign_name: '合并甲' });
    const { file_uri } = await file('site');
    company.faults.refuse('POST /api/v1/customer-files');
    const dropped = await addLocalCustomer({
      shop_sign_name: '合并乙',
      site_photos: JSON.stringify([file_uri]),
    });
    expect(await mergeCustomers(kept.id, dropped.id)).toBe(true);
    company.faults.clear();
    await flushPendingCustomerOps();
    const { data } = await company.as(people.wangLei).get(`/api/v1/customers/${kept.id}`);
    expect(data.sitePhotos).toEqual([expect.stringContaining('/uploads/')]);
  });

  it('merges a draft into a customer, but never a customer into a draft', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '网上丙' });
    const draft_bills = [await file('五月')];
    await saveDraftCustomer({ shop_sign_name: '网上丙草稿', phone: '13800138001', draft_bills });
    const draft = (await getLocalCustomers()).find(({ isDraft }) => isDraft)!.id;
    expect(await mergeCustomers(draft, id)).toBe(false);
    expect(await mergeCustomers(id, draft)).toBe(true);
    expect(await getLocalCustomer(id)).toMatchObject({ phone: '13800138001', shop_sign_name: '网上丙' });
    expect(namesOf(await getCustomerBills(id))).toEqual(['五月.jpg']);
    expect((await getLocalCustomers()).some(({ isDraft }) => isDraft)).toBe(false);
  });
});

it.each(['offline', 'network'] as const)(
  "%s edition: replaces a follow-up that is done with the other customer's open one",
  async (edition) => {
    await setAppMode(edition);
    if (edition === 'network') await signInOnPhone(company, people.wangLei);
    const add = (shop_sign_name: string, follow_up_date: string) =>
      addLocalCustomer({ shop_sign_name, follow_up_date, follow_up_time: '15:00', status: '有意向' });
    for (const [day, finish] of [
      [
        '2099-01-05',
        async (kept) => updateLocalReminderStatus((await addReminder(kept, '跟进')).id, 'completed'),
      ],
      [todayKey(), (_, dropped) => addLocalVisit(dropped.id, { content: '去过', visitDate: todayKey() })],
    ] as [string, (kept: Customer, dropped: Customer) => Promise<unknown>][]) {
      const [kept, dropped] = [await add('已完成甲', day), await add('已完成乙', '2099-01-09')];
      await finish(kept, dropped);
      expect(await mergeCustomers(kept.id, dropped.id)).toBe(true);
      expect(await getLocalCustomer(kept.id)).toMatchObject({ follow_up_date: '2099-01-09' });
      expect(await readFollowUpState(kept.id)).toBe('open');
    }
  },
);

it.each([
  ['offline', 'settled'],
  ['offline', 'open'],
  ['network', 'open'],
] as const)('%s edition: a follow-up moved to the kept customer stays %s', async (edition, state) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  // Later than the visits of the previous tests.
  vi.setSystemTime(Date.now() + 600_000);
  await setAppMode(edition);
  if (edition === 'network') await signInOnPhone(company, people.wangLei);
  const kept = await addLocalCustomer({ shop_sign_name: '同日甲', status: '有意向' });
  const dropped = await addLocalCustomer({ shop_sign_name: '同日乙', status: '有意向' });
  const visit = () => addLocalVisit(dropped.id, { visitType: '实地拜访', visitDate: todayKey() });
  const plan = async () => {
    await saveArrangedTime(dropped.id, todayKey());
    await updateLocalCustomer(dropped.id, { follow_up_date: todayKey(), follow_up_time: '15:00' });
  };
  for (const step of state === 'open' ? [visit, plan] : [plan, visit]) {
    await step();
    vi.setSystemTime(Date.now() + 60_000);
  }
  expect(await readFollowUpState(dropped.id)).toBe(state);
  expect(await mergeCustomers(kept.id, dropped.id)).toBe(true);
  expect(await readFollowUpState(kept.id)).toBe(state);
});

it('keeps the other phone number in the notes and counts visits once after failed attempts', async () => {
  await setAppMode('offline');
  const kept = await addLocalCustomer({ phone: '13800000001', remark: '老客户' });
  const dropped = await addLocalCustomer({ phone: '13800000002', contact_name: '李经理' });
  /** From the first write to the table on, all writes fail, including those that would undo it. */
  const breakOff = async (work: () => Promise<unknown>) => {
    sqliteFaults.fail = (sql) => {
      if (/^(INSERT|UPDATE)/.test(sql)) keyValueFaults.fail = (operation) => operation === 'set';
      return keyValueFaults.fail !== null;
    };
    await work().catch(() => undefined);
    sqliteFaults.fail = keyValueFaults.fail = null;
    await work();
  };
  await breakOff(() => addLocalVisit(dropped.id, { id: 'local_visit_1', visitType: '实地拜访' }));
  expect(await getLocalCustomer(dropped.id)).toMatchObject({ onsite_visit_count: 1 });
  await breakOff(() => mergeCustomers(kept.id, dropped.id));

  expect(await getLocalCustomers()).toMatchObject([
    { phone: '13800000001', remark: '老客户\n[合并自另一客户] 李经理 13800000002', onsite_visit_count: 1 },
  ]);
  expect(await getLocalVisits(kept.id)).toHaveLength(1);
});

it.each([
  [{ remark: '手写' }, { notes: '导入' }, '手写\n[合并自另一客户] 导入'],
  [{ notes: '导入' }, { remark: '手写' }, '导入\n[合并自另一客户] 手写'],
  [{ phone: '1' }, { phone: '2', remark: '手写' }, '手写\n[合并自另一客户] 2'],
])('combines the notes of both customers without duplicates: %o and %o', (own, other, remark) => {
  const dropped = { id: 'b', ...other };
  const kept = { id: 'a', ...own, ...mergedFields({ id: 'a', ...own }, dropped) };
  expect(kept.remark).toBe(remark);
  expect(mergedFields(kept, dropped)).toEqual({});
});

it.each([
  [{ peak_price: 0.6 }, { pricing_mode: 'fixed', contract_price: 0.4 }, 'tou'],
  [{ peak_price: 0 }, { pricing_mode: 'fixed', contract_price: 0.4 }, 'fixed'],
  [{ contract_price: 0.4 }, { pricing_mode: 'tou', peak_price: 0.6 }, 'fixed'],
  [{ pricing_mode: '', contract_price: 0.4 }, { pricing_mode: 'tou', peak_price: 0.6 }, 'fixed'],
  [{}, { contract_price: 0.4 }, 'fixed'],
  [{}, { pricing_mode: 'fixed' }, 'tou'],
])('merging a customer with %o and one with %o gives the pricing mode %s', (own, other, mode) => {
  const kept = { id: 'a', pricing_mode: 'tou', ...own };
  expect({ ...kept, ...mergedFields(kept, { id: 'b', ...other }) }.pricing_mode).toBe(mode);
});

it.each([
  [{ follow_up_date: '2026-03-01', follow_up_time: '09:00' }, '2099-01-05'],
  [{ follow_up_date: '2099-01-09', follow_up_time: '09:00' }, '2099-01-09'],
])('a customer with the follow-up %o has the one on %s after the merge', (own, day) => {
  const other = { follow_up_date: '2099-01-05', follow_up_time: '15:00' };
  const kept = { id: 'a', ...own };
  const merged = { ...kept, ...mergedFields(kept, { id: 'b', ...other }) };
  expect(merged).toMatchObject(day === other.follow_up_date ? other : own);
});
