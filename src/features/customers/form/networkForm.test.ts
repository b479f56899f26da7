import { beforeEach, expect, it, vi } from 'vitest';

import { delay } from '@/core/lib/async';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import { readSitePhotos } from '@/records/base/sitePhotos';
import type { CustomerFile } from '@/records/base/types';
import {
  addLocalCustomer,
  getLocalCustomerById,
  getLocalCustomers,
  readLocalCustomersRaw,
  saveDraftCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import { flushPendingCustomerOps } from '@/records/customers/onBackend/pendingQueue';
import { getLocalVisits } from '@/records/customers/visits';
import {
  changeCustomerFiles,
  getCustomerBills,
  saveCustomerBills,
  saveCustomerContracts,
} from '@/records/files/customerFiles';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import {
  addLocalOutcallCustomer,
  consumeOutcallDirty,
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
} from '@/records/leads';
import { getPhotoRecords, savePhotoRecord } from '@/records/photos';

import type { CustomerForm, FormChanges } from './customerFormState';
import { COMPLETE, openFormForTests, quiet } from './testing';

const company = await companyForTests({ seed: true });
const SALESMAN = '13900000005';
const OTHER_TEAM = '13900000009';

beforeEach(async () => {
  storedEntries.set('offline_username', '王磊');
  await signInOnPhone(company, SALESMAN);
  quiet();
});

let names = 0;
const newName = () => `表单客户 ${++names}`;
const onBackend = async (name: string) => {
  const { data } = await company.as(SALESMAN).get(`/api/v1/customers?keyword=${encodeURIComponent(name)}`);
  expect(data.list).toHaveLength(1);
  return data.list[0] as Record<string, unknown> & { id: string };
};
let files = 0;
const file = async (name: string): Promise<CustomerFile> => {
  const uri = `file:///cache/${name}`;
  await writeBytes(uri, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46]));
  const created_at = '2026-03-01T00:00:00.000Z';
  return {
    id: `${name} ${++files}`,
    customer_id: '',
    file_name: name,
    file_uri: uri,
    file_type: 'image',
    file_size: 8,
    created_at,
  };
};
const fileNames = async (id: string) => (await getCustomerBills(id)).map(({ file_name }) => file_name);

const edit = async (editId: string) => {
  const form = openFormForTests({ editId });
  await form.session.load();
  return form;
};
const editDraftOf = async (id: string) =>
  edit((await readLocalCustomersRaw()).find(({ draft_of }) => draft_of === id)!.id);

async function leadNamed(name: string): Promise<string> {
  await addLocalOutcallCustomer({ name, phone: '13700137000' });
  return (await getLocalOutcallCustomers()).find((lead) => lead.name === name)!.id;
}

it('a customer created offline is uploaded with its visit, files, lead and photo', async () => {
  const name = newName();
  const leadId = await leadNamed(name);
  const time = '2026-03-01T00:00:00.000Z';
  const place = { latitude: null, longitude: null, address: '' };
  const photo = { id: `photo_${name}`, photoUri: '', timestamp: time, createdAt: time, ...place };
  await savePhotoRecord(photo);

  const { session, fields, told } = openFormForTests({ convertFrom: leadId, photoRecordId: photo.id });
  await session.load();
  fields.change({ ...COMPLETE, shopSignName: name, status: '无意向', bills: [await file('三月.jpg')] });
  const leadList = {};
  consumeOutcallDirty(leadList);
  await company.offline();
  await session.save();
  expect(told).toEqual(['成功：创建成功\n已保存在手机上，稍后自动上传']);
  expect(consumeOutcallDirty(leadList), 'the lead list loads again').toBe(true);
  expect((await getLocalOutcallCustomer(leadId))?.converted_to).toMatch(/^pending_/);
  await company.online();

  await flushPendingCustomerOps();
  const { id } = await onBackend(name);
  expect(await getLocalVisits(id)).toMatchObject([{ content: '见到经理' }]);
  expect(await fileNames(id)).toEqual(['三月.jpg']);
  expect((await getLocalOutcallCustomers()).find((one) => one.name === name)).toMatchObject({
    converted_to: id,
  });
  expect((await getPhotoRecords()).find((one) => one.id === photo.id)).toMatchObject({ boundCustomerId: id });
});

it('a lead is no longer marked as converted once the backend refuses its customer', async () => {
  const name = newName();
  const leadId = await leadNamed(name);
  const { session, fields } = openFormForTests({ convertFrom: leadId });
  await session.load();
  fields.change({ ...COMPLETE, shopSignName: name, status: '无意向' });
  await company.offline();
  await session.save();
  await company.online();
  const leadList = {};
  consumeOutcallDirty(leadList);
  company.faults.answer(/^POST .*customers$/, 400, { code: 400, msg: '客户名称不可用' });
  await flushPendingCustomerOps();
  expect(consumeOutcallDirty(leadList), 'the lead list loads again').toBe(true);
  expect((await getLocalOutcallCustomer(leadId))?.converted_to).toBe('');
});

it('saving a refused customer again without changes resends it', async () => {
  const name = newName();
  const { session, fields } = openFormForTests();
  fields.change({ ...COMPLETE, shopSignName: name, status: '无意向' });
  await company.offline();
  await session.save();
  await company.online();
  company.faults.answer(/^POST .*customers$/, 400, { code: 400, msg: '客户名称不可用' });
  await flushPendingCustomerOps();
  company.faults.clear();
  const { id } = (await getLocalCustomers()).find(({ shop_sign_name }) => shop_sign_name === name)!;
  const again = openFormForTests({ editId: id });
  await again.session.load();
  await again.session.save();
  expect(await getLocalVisits((await onBackend(name)).id)).toMatchObject([{ content: '见到经理' }]);
});

it('an edit changes only the fields and files that the user changed', async () => {
  const name = newName();
  const { id } = await addLocalCustomer({
    shop_sign_name: name,
    status: '待跟进',
    remark: '旧备注',
    wechat: 'wx',
  });
  await saveCustomerBills(id, [await file('一月.jpg'), await file('二月.jpg')]);
  await saveCustomerContracts(id, [await file('合同.jpg')]);
  const { session, fields, told } = openFormForTests({ editId: id });
  await session.load();
  const march = await file('三月.jpg');
  // A colleague adds a bill while the form is open.
  await saveCustomerBills(id, [await file('四月.jpg')]);
  fields.change((form) => ({
    ...COMPLETE,
    shopSignName: name,
    status: '无意向',
    wechat: '',
    bills: [...form.bills.filter(({ file_name }) => file_name !== '一月.jpg'), march],
    contracts: [],
  }));
  await session.save();
  expect(told).toEqual(['成功：编辑成功']);
  expect(await onBackend(name)).toMatchObject({ customerStatus: '无意向', wechat: null, lat: 39.4 });
  expect((await fileNames(id)).sort()).toEqual(['三月.jpg', '二月.jpg', '四月.jpg']);
  const { data } = await company.as(SALESMAN).get(`/api/v1/customer-files?customerId=${id}&kind=contract`);
  expect(data).toEqual([]);
});

it.each(['an open form', 'a draft'])(
  'files removed from %s during their upload stay removed',
  async (place) => {
    const { id } = await addLocalCustomer({ shop_sign_name: newName() });
    company.faults.refuse('POST /api/v1/customer-files');
    await changeSitePhotos(id, { added: [(await file('门头.jpg')).file_uri] });
    await changeCustomerFiles(id, 'bill', { added: [await file('一月.jpg')] });
    let { session, fields } = await edit(id);
    expect(fields.current()).toMatchObject({
      sitePhotos: [expect.any(String)],
      bills: [{ file_name: '一月.jpg' }],
    });
    fields.change({ sitePhotos: [], bills: [] });
    if (place === 'a draft') await session.saveDraft();
    company.faults.clear();
    await flushPendingCustomerOps();
    if (place === 'a draft') ({ session, fields } = await editDraftOf(id));
    else await session.refresh();
    expect(fields.current()).toMatchObject({ sitePhotos: [], bills: [] });
  },
);

it('a bill removed in a draft is deleted, even if the draft is finished offline after a restart', async () => {
  const { id, session, fields } = await openedByTwo();
  await saveCustomerBills(id, [await file('一月.jpg'), await file('二月.jpg')]);
  await session.refresh();
  fields.change(({ bills }) => ({ bills: bills.slice(1) }));
  await session.saveDraft();
  await company.offline();
  // The pending change makes the customer available offline, but not the bills.
  await updateLocalCustomer(id, { wechat: 'wx' });
  resetMemoryCaches();
  const second = await edit(id);
  second.fields.change({ department: '工程部' });
  await second.session.saveDraft();
  await (await editDraftOf(id)).session.save();
  await company.online();
  await flushPendingCustomerOps();
  expect(await fileNames(id)).toEqual(['二月.jpg']);
});

it('a draft stays if its bill is refused, and saving it again uploads the bill', async () => {
  const { id, session, fields } = await openedByTwo();
  fields.change({ bills: [await file('一月.jpg')] });
  await session.saveDraft();
  const later = await editDraftOf(id);
  company.faults.answer('POST /api/v1/customer-files', 400, { code: 400, msg: '文件太大' }, 1);
  await later.session.save();
  expect(later.told).toEqual(['错误：文件太大']);
  expect(await readLocalCustomersRaw()).toMatchObject([{ draft_of: id }]);
  await later.session.save();
  expect(await fileNames(id)).toEqual(['一月.jpg']);
  expect(await readLocalCustomersRaw()).toEqual([]);
});

const WAITING = {
  region: '疏勒县',
  address: '人民路 1 号',
  businessType: '酒店',
  visitType: '实地拜访',
  customerStatus: '有意向',
  remark: '见过经理',
  monthlyVolume: 12,
  lat: 39,
  lng: 76,
  followUpDate: '2027-01-05',
  followUpTime: '09:30',
  contractPrice: 0.31,
  sitePhotos: ['/uploads/a.jpg', '/uploads/b.jpg'],
};
/** What a colleague enters while the form is open. */
const SIGNED = {
  customerStatus: '我方已签约',
  contactName: '刘洋',
  contactPhone: '13800138000',
  legalPerson: '马海涛',
  legalPersonPhone: '13800138008',
  followUpDate: '2027-06-01',
  followUpTime: '16:00',
  pricingMode: 'fixed',
  contractPrice: 0.33,
  remark: '合同已签',
  sitePhotos: ['/uploads/a.jpg', '/uploads/b.jpg', '/uploads/c.jpg'],
};

async function openedByTwo() {
  const name = newName();
  const { data } = await company.as(SALESMAN).post('/api/v1/customers', { ...WAITING, shopSignName: name });
  const form = openFormForTests({ editId: data.id });
  await form.session.load();
  const colleague = (changes: object) => company.as(SALESMAN).put(`/api/v1/customers/${data.id}`, changes);
  return { ...form, name, id: data.id as string, colleague };
}

it.each(['saved', 'kept as a draft and saved later'])(
  'a form that is %s keeps what colleagues have changed since it was opened',
  async (way) => {
    const { name, id, session, fields, told, colleague } = await openedByTwo();
    fields.change(({ sitePhotos }) => ({ department: '工程部', sitePhotos: sitePhotos.slice(1) }));
    await colleague(SIGNED);
    if (way === 'saved') {
      await session.save();
    } else {
      await session.saveDraft();
      const later = await editDraftOf(id);
      later.fields.change({ syncsCalendar: false });
      await later.session.save();
      told.push(...later.told);
    }
    expect(told).toEqual([expect.stringMatching(/^成功：/)]);
    expect(await onBackend(name)).toMatchObject({
      ...SIGNED,
      department: '工程部',
      sitePhotos: ['/uploads/b.jpg', '/uploads/c.jpg'],
    });
    expect(await getLocalVisits(id)).toEqual([]);
  },
);

it("a draft of changes shows and keeps a colleague's later changes to the customer", async () => {
  const { name, id, session, fields, colleague } = await openedByTwo();
  // An imported customer has no renewal date yet, so the form suggests one.
  await colleague({ ...SIGNED, contractExpiryDate: '2026-12-31' });
  await session.refresh();
  fields.change({ wechat: 'liu88' });
  await session.saveDraft();
  const renewed = {
    contactPhone: '13800138009',
    contractExpiryDate: '2028-12-31',
    renewalDate: '2028-11-01',
    renewalStatus: '已完成次年续签',
  };
  await colleague(renewed);
  const later = await editDraftOf(id);
  expect(later.fields.current()).toMatchObject({ phone: '13800138009', wechat: 'liu88' });
  await later.session.save();
  expect(later.told).toEqual([expect.stringMatching(/^成功：/)]);
  expect(await onBackend(name)).toMatchObject({ ...renewed, wechat: 'liu88' });
});

it("a draft made offline keeps what was typed over a colleague's unseen changes", async () => {
  const { id, colleague } = await openedByTwo();
  await colleague({ customerStatus: '待跟进', followUpDate: '2027-01-20' });
  await company.offline();
  const { session, fields } = await edit(id);
  const typed = { status: '到期未续约', followUpDate: '2027-01-08', phone: '13900139001' };
  fields.change(typed);
  await session.saveDraft();
  await company.online();
  expect((await editDraftOf(id)).fields.current()).toMatchObject(typed);
});

it("a draft finished offline after a restart is uploaded and keeps colleagues' changes", async () => {
  const { name, id, session, fields, colleague } = await openedByTwo();
  fields.change({ status: '待跟进', wechat: 'liu88', content: '老板不在' });
  await session.saveDraft();
  await colleague({ contactName: '刘洋', contractPrice: 0.33 });
  await company.offline();
  resetMemoryCaches();
  const later = await editDraftOf(id);
  await later.session.save();
  expect(later.told).toEqual([expect.stringMatching(/^成功：/)]);
  await company.online();
  await flushPendingCustomerOps();
  expect(await onBackend(name)).toMatchObject({
    ...{ customerStatus: '待跟进', wechat: 'liu88', remark: '老板不在' },
    ...{ contactName: '刘洋', contractPrice: 0.33 },
  });
  expect((await getLocalVisits(id)).map(({ content }) => content).sort()).toEqual([
    '客户状态：有意向 → 待跟进',
    '老板不在',
  ]);
});

it.each(['network', 'offline'])(
  '%s: editing a customer continues its draft, with what a colleague has changed since',
  async (edition) => {
    storedEntries.set('app_mode', edition);
    const { id } = await addLocalCustomer({
      ...{ shop_sign_name: newName(), status: '待跟进', route: '疏勒县', address: '人民路', wechat: 'wx' },
      ...{ business_type: '酒店', visit_type: '实地拜访', monthly_volume: 12, remark: '旧备注' },
      legal_person_name: '买买提',
      ...{ follow_up_date: '2027-01-05', follow_up_time: '09:30', latitude: 39, longitude: 76 },
      site_photos: ['/uploads/a.jpg', '/uploads/b.jpg'],
    });
    const draft = async (change: (form: CustomerForm) => FormChanges) => {
      const { session, fields } = openFormForTests({ editId: id });
      await session.load();
      fields.change(change);
      await session.saveDraft();
    };
    const bills = [await file('一月.jpg'), await file('二月.jpg')] as const;
    await saveCustomerBills(id, [await file('去年.jpg')]);
    await draft(({ sitePhotos }) => ({
      ...{ wechat: '', department: '工程部', content: '见到经理', bills: [bills[0]] },
      ...{ region: '__custom__', customRegion: '兵团五师', status: '有意向' },
      sitePhotos: [...sitePhotos.slice(1), '/uploads/c.jpg'],
    }));
    // Changes by a colleague in the meantime.
    await updateLocalCustomer(id, {
      contact_name: '刘洋',
      contact_person: '刘洋',
      follow_up_date: '2027-02-02',
    });
    await draft((form) => ({
      ...{ department: '市场部', legalPersonName: '', followUpTime: '11:00' },
      bills: [...form.bills, bills[1]],
      sitePhotos: [...form.sitePhotos, '/uploads/d.jpg'],
    }));

    const drafts = async () => (await readLocalCustomersRaw()).filter(({ draft_of }) => draft_of === id);
    expect(await drafts()).toHaveLength(1);
    const { session, fields, told } = await edit(id);
    const photos = ['b', 'c', 'd'].map((name) => `/uploads/${name}.jpg`);
    expect(fields.current()).toMatchObject({ contactName: '刘洋', status: '有意向', sitePhotos: photos });
    await session.save();
    expect(told).toEqual([expect.stringMatching(/^成功：/)]);
    expect(await drafts()).toEqual([]);
    const customer = (await getLocalCustomerById(id))!;
    expect(customer).toMatchObject({
      ...{ route: '兵团五师', status: '有意向', remark: '见到经理', contact_name: '刘洋' },
      ...{ follow_up_date: '2027-02-02', follow_up_time: '11:00' },
    });
    expect([customer.wechat, customer.legal_person_name, customer.department]).toEqual([
      null,
      null,
      '市场部',
    ]);
    expect(readSitePhotos(customer.site_photos).sort()).toEqual([...photos].sort());
    expect((await fileNames(id)).sort()).toEqual(['一月.jpg', '二月.jpg']);
    expect(await getLocalVisits(id)).toContainEqual(expect.objectContaining({ content: '见到经理' }));
  },
);

it.each([
  ['network', 'saved'],
  ['network', 'kept as a draft'],
  ['offline', 'saved'],
  ['offline', 'kept as a draft'],
])('%s: correcting an imported signed customer, %s, adds no visit or contract date', async (edition, way) => {
  storedEntries.set('app_mode', edition);
  const { id } = await addLocalCustomer({
    ...{
      shop_sign_name: newName(),
      status: '我方已签约',
      route: '疏勒县',
      address: '人民路',
      wechat: 'wx',
    },
    ...{ business_type: '酒店', visit_type: '实地拜访', monthly_volume: 12, latitude: 39, longitude: 76 },
    ...{ contact_person: '刘洋', contact_phone: '13800138000' },
    ...{ legal_person_name: '买买提', legal_person_phone: '13900139000' },
  });
  const change = async (editId: string, changes: FormChanges, step: 'save' | 'saveDraft') => {
    const { session, fields, told } = openFormForTests({ editId });
    await session.load();
    expect(session.current().needsNote).toBe(false);
    fields.change(changes);
    await session[step]();
    return told;
  };
  if (way === 'saved') {
    expect(await change(id, { wechat: 'wx2' }, 'save')).toEqual([expect.stringMatching(/^成功：/)]);
  } else {
    await change(id, { wechat: 'wx2' }, 'saveDraft');
    const draft = (await readLocalCustomersRaw()).find(({ draft_of }) => draft_of === id)!;
    expect(await change(draft.id, {}, 'save')).toEqual([expect.stringMatching(/^成功：/)]);
  }
  const customer = (await getLocalCustomerById(id))!;
  expect([customer.wechat, customer.contract_date ?? null]).toEqual(['wx2', null]);
  expect(await getLocalVisits(id)).toEqual([]);
  await change(id, { content: '见到经理' }, 'save');
  expect(await getLocalVisits(id)).toMatchObject([{ visitType: '实地拜访', content: '见到经理' }]);
});

it("shows contracts as unknown, not as missing, while they can't be loaded", async () => {
  const { id, session } = await openedByTwo();
  await saveCustomerContracts(id, [await file('合同.jpg')]);
  await company.offline();
  await updateLocalCustomer(id, { department: '工程部' });
  resetMemoryCaches();
  await session.load();
  expect(session.current()).toMatchObject({ phase: 'ready', areFilesKnown: false });
  await company.online();
  await session.refresh();
  expect(session.current().areFilesKnown).toBe(true);
  expect(session.fields.current().contracts).toMatchObject([{ file_name: '合同.jpg' }]);
});

it('saving an unchanged form sends nothing', async () => {
  const { session, told } = await openedByTwo();
  company.faults.refuse(/^(PUT|POST) .*customer/);
  await session.save();
  expect(told).toEqual([expect.stringMatching(/^成功：/)]);
});

it('a late answer fills only untouched fields, and related fields are saved together', async () => {
  const { name, session, fields, colleague } = await openedByTwo();
  fields.change({
    status: '待跟进',
    followUpTime: '11:00',
    address: '胜利路 2 号',
    latitude: null,
    longitude: null,
  });
  await colleague({ ...SIGNED, lat: 38, lng: 75 });
  await session.refresh();
  expect(fields.current()).toMatchObject({
    status: '待跟进',
    followUpDate: '2027-06-01',
    followUpTime: '11:00',
    contactName: '刘洋',
    latitude: null,
  });
  await colleague({ followUpDate: '2027-07-01', contactName: '陈静' });
  await session.save();
  expect(await onBackend(name)).toMatchObject({
    customerStatus: '待跟进',
    followUpDate: '2027-06-01',
    followUpTime: '11:00',
    contactName: '陈静',
    contractPrice: 0.33,
  });
});

it('names the files that could not be saved, and why, before reporting success', async () => {
  const name = newName();
  const { session, fields, told } = openFormForTests();
  fields.change({
    ...COMPLETE,
    shopSignName: name,
    status: '无意向',
    bills: [await file('三月.jpg')],
    sitePhotos: [(await file('door.jpg')).file_uri],
  });
  company.faults.answer('POST /api/v1/customer-files', 403, { code: 403, msg: '管理员已关闭上传' });
  await session.save();
  expect(told).toEqual([
    '照片上传失败：现场照片未能上传到云端，已保留在本机，可稍后在客户详情补传',
    '错误：以下附件未能保存：三月.jpg\n管理员已关闭上传',
    '成功：创建成功',
  ]);
});

it("doesn't report a stored bill as failed when deleting another one is refused", async () => {
  const { id } = await addLocalCustomer({ shop_sign_name: newName(), remark: '旧备注' });
  await saveCustomerBills(id, [await file('一月.jpg')]);
  const { session, fields, told } = openFormForTests({ editId: id });
  await session.load();
  fields.change({ ...COMPLETE, status: '无意向', bills: [await file('二月.jpg')] });
  company.faults.answer(/DELETE .*customer-files/, 403, { code: 403, msg: '没有删除权限' });
  await session.save();
  expect(told[0]).toBe('错误：没有删除权限');
  expect((await fileNames(id)).sort()).toEqual(['一月.jpg', '二月.jpg']);
});

it('saving a draft of changes moves its photos to the existing customer', async () => {
  const name = newName();
  const { id } = await addLocalCustomer({ shop_sign_name: name, remark: '旧备注' });
  await saveCustomerBills(id, [await file('一月.jpg')]);
  await saveDraftCustomer({
    id,
    shop_sign_name: name,
    remark: '旧备注',
    site_photos: ['https://x.test/a.jpg'],
  });
  const [draft] = await readLocalCustomersRaw();
  const { session, fields } = openFormForTests({ editId: draft!.id });
  await session.load();
  expect(fields.current().bills).toHaveLength(1);
  fields.change({ ...COMPLETE, shopSignName: name, status: '无意向', content: '旧备注' });
  await session.save();
  expect(await onBackend(name)).toMatchObject({ id, sitePhotos: ['https://x.test/a.jpg'] });
  expect(await fileNames(id)).toEqual(['一月.jpg']);
  expect(await readLocalCustomersRaw()).toEqual([]);
});

it('saving the draft of a new customer uploads its files', async () => {
  const name = newName();
  const first = openFormForTests();
  first.fields.change({ ...COMPLETE, shopSignName: name, status: '无意向', bills: [await file('三月.jpg')] });
  await first.session.saveDraft();
  const [draft] = await readLocalCustomersRaw();
  // The draft's bills are changed outside the form, as by a merge.
  await changeCustomerFiles(draft!.id, 'bill', { added: [await file('一月.jpg'), await file('二月.jpg')] });
  const { session, fields, told } = openFormForTests({ editId: draft!.id });
  await session.load();
  fields.change(({ bills }) => ({ bills: bills.filter(({ file_name }) => file_name !== '一月.jpg') }));
  await session.save();
  expect(told).toEqual(['成功：编辑成功']);
  expect(await fileNames((await onBackend(name)).id)).toEqual(['二月.jpg', '三月.jpg']);
});

it("asks about a duplicate known only to the backend, without opening one the user can't read", async () => {
  const name = newName();
  await company.as(OTHER_TEAM).post('/api/v1/customers', { shopSignName: name });
  const { session, fields, told, answers, screen } = openFormForTests();
  fields.change({ ...COMPLETE, shopSignName: name });
  answers.push(true);
  await session.save();
  await expect.poll(() => told).toEqual([expect.stringContaining('检测到可能重复的客户')]);
  expect(screen.opened).toEqual([]);

  told.length = 0;
  answers.push(false, false);
  await session.save();
  await expect
    .poll(() => told)
    .toEqual([expect.stringContaining('检测到可能重复的客户'), expect.stringContaining('确认仍要新建？')]);
  expect(session.current().phase).toBe('ready');
});

it('stores a new customer before asking about duplicates, and sends it only once confirmed', async () => {
  const name = newName();
  await addLocalCustomer({ shop_sign_name: name });
  const { session, fields, answers } = openFormForTests();
  await session.load();
  fields.change({ ...COMPLETE, shopSignName: name });
  const waiting = () => storedEntries.get('pending_customer_ops');
  const saveAndChoose = async (choice: string) => {
    shownAlerts.length = 0;
    const saving = session.save();
    await eventually(() => expect(shownAlerts).toHaveLength(1));
    // If the app ends now, the customer is still there afterwards, and only once.
    expect(waiting()).toContain('保存未完成，请打开后重新保存');
    await session.interrupt();
    expect(storedEntries.get('interrupted_forms') ?? '[]').toBe('[]');
    await session.resume();
    await onBackend(name);
    shownAlerts[0]!.buttons!.find(({ text }) => text === choice)!.onPress!();
    await saving;
    expect(waiting()).toBe('[]');
  };
  await saveAndChoose('取消');
  await onBackend(name);
  answers.push(false, true);
  await saveAndChoose('继续保存');
  const { data } = await company.as(SALESMAN).get(`/api/v1/customers?keyword=${encodeURIComponent(name)}`);
  expect(data.total).toBe(2);
});

it('reports a duplicate found after saving, but never the new customer itself', async () => {
  const name = newName();
  await company.as(OTHER_TEAM).post('/api/v1/customers', { shopSignName: name });
  const release = company.faults.hold(/customer-duplicates/);
  company.faults.dropAnswer(/POST .*customers$/, 1);
  const { session, fields, told } = openFormForTests();
  fields.change({ ...COMPLETE, shopSignName: name, status: '无意向' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  void session.save();
  await vi.waitFor(() => expect(told).toHaveLength(1), { timeout: 20_000, interval: 100 });
  vi.useRealTimers();
  expect(told).toEqual([expect.stringMatching(/^成功：创建成功/)]);
  const sending = flushPendingCustomerOps();
  // Long enough to send the customer if it didn't wait for the duplicate check.
  await delay(300);
  release();
  await eventually(() => expect(told[1]).toMatch(/^检测到可能重复的客户：系统里已有相似客户：[^「]*$/));
  expect(told[1]).toContain(' 1. ');
  expect(told[1]).not.toContain(' 2. ');
  await sending;
  await flushPendingCustomerOps();
  await onBackend(name);
});

it('saves straight to the backend when the phone is full, without a duplicate after a lost answer', async () => {
  const name = newName();
  keyValueFaults.fail = (verb) => verb === 'set';
  company.faults.dropAnswer(/POST .*customers$/, 1);
  const { session, fields, told } = openFormForTests();
  fields.change({ ...COMPLETE, shopSignName: name, status: '无意向' });
  await session.save();
  expect([told, session.current().phase]).toEqual([[expect.stringMatching(/^错误：网络请求失败/)], 'ready']);
  fields.change({ department: '工程部' });
  await session.save();
  expect(told[1]).toBe('成功：创建成功');
  expect(await onBackend(name)).toMatchObject({ department: '工程部' });
});
