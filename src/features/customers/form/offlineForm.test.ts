import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { delay } from '@/core/lib/async';
import { todayKeyPlus } from '@/core/lib/dateKeys';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { calendarBook } from '@/platform/calendar/index.node';
import { writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import type { CustomerFile } from '@/records/base/types';
import {
  addLocalCustomer,
  deleteLocalCustomer,
  getLocalCustomerById,
  readLocalCustomersRaw,
  saveDraftCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import { addLocalVisit, getLocalVisits } from '@/records/customers/visits';
import { getCustomerBills, getCustomerContracts, saveCustomerBills } from '@/records/files/customerFiles';
import { addLocalOutcallCustomer, consumeOutcallDirty, getLocalOutcallCustomers } from '@/records/leads';

import { accountNumber, typedAddress } from './formRules';
import { COMPLETE, openFormForTests, quiet } from './testing';

beforeEach(() => {
  resetMemoryCaches();
  storedEntries.set('app_mode', 'offline');
  storedEntries.set('offline_username', '王磊');
  quiet();
});

afterEach(() => void vi.useRealTimers());

const only = async () => {
  const customers = await readLocalCustomersRaw();
  expect(customers).toHaveLength(1);
  return customers[0]!;
};
const edit = async (id: string) => {
  const form = openFormForTests({ editId: id });
  await form.session.load();
  return form;
};
type Form = Awaited<ReturnType<typeof edit>>;
const editDraftOf = async (id: string) =>
  edit((await readLocalCustomersRaw()).find(({ draft_of }) => draft_of === id)!.id);
const visits = async (id: string) =>
  (await getLocalVisits(id)).map(({ visitType, content }) => `${visitType} ${content}`);
const picture = async (name: string) => {
  await writeBytes(`file:///cache/${name}`, new Uint8Array([0xff, 0xd8, 0xff, 0xe0]));
  return `file:///cache/${name}`;
};
const bill = async (name: string): Promise<CustomerFile> => ({
  id: name,
  customer_id: '',
  file_name: name,
  file_uri: await picture(name),
  file_type: 'image',
  file_size: 4,
  created_at: '2026-03-01T00:00:00.000Z',
});

const stored = () => ({
  shop_sign_name: '天山酒店',
  route: '疏勒县',
  address: '人民路',
  business_type: '酒店',
  visit_type: '电话拜访',
  status: '待跟进',
  monthly_volume: 12,
  follow_up_date: '2026-03-05',
  latitude: 39,
  longitude: 76,
  shop_sign_image: 'file:///sign.jpg',
  site_photos: [{ uri: 'file:///a.jpg', name: '大门' }],
  created_by: '李娜',
});

describe('a new customer', () => {
  it('is stored with its first visit, photos, files and the follow-up in the calendar', async () => {
    const { session, fields, told } = openFormForTests();
    fields.change({
      ...COMPLETE,
      contactName: ' 张经理 ',
      phone: '13800138000',
      visitDate: '2026-03-04',
      accountNumbers: ['1', ' ', '2'],
      monthlyVolume: '3-5万度电',
      sitePhotos: [await picture('door.jpg')],
    });
    // The bill is still being copied when the user saves.
    const picking = delay(20).then(async () => [await bill('三月.jpg')]);
    void fields.addPicked('bills', picking);
    await session.save();
    const customer = await only();
    expect(customer).toMatchObject({
      status: '待跟进',
      contact_name: '张经理',
      contact_person: '张经理',
      phone: '13800138000',
      contact_phone: '13800138000',
      account_number: '1,2',
      monthly_volume: 3,
      company_name: null,
      renewal_date: null,
      follow_up_time: '10:30',
      created_by: '王磊',
      last_visit_at: '2026-03-04T12:00:00.000Z',
      site_photos: [expect.stringContaining('/customer_files/')],
    });
    expect(await visits(customer.id)).toEqual(['实地拜访 见到经理']);
    expect(await getCustomerBills(customer.id)).toMatchObject([{ id: '三月.jpg', customer_id: customer.id }]);
    expect([...calendarBook.events.values()]).toMatchObject([{ title: '【Kelvane】拜访 - 天山酒店' }]);
    expect(told).toEqual(['成功：客户已保存，并同步到系统日历']);
  });

  it('has its form closed a second after saving, if that is still on screen', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    for (const isShown of [true, false]) {
      const { session, fields, told, screen } = openFormForTests();
      fields.change({ ...COMPLETE, status: '无意向', shopSignName: `酒店 ${isShown}` });
      await session.save();
      expect(told).toEqual(['成功：创建成功']);
      await session.save();
      await session.saveDraft();
      screen.isShown = isShown;
      await vi.advanceTimersByTimeAsync(1000);
      expect(screen.left).toBe(isShown ? 1 : 0);
      await session.leave();
      expect(told).toHaveLength(1);
    }
    expect(await readLocalCustomersRaw()).toHaveLength(2);
  });

  it('asks for confirmation when its form is left, even before it has a name', async () => {
    for (const entered of [{ content: '变压器在后院' }, { sitePhotos: ['file:///cache/door.jpg'] }]) {
      const { session, fields, told, answers, screen } = openFormForTests();
      fields.change(entered);
      answers.push(false);
      await session.leave();
      expect([screen.left, told]).toEqual([0, [expect.stringContaining('尚未保存')]]);
    }
  });

  it('that looks like a duplicate is stored only after two confirmations', async () => {
    await addLocalCustomer({ shop_sign_name: '天山酒店', phone: '+86 138-0013-8000' });
    const { session, fields, told, answers, screen } = openFormForTests();
    fields.change({ ...COMPLETE, phone: '13800138000' });
    const saveAndChoose = async (choice: string) => {
      shownAlerts.length = 0;
      const saving = session.save();
      await vi.waitFor(() => expect(shownAlerts).toHaveLength(1));
      expect(session.current().phase).toBe('asking');
      const { title, message, buttons } = shownAlerts[0]!;
      expect([title, message]).toEqual([
        '发现重复客户',
        '门头名称"天山酒店"已存在\n手机号"13800138000"已存在',
      ]);
      buttons!.find(({ text }) => text === choice)!.onPress!();
      await saving;
    };
    await saveAndChoose('取消');
    expect([told, session.current().phase]).toEqual([[], 'ready']);

    answers.push(true);
    await saveAndChoose('继续保存');
    expect(screen.opened).toEqual([['/customer-create', { editId: (await only()).id }]]);
    expect(told[0]).toMatch(/^检测到可能重复的客户：系统里已有相似客户：\n\n【门头名称重复】天山酒店/);

    answers.push(false, true);
    await saveAndChoose('继续保存');
    expect(session.current().phase).toBe('saved');
    expect((await readLocalCustomersRaw())[1]).toMatchObject({ acknowledgeDuplicate: true });
  });

  it('gets no contract if the signed status was tapped by mistake', async () => {
    const { session, fields } = openFormForTests();
    fields.change(COMPLETE);
    for (const status of ['我方已签约', '有意向']) session.chooseStatus(status);
    await session.save();
    expect(await only()).toMatchObject({
      status: '有意向',
      contract_date: null,
      contract_expiry_date: null,
      contract_process: null,
      flat_price: null,
    });
  });

  it('that cannot be stored stays in the form', async () => {
    const { session, fields, told, screen } = openFormForTests();
    fields.change(COMPLETE);
    keyValueFaults.fail = (action, key) => action === 'set' && key === 'local_customers';
    await session.save();
    await session.saveDraft();
    expect(told).toEqual([expect.stringMatching(/^错误：/), '提示：保存草稿失败']);
    expect([session.current().phase, screen.left]).toEqual(['ready', 0]);
    keyValueFaults.fail = null;
    await session.save();
    expect((await only()).shop_sign_name).toBe('天山酒店');
  });

  it('created from a lead takes over its data and marks the lead as converted', async () => {
    await addLocalOutcallCustomer({
      name: '昆仑饭店',
      phone: '13700137000',
      customer_status: '有意向',
      electricity_usage: '120万度电以上',
      usage_monthly_kwh: 2_000_000,
      meter_number: '77',
      last_note: '老板出差',
      price_mode: '固定价',
      fixed_price: 0.33,
    });
    const [lead] = await getLocalOutcallCustomers();
    const { session, fields } = openFormForTests({ convertFrom: lead!.id });
    await session.load();
    expect(fields.current()).toMatchObject({
      shopSignName: '昆仑饭店',
      companyName: '昆仑饭店',
      status: '有意向',
      followUpDate: '',
      monthlyVolume: '200',
      content: '电表户号：77\n备注：老板出差',
      pricingMode: 'fixed',
      fixedPrice: '0.33',
    });
    fields.change({ ...COMPLETE, shopSignName: '昆仑饭店' });
    const leadList = {};
    consumeOutcallDirty(leadList);
    await session.save();
    expect(await getLocalOutcallCustomers()).toMatchObject([{ converted_to: (await only()).id }]);
    expect(consumeOutcallDirty(leadList), 'the lead list loads again').toBe(true);
  });

  it('created from a signed lead gets no default contract', async () => {
    await addLocalOutcallCustomer({ name: '昆仑饭店', phone: '13700137000', customer_status: '我方已签约' });
    const [lead] = await getLocalOutcallCustomers();
    const { session, fields } = openFormForTests({ convertFrom: lead!.id });
    await session.load();
    expect(fields.current()).toMatchObject({ status: '我方已签约', contractDate: '', fixedPrice: '' });
  });
});

it.each<[string, object, string]>([
  ['without any input', {}, '2026-03-05'],
  ['with a name', { shopSignName: '天山酒店' }, '2026-03-04'],
  ['with a chosen visit date', { visitDate: '2026-03-04' }, '2026-03-04'],
])('a form left open overnight, %s, has the right visit date', async (_, typed, day) => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-04T18:00') });
  const { session, fields } = openFormForTests();
  await session.load();
  session.chooseStatus('有意向');
  session.chooseStatus('待跟进');
  fields.change(typed);
  vi.setSystemTime(new Date('2026-03-05T08:00'));
  await session.refresh();
  expect(fields.current()).toMatchObject({ ...typed, visitDate: day });
  expect(fields.current().followUpDate).toBe(day === '2026-03-05' ? '' : '2026-03-04');
});

describe('an edited customer', () => {
  const noted = { ...stored(), remark: '旧备注' };

  it('gets a visit for its new status and one for its new note', async () => {
    const { id } = await addLocalCustomer(noted);
    await saveCustomerBills(id, [await bill('三月.jpg')]);
    const { session, fields, told } = await edit(id);
    fields.change({ status: '无意向', content: '不再联系', bills: [] });
    await session.save();
    expect(await visits(id)).toEqual(['状态 客户状态：待跟进 → 无意向', '电话拜访 不再联系']);
    expect(await only()).toMatchObject({
      remark: '不再联系',
      follow_up_date: null,
      created_by: '李娜',
      last_edited_by: '王磊',
      // The form doesn't show these fields, or the user left them unchanged.
      shop_sign_image: 'file:///sign.jpg',
      site_photos: [{ uri: 'file:///a.jpg', name: '大门' }],
    });
    expect(await getCustomerBills(id)).toEqual([]);
    expect(told).toEqual(['成功：编辑成功']);
  });

  it('gets its visit on the earlier date that was chosen', async () => {
    const { id } = await addLocalCustomer(noted);
    const { session, fields } = await edit(id);
    fields.change({ visitDate: todayKeyPlus(-2), content: '看了配电房' });
    await session.save();
    expect(await getLocalVisits(id)).toMatchObject([{ visitDate: todayKeyPlus(-2), content: '看了配电房' }]);
  });

  it('gets its visit on the day it was entered, even if saved the next morning', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-04T18:00') });
    const { id } = await addLocalCustomer(noted);
    const { session, fields } = await edit(id);
    fields.change({ content: '看了配电房' });
    vi.setSystemTime(new Date('2026-03-05T08:00'));
    await session.refresh();
    await session.save();
    expect(await getLocalVisits(id)).toMatchObject([{ visitDate: '2026-03-04' }]);
  });

  it('keeps the other account numbers of its cell in an imported list when one is corrected', async () => {
    const { id } = await addLocalCustomer({ ...noted, account_number: '6501、6502，6501234567890 6503' });
    const { session, fields } = await edit(id);
    fields.change(({ accountNumbers: [first, ...others] }) => ({
      accountNumbers: [accountNumber(`${first}7`), ...others],
    }));
    await session.save();
    expect(await only()).toMatchObject({ account_number: '65017,6502,6501234567890,6503' });
  });

  it('marked as expired keeps its contract after a mistaken tap on another status', async () => {
    const contract = { contract_date: '2025-03-01', contract_expiry_date: '2026-12-31' };
    const { id } = await addLocalCustomer({ ...stored(), ...contract, status: '我方已签约' });
    const { session } = await edit(id);
    for (const status of ['竞品已签约', '到期未续约']) session.chooseStatus(status);
    await session.save();
    expect(await only()).toMatchObject({ ...contract, status: '到期未续约' });
  });

  it.each([
    ['我方已签约', '刘经理问明年的价格，报价0.33，等他回复'],
    ['我方已签约', '别家来找他签，他没答应'],
    ['到期未续约', '去年签的合同到期了，还没续'],
  ])('with the status %s keeps its contract when this message is pasted: %s', async (status, message) => {
    const prices = { pricing_mode: 'tou', peak_price: 0.525, flat_price: 0.3, valley_price: 0.075 };
    const contract = { contract_date: '2025-03-01', contract_expiry_date: '2026-12-31', ...prices };
    const signers = { contact_name: '刘洋', phone: '13800138000', legal_person_name: '马海涛' };
    const known = { ...contract, ...signers, legal_person_phone: '13800138001', status };
    const { id } = await addLocalCustomer({ ...stored(), ...known, follow_up_date: '2027-03-05' });
    const { session, told } = await edit(id);
    session.paste(message);
    await session.save();
    expect(told).toEqual(['成功：编辑成功']);
    expect(await only()).toMatchObject({ ...contract, status });
    expect(await getLocalVisits(id)).toMatchObject([{ content: message }]);
  });

  it('asks for confirmation when its form is left only if something was typed', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '天山酒店' });
    const { session, fields, told, answers, screen } = await edit(id);
    await session.leave();
    expect([screen.left, told]).toEqual([1, []]);
    fields.change({ address: '人民路 2 号' });
    answers.push(false);
    await session.leave();
    expect([screen.left, told]).toEqual([1, [expect.stringContaining('尚未保存')]]);
  });

  const latest = '[2026/3/11 电话拜访] 没接';
  const first = '[2026/3/4 实地拜访] 见到经理\n还在考虑\n[2026/3/2 实地拜访] ';
  it.each([
    [`${latest}\n${first}`, ''],
    [first, ''],
    [`${latest}，改天再打\n${first}`, `${latest}，改天再打`],
  ])(
    'without a remark shows its past visits, and saves none again if left as %j',
    async (content, remark) => {
      const { id } = await addLocalCustomer(stored());
      const onSite = { visitType: '实地拜访', content: '' };
      await addLocalVisit(id, { ...onSite, visitDate: '2026-03-02' });
      await addLocalVisit(id, { ...onSite, visitDate: '2026-03-04', content: '见到经理\n还在考虑' });
      await addLocalVisit(id, { visitDate: '2026-03-11', visitType: '电话拜访', content: '没接' });
      const { session, fields } = await edit(id);
      expect(fields.current().content).toBe(`${latest}\n${first}`);
      fields.change({ content });
      await session.save();
      expect((await only()).remark ?? '').toBe(remark);
      expect(await visits(id)).toHaveLength(remark ? 4 : 3);
    },
  );

  it.each(['save', 'saveDraft'] as const)(
    '%s stores only the line that was added below the shown visits',
    async (way) => {
      const { id } = await addLocalCustomer(stored());
      await addLocalVisit(id, { visitDate: '2026-03-04', visitType: '实地拜访', content: '见到经理' });
      const { session, fields } = await edit(id);
      fields.change(({ content }) => ({ content: `${content}\n改天再过来` }));
      await session[way]();
      if (way === 'saveDraft') await (await editDraftOf(id)).session.save();
      expect(await only()).toMatchObject({ remark: '改天再过来' });
      expect((await getLocalVisits(id)).map(({ content }) => content).sort()).toEqual([
        '改天再过来',
        '见到经理',
      ]);
    },
  );

  it('loses its calendar event when rescheduled without calendar sync', async () => {
    const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店', status: '有意向' });
    const save = async (changes: object) => {
      const { session, fields } = await edit(id);
      fields.change({ ...COMPLETE, ...changes });
      await session.save();
    };
    await save({ followUpDate: todayKeyPlus(5), followUpTime: '10:00', syncsCalendar: true });
    expect(calendarBook.events.size).toBe(1);
    await save({ followUpDate: todayKeyPlus(9), syncsCalendar: false });
    expect(calendarBook.events.size).toBe(0);
  });

  it('has its calendar event deleted by the next save if that failed before', async () => {
    const first = openFormForTests();
    first.fields.change(COMPLETE);
    await first.session.save();
    const { id } = await only();
    calendarBook.failure = '日历忙';
    const { session, fields, told } = await edit(id);
    fields.change({ status: '无意向' });
    await session.save();
    expect(told).toEqual(['成功：编辑成功']);
    expect(storedEntries.get('calendar_sync_map_v1')).toContain(id);
    calendarBook.failure = null;
    await (await edit(id)).session.save();
    expect(calendarBook.events.size).toBe(0);
  });

  it.each([
    [{ contract_price: 0.33 }, 'fixed'],
    [{ contract_price: 0.33, flat_price: 0.3 }, 'tou'],
  ])('with the prices %o but no pricing mode opens as %s and keeps them', async (prices, pricingMode) => {
    const { id } = await addLocalCustomer({ ...stored(), ...prices });
    const { session, fields } = await edit(id);
    expect(fields.current()).toMatchObject({ pricingMode, fixedPrice: '0.33' });
    fields.change({ department: '工程部', content: '见到经理' });
    await session.save();
    expect(await only()).toMatchObject({ ...prices, department: '工程部' });
  });

  it('gets its missing region from the address', async () => {
    const { id } = await addLocalCustomer({ ...noted, route: '', address: '疏勒县人民路5号' });
    const { session, told } = await edit(id);
    await session.save();
    expect(told).toEqual(['成功：编辑成功']);
    expect(await only()).toMatchObject({ route: '疏勒县' });
  });

  it('that is not found cannot be saved', async () => {
    const { session, fields, told, screen } = await edit('local_gone');
    expect(told).toEqual(['错误：未找到该客户数据']);
    fields.change(COMPLETE);
    await session.save();
    await session.saveDraft();
    expect([told.length, screen.left]).toEqual([1, 0]);
    expect(await readLocalCustomersRaw()).toEqual([]);
  });

  it('that was signed without dates and prices gets the current defaults', async () => {
    const { id } = await addLocalCustomer({
      ...stored(),
      status: '我方已签约',
      contract_date: '2025-01-02',
    });
    const { fields } = await edit(id);
    const nextYear = new Date().getFullYear() + 1;
    expect(fields.current()).toMatchObject({
      contractDate: '2025-01-02',
      contractExpiryDate: `${nextYear}-12-31`,
      renewalDate: `${nextYear}-11-01`,
      fixedPrice: '0.36',
    });
  });
});

describe('a draft', () => {
  it("added to an earlier one keeps its planned follow-up and drops the old address's position", async () => {
    const { id } = await addLocalCustomer({ ...stored(), follow_up_date: '', latitude: 0, longitude: 0 });
    const first = await edit(id);
    const planned = { followUpDate: '2027-06-04', followUpTime: '16:00' };
    first.fields.change({ ...planned, address: '解放路', latitude: 39, longitude: 76 });
    await first.session.saveDraft();
    const second = await edit(id);
    second.session.chooseStatus('有意向');
    second.fields.change((form) => typedAddress(form, '胜利路'));
    await second.session.saveDraft();
    const { fields } = await editDraftOf(id);
    const changed = { status: '有意向', address: '胜利路', latitude: null, longitude: null };
    expect(fields.current()).toMatchObject({ ...planned, ...changed });
  });

  const today = todayKeyPlus(0);
  it.each<[string, (form: Form) => void, contractDate: string]>([
    ['phone', ({ fields }) => fields.change({ phone: '13800138000' }), today],
    ['status', ({ session }) => session.chooseStatus('无意向'), '2025-03-01'],
    ['contract date', ({ fields }) => fields.change({ contractDate: '2026-02-02' }), '2026-02-02'],
  ])(
    'of a renewal has the right contract date after a second draft changes the %s',
    async (_, change, contractDate) => {
      const { id } = await addLocalCustomer({
        ...stored(),
        status: '到期未续约',
        contract_date: '2025-03-01',
      });
      const renewal = await edit(id);
      renewal.session.chooseStatus('我方已签约');
      await renewal.session.saveDraft();
      const later = await edit(id);
      change(later);
      await later.session.saveDraft();
      expect((await editDraftOf(id)).fields.current()).toMatchObject({ contractDate });
    },
  );

  it("whose follow-up date has passed keeps the customer's current appointment", async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-12-31T10:00') });
    const appointment = { follow_up_date: '2027-01-07', follow_up_time: '09:00' };
    const { id } = await addLocalCustomer({ ...stored(), ...appointment });
    const { session, fields } = await edit(id);
    fields.change({ followUpDate: '2027-01-01', followUpTime: '10:30', wechat: 'liu88' });
    await session.saveDraft();
    vi.setSystemTime(new Date('2027-01-02T08:00'));
    await (await editDraftOf(id)).session.save();
    expect(await getLocalCustomerById(id)).toMatchObject({ ...appointment, wechat: 'liu88' });
  });

  it.each([{ followUpDate: '2027-03-25' }, { followUpTime: '16:00' }])(
    "with %o doesn't overwrite a status, appointment or phone number changed since",
    async (planned) => {
      const { id } = await addLocalCustomer(stored());
      const { session, fields } = await edit(id);
      fields.change({ status: '有意向', ...planned, phone: '13900139001', wechat: 'liu88' });
      await session.saveDraft();
      const appointment = { follow_up_date: '2027-03-22', follow_up_time: '09:00' };
      const brought = { status: '到期未续约', phone: '13900139002', ...appointment };
      await updateLocalCustomer(id, brought);
      await (await editDraftOf(id)).session.save();
      expect(await getLocalCustomerById(id)).toMatchObject({ ...brought, wechat: 'liu88' });
      expect(await visits(id)).toEqual([]);
    },
  );

  it('combines lines that forms open at the same time add to an old note, without repeating any', async () => {
    const { id } = await addLocalCustomer({ ...stored(), remark: '旧备注' });
    const forms = [await edit(id), await edit(id), await edit(id)];
    for (const [index, line] of ['老板不在', '见到经理', '见到经理'].entries()) {
      const { session, fields } = forms[index]!;
      fields.change(({ content }) => ({ content: `${content}\n${line}` }));
      await session.saveDraft();
    }
    expect((await editDraftOf(id)).fields.current().content).toBe('旧备注\n老板不在\n见到经理');
  });

  it('from an older backup keeps its note when a second draft adds a phone number', async () => {
    const customer = await addLocalCustomer({ ...stored(), remark: '旧备注' });
    await saveDraftCustomer({ ...customer, remark: '先写的' });
    const later = await edit(customer.id);
    later.fields.change({ phone: '13800138000' });
    await later.session.saveDraft();
    const { fields } = await editDraftOf(customer.id);
    expect(fields.current()).toMatchObject({ phone: '13800138000', content: '先写的' });
  });

  it('from a forged backup brings no private file of the app into the form', async () => {
    const more = { sitePhotos: ['file:///documents/SQLite/app.db'] };
    const draft_form = JSON.stringify({ more, baseline: more, suggested: ['sitePhotos'] });
    await saveDraftCustomer({ shop_sign_name: '茶馆', draft_form });
    const { fields } = await edit((await only()).id);
    fields.change({ status: '有意向' });
    expect(fields.current().sitePhotos).toEqual([]);
  });

  it('keeps its position when the address is completed, but not when it is replaced', async () => {
    const place = { latitude: 39.4, longitude: 76.1, address: '疏勒县人民路5号' };
    const first = openFormForTests();
    first.fields.change({ ...COMPLETE, ...place });
    first.fields.change((form) => typedAddress(form, `${place.address}3栋`));
    await first.session.saveDraft();
    const { session, fields } = await edit((await only()).id);
    expect(fields.current()).toMatchObject({ latitude: place.latitude });
    fields.change((form) => typedAddress(form, '莎车县胜利路2号'));
    await session.save();
    expect(await only()).toMatchObject({ address: '莎车县胜利路2号', latitude: null });
  });

  it('keeps the date of its note when a later draft adds a phone number', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-04T18:00') });
    const { id } = await addLocalCustomer({ ...stored(), remark: '旧备注' });
    const [first, second] = [await edit(id), await edit(id)];
    first.fields.change({ content: '看了配电房' });
    await first.session.saveDraft();
    vi.setSystemTime(new Date('2026-03-05T08:00'));
    second.fields.change({ phone: '13800138000' });
    await second.session.saveDraft();
    await (await editDraftOf(id)).session.save();
    expect(await getLocalVisits(id)).toMatchObject([{ visitDate: '2026-03-04', content: '看了配电房' }]);
  });

  it('keeps its note when a form opened before adds another one', async () => {
    const { id } = await addLocalCustomer({ ...stored(), remark: '旧备注' });
    const forms = [await edit(id), await edit(id)];
    for (const [index, content] of ['看了配电房', '报价0.33'].entries()) {
      const { session, fields } = forms[index]!;
      fields.change({ content });
      await session.saveDraft();
    }
    await (await editDraftOf(id)).session.save();
    expect(await getLocalVisits(id)).toMatchObject([{ content: '看了配电房\n报价0.33' }]);
  });

  it('of a new customer is merged with an existing draft of the same shop name', async () => {
    const first = openFormForTests();
    const photo = { sitePhotos: [await picture('door.jpg')], contracts: [await bill('合同.jpg')] };
    first.fields.change({ ...COMPLETE, ...photo, content: '老板不在', wechat: 'wx' });
    await first.session.saveDraft();
    await addLocalOutcallCustomer({ name: '天山酒店', phone: '13700137000', last_note: '喜欢早上' });
    const [lead] = await getLocalOutcallCustomers();
    const second = openFormForTests({ convertFrom: lead!.id });
    await second.session.load();
    await second.session.saveDraft();
    const { id } = await only();
    await (await edit(id)).session.save();
    expect(await only()).toMatchObject({ phone: '13700137000', wechat: 'wx', business_type: '酒店' });
    expect(await visits(id)).toEqual(['实地拜访 老板不在\n备注：喜欢早上']);
    expect(await getCustomerContracts(id)).toHaveLength(1);
    expect(await getLocalOutcallCustomers()).toMatchObject([{ converted_to: id }]);
  });

  it('reflects changes made outside its form: a deleted follow-up, a new status and position', async () => {
    const first = openFormForTests();
    first.fields.change({ shopSignName: '天山酒店' });
    first.session.chooseStatus('有意向');
    await first.session.saveDraft();
    const { id, follow_up_date } = await only();
    expect(follow_up_date).toBe(todayKeyPlus(0));
    const place = { latitude: 39.4, longitude: 76.1 };
    await updateLocalCustomer(id, { follow_up_date: null, follow_up_time: null });
    expect((await edit(id)).fields.current()).toMatchObject({ status: '有意向', followUpDate: '' });
    await updateLocalCustomer(id, { status: '无意向', ...place });
    expect((await edit(id)).fields.current()).toMatchObject({ status: '无意向', ...place });
  });

  it('gets its visit date when a note is entered, not when it is created', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-04T18:00') });
    const first = openFormForTests();
    first.fields.change({ shopSignName: '天山酒店' });
    await first.session.saveDraft();
    vi.setSystemTime(new Date('2026-03-06T08:00'));
    const second = await edit((await only()).id);
    expect(second.fields.current().visitDate).toBe('2026-03-06');
    second.fields.change({ content: '见到经理' });
    await second.session.saveDraft();
    vi.setSystemTime(new Date('2026-03-09T08:00'));
    const third = await edit((await only()).id);
    await third.session.saveDraft();
    expect((await edit((await only()).id)).fields.current().visitDate).toBe('2026-03-06');
  });

  it('gives its date to the first visit only, not to notes added on later days', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-04T18:00') });
    const first = openFormForTests();
    first.fields.change({ ...COMPLETE, content: '', sitePhotos: [await picture('door.jpg')] });
    await first.session.saveDraft();
    const { id } = await only();
    await addLocalVisit(id, { visitDate: '2026-03-04', visitType: '实地拜访', content: '见到经理' });
    vi.setSystemTime(new Date('2026-03-06T08:00'));
    const second = await edit(id);
    second.fields.change({ content: '签了意向书' });
    await second.session.save();
    const third = await edit(id);
    third.fields.change({ sitePhotos: [...third.fields.current().sitePhotos, await picture('meter.jpg')] });
    await third.session.saveDraft();
    vi.setSystemTime(new Date('2026-03-09T08:00'));
    const fourth = await editDraftOf(id);
    fourth.fields.change({ content: '送去合同' });
    await fourth.session.save();
    const days = (await getLocalVisits(id)).map(({ visitDate }) => String(visitDate).slice(0, 10));
    expect(days.sort()).toEqual(['2026-03-04', '2026-03-06', '2026-03-09']);
  });

  it('reopens as it was typed, and becomes a customer with one visit', async () => {
    const first = openFormForTests();
    await first.session.saveDraft();
    expect(first.told).toEqual(['提示：暂存前请先输入门头对外名称']);
    first.fields.change({
      ...COMPLETE,
      region: '__custom__',
      customRegion: '兵团五师',
      status: '我方已签约',
      visitDate: '2026-03-04',
      syncsCalendar: false,
      sitePhotos: [await picture('door.jpg')],
      contracts: [await bill('合同.jpg')],
    });
    await first.session.saveDraft();
    expect(first.screen.left).toBe(1);
    const draft = await only();
    expect(draft).toMatchObject({ status: '暂存', draft_intended_status: '我方已签约', isDraft: true });

    const { session, fields } = await edit(draft.id);
    expect(fields.current()).toMatchObject({
      region: '__custom__',
      customRegion: '兵团五师',
      status: '我方已签约',
      contractDate: '',
      visitDate: '2026-03-04',
      syncsCalendar: false,
      sitePhotos: [expect.stringContaining('/customer_files/')],
    });
    fields.change({ status: '有意向', followUpDate: '2027-03-05' });
    await session.save();
    const customer = await only();
    expect(customer).toMatchObject({ id: draft.id, isDraft: false, status: '有意向', route: '兵团五师' });
    expect(await getLocalVisits(customer.id)).toMatchObject([
      { visitType: '实地拜访', content: '见到经理', visitDate: '2026-03-04' },
    ]);
    expect(await getCustomerContracts(customer.id)).toMatchObject([
      { id: '合同.jpg', file_uri: expect.stringContaining('/customer_files/') },
    ]);

    // Saved as a draft again, the customer still counts as visited.
    const again = await edit(customer.id);
    await again.session.saveDraft();
    await (await editDraftOf(customer.id)).session.save();
    expect(await visits(customer.id)).toHaveLength(1);
    expect(await getLocalCustomerById(customer.id)).toMatchObject({ status: '有意向' });

    // A note still counts as new after it was kept in a draft.
    const noted = await edit(customer.id);
    noted.fields.change({ content: '签了意向书' });
    await noted.session.saveDraft();
    await (await editDraftOf(customer.id)).session.save();
    expect((await visits(customer.id)).at(-1)).toBe('实地拜访 签了意向书');
    expect(await getCustomerContracts(customer.id)).toHaveLength(1);
  });

  const signed = {
    status: '我方已签约',
    ...{
      contact_name: '张经理',
      phone: '13800138000',
      legal_person_name: '李总',
      legal_person_phone: '13900139000',
    },
    ...{ renewal_status: '客户暂不续约', pricing_mode: 'fixed', contract_price: 0.33 },
    ...{ needs_green_power: true, green_power_percent: 50 },
  };
  const interested = { status: '有意向', follow_up_date: '2027-03-05', follow_up_time: '14:00' };
  it.each([
    ['the status is changed in it', signed, { status: '到期未续约' }, { status: '我方已签约' }],
    ['the pricing mode is changed in it', signed, { pricingMode: 'tou' }, { pricingMode: 'fixed' }],
    ['it marks the customer as signed', interested, { status: '我方已签约' }, { status: '有意向' }],
  ] as const)('loses no customer data when %s and is changed back later', async (_, before, tried, back) => {
    const { id } = await addLocalCustomer({ ...stored(), ...before });
    const first = await edit(id);
    first.fields.change(tried);
    await first.session.saveDraft();
    const { session, fields } = await editDraftOf(id);
    expect(fields.current()).toMatchObject(tried);
    fields.change(back);
    await session.save();
    expect(await only()).toMatchObject(before);
    expect(await visits(id)).toEqual([]);
  });

  it("records its visit with the customer's current status", async () => {
    const { id } = await addLocalCustomer(stored());
    const first = await edit(id);
    first.fields.change({ content: '改了号码' });
    await first.session.saveDraft();
    await updateLocalCustomer(id, { status: '无意向' });
    await (await editDraftOf(id)).session.save();
    expect(await getLocalVisits(id)).toMatchObject([{ content: '改了号码', status: '无意向' }]);
  });

  it('of a signed customer changes that customer only when it is saved', async () => {
    const before = {
      ...stored(),
      status: '我方已签约',
      wechat: 'wx',
      contract_price: 0.33,
      remark: '旧备注',
    };
    const { id } = await addLocalCustomer(before);
    const first = await edit(id);
    first.fields.change({ wechat: '', status: '无意向' });
    await first.session.saveDraft();
    expect(await getLocalCustomerById(id)).toMatchObject(before);
    await updateLocalCustomer(id, { contract_price: 0.35 });
    const { session, fields, told } = await editDraftOf(id);
    expect(fields.current()).toMatchObject({ wechat: '', status: '无意向' });
    await session.save();
    expect(told).toEqual(['成功：编辑成功']);
    expect(await only()).toMatchObject({
      id,
      wechat: null,
      status: '无意向',
      contract_price: 0.35,
      created_by: '李娜',
    });
    expect(await visits(id)).toEqual(['状态 客户状态：我方已签约 → 无意向']);
  });

  it('made by an older app version can be completed', async () => {
    const draft = { isDraft: true, status: '暂存', draft_intended_status: '我方已签约' };
    const { id } = await addLocalCustomer({
      ...stored(),
      ...draft,
      remark: '旧备注',
      renewal_status: '客户暂不续约',
    });
    const { session, fields } = await edit(id);
    fields.change({ status: '无意向' });
    await session.save();
    expect(await only()).toMatchObject({ id, isDraft: false, status: '无意向', address: '人民路' });
  });

  it.each([true, false])(
    'of a deleted customer becomes a new one if the user agrees: %s',
    async (isWanted) => {
      const { id } = await addLocalCustomer({ ...stored(), remark: '旧备注' });
      const first = await edit(id);
      first.fields.change({ department: '工程部' });
      await first.session.saveDraft();
      await deleteLocalCustomer(id);
      const { session, told, answers } = await edit((await only()).id);
      answers.push(isWanted);
      await session.save();
      expect(told[0]).toBe('提示：原客户已被删除或不在你的可见范围内，是否另存为新客户？');
      expect(session.current().phase).toBe(isWanted ? 'saved' : 'ready');
      expect(await only()).toMatchObject({ isDraft: !isWanted, department: '工程部', address: '人民路' });
    },
  );

  it('of a deleted customer needs a note before it becomes a new one', async () => {
    const { id } = await addLocalCustomer(stored());
    const first = await edit(id);
    first.fields.change({ department: '工程部' });
    await first.session.saveDraft();
    await deleteLocalCustomer(id);
    const { session, fields, told } = await edit((await only()).id);
    await session.save();
    expect([told.at(-1), session.current().phase]).toEqual(['提示：请输入拜访内容', 'ready']);
    fields.change({ content: '见到经理' });
    await session.save();
    expect(await visits((await only()).id)).toEqual(['电话拜访 见到经理']);
  });

  it('keeps its bill if the app ends while the draft is being saved', async () => {
    const { id } = await addLocalCustomer({ ...stored(), remark: '旧备注' });
    const first = await edit(id);
    first.fields.change({ content: '看了配电房', bills: [await bill('三月.jpg')] });
    await first.session.saveDraft();
    let isEnded = false;
    keyValueFaults.fail = (action, key) => action === 'set' && (isEnded ||= key.includes('bills'));
    await (await editDraftOf(id)).session.save();
    keyValueFaults.fail = null;
    resetMemoryCaches();
    expect([isEnded, await getCustomerBills(id)]).toEqual([true, []]);
    await (await editDraftOf(id)).session.save();
    expect(await getCustomerBills(id)).toHaveLength(1);
    expect(await visits(id)).toEqual(['电话拜访 看了配电房']);
    await only();
  });

  it('of a lead marks the lead as converted once it is saved', async () => {
    await addLocalOutcallCustomer({ name: '昆仑饭店', phone: '13700137000' });
    const [lead] = await getLocalOutcallCustomers();
    const first = openFormForTests({ convertFrom: lead!.id });
    await first.session.load();
    await first.session.saveDraft();
    const { session, fields } = await edit((await only()).id);
    fields.change({ ...COMPLETE, shopSignName: '昆仑饭店' });
    await session.save();
    expect(await getLocalOutcallCustomers()).toMatchObject([{ converted_to: (await only()).id }]);
  });

  it('keeps what was typed when the screen closes, even during a failing save', async () => {
    const opened = openFormForTests();
    await opened.session.keepEntries();
    expect(await readLocalCustomersRaw()).toEqual([]);

    const typed = openFormForTests();
    typed.fields.change(COMPLETE);
    await typed.session.keepEntries();
    expect(await only()).toMatchObject({ shop_sign_name: '天山酒店', isDraft: true });

    // While a save is running, a draft is kept only if the save fails.
    const saved = openFormForTests();
    saved.fields.change({ ...COMPLETE, shopSignName: '昆仑饭店' });
    let failures = 1;
    keyValueFaults.fail = (action, key) => action === 'set' && key === 'local_customers' && failures-- > 0;
    const saving = saved.session.save();
    await saved.session.keepEntries();
    await saving;
    expect(saved.told).toEqual([expect.stringMatching(/^错误：/)]);
    await expect.poll(async () => (await readLocalCustomersRaw()).length).toBe(2);
  });
});
