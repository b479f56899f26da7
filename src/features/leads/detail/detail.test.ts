import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import {
  addLocalOutcallCustomer,
  deleteLocalOutcallCustomer,
  flushPendingLeadOps,
  getLocalOutcallCustomer,
  readLeadList,
  saveLeadFollowup,
  updateLocalOutcallCustomer,
} from '@/records/leads';
import { leadUsageBucket } from '@/records/vocabulary/usage';

import { formOf, type LeadForm, usageRangeChanges } from '../form/leadForm';
import { findLead, pageAsText } from './leadDetail';
import { LeadHistory } from './LeadHistory';
import { LeadEdit } from './LeadEdit';

const company = await companyForTests();
await outsideForTests();

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

async function save(id: string, changes: Partial<LeadForm>) {
  const edit = new LeadEdit(id);
  await edit.load();
  edit.edit(changes);
  const saved = await edit.handleSave();
  await edit.placed;
  return saved;
}

it('finds a lead by its name too, and copies it without empty fields', async () => {
  await setAppMode('offline');
  const usage = { electricity_usage: '1-2万度电' };
  await addLocalOutcallCustomer({ name: '甲', ...usage, price_mode: '峰平谷', peak_price: '0.45' });
  expect(pageAsText((await findLead('甲')).lead!)).toBe(
    '公司：甲\n电量：1-2万度电\n签约价格：峰 0.45 / 平 - / 谷 -\n入市状态：未入市',
  );
});

const AKSU = '阿克苏地区阿克苏市东大街1号';

it("updates a lead's position only when its address changes", async () => {
  await setAppMode('offline');
  await addLocalOutcallCustomer({ id: 'a', name: '甲', electricity_usage: 25_000, region: '喀什市' });
  expect(await save('a', { name: ' ' })).toBeNull();
  await save('a', { address: '喀什地区喀什市人民东路12号', region: '' });
  const { latitude, ...placed } = (await getLocalOutcallCustomer('a'))!;
  expect(latitude).toBeCloseTo(39.5, 0);
  expect(placed).toMatchObject({ electricity_usage: 25_000, region: '' });
  await save('a', { name: '乙 ' });
  expect(await getLocalOutcallCustomer('a')).toMatchObject({ name: '乙 ', latitude });
  await save('a', { address: AKSU });
  expect((await getLocalOutcallCustomer('a'))!.latitude).toBeCloseTo(41.2, 0);
  await save('a', { address: '无名路' });
  expect(await getLocalOutcallCustomer('a')).toMatchObject({ latitude: null, longitude: null });
});

it('a new address never brings back the old position, even if it is uploaded later', async () => {
  await signInOnPhone(company, people.wangLei);
  const phone = company.as(people.wangLei);
  const { id } = (await phone.post('/api/v1/leads', { name: '甲', address: '旧街', lat: 39.1, lng: 75.1 }))
    .data;
  const stored = async () => (await phone.get(`/api/v1/leads/${id}`)).data;
  await readLeadList();

  company.faults.refuse(/leads/);
  expect(await save(id, { address: '无名路' })).toMatchObject({ isWaiting: true });
  expect((await findLead(id)).lead).toMatchObject({ address: '无名路', latitude: null });
  company.faults.clear();
  await flushPendingLeadOps();
  expect(await stored()).toMatchObject({ address: '无名路', lat: null, lng: null });

  company.faults.dropAnswer('PUT', 1);
  expect(await save(id, { address: AKSU })).toMatchObject({ isWaiting: true });
  await flushPendingLeadOps();
  await eventually(async () => expect((await stored()).lat).toBeCloseTo(41.2, 0));
});

it('choosing a usage range replaces the exact figure', async () => {
  await setAppMode('offline');
  await addLocalOutcallCustomer({ id: 'a', name: '甲', usage_monthly_kwh: 2_000_000, usage_period: '月' });
  await save('a', usageRangeChanges(formOf(null), '3-5万度电'));
  expect(leadUsageBucket((await getLocalOutcallCustomer('a'))!)).toBe('3-5万度电');
});

it("an edit keeps colleagues' changes, and shows them in fields the user hasn't touched", async () => {
  await signInOnPhone(company, people.wangLei);
  const colleague = company.as(people.wangLei);
  const lead = { name: '甲', phone: '138', customer_status: '待跟进', power_station: '城东' };
  const { id } = (await colleague.post('/api/v1/leads', lead)).data;
  const edit = new LeadEdit(id);
  await edit.load();
  edit.edit({ phone: '139', power_station: '城南', electricity_usage: '3-5万度电' });
  const newer = { customer_status: '有意向', power_station: '城西', usage_raw_kwh: 200_000 };
  await colleague.put(`/api/v1/leads/${id}`, newer);
  await edit.load();
  expect(edit.current().form).toMatchObject({
    phone: '139',
    power_station: '城南',
    customer_status: '有意向',
    // A figure would contradict the user's range.
    usageNumber: '',
  });
  await colleague.put(`/api/v1/leads/${id}`, { customer_status: '无意向', name: '乙' });
  await edit.handleSave();
  const { data } = await colleague.get(`/api/v1/leads/${id}`);
  expect(data).toMatchObject({
    contactPhone: '139',
    powerStation: '城南',
    customerStatus: '无意向',
    shopSignName: '乙',
  });
});

it('an uncached lead is neither editable nor reported as missing while the backend is down', async () => {
  await signInOnPhone(company, people.wangLei);
  const { id } = (
    await company.as(people.wangLei).post('/api/v1/leads', { name: '甲', industry_type: '酒店' })
  ).data;
  company.faults.refuse(/leads/);
  expect(await save(id, { name: '乙' })).toBeNull();
  expect(shownAlerts.at(-1)).toMatchObject({ title: '错误', message: '保存失败' });
  await expect(findLead(id)).rejects.toThrow('网络请求失败');
  company.faults.clear();
  expect(await findLead(id)).toMatchObject({ lead: { name: '甲' }, isReached: true });
});

it('a lead from the cached list can be opened and edited offline until the session ends', async () => {
  await signInOnPhone(company, people.admin);
  const add = async (name: string) =>
    (await company.as(people.admin).post('/api/v1/leads', { name, industry_type: '酒店' })).data.id as string;
  const [id, gone] = [await add('甲'), await add('乙')];
  await readLeadList();
  await updateLocalOutcallCustomer(id, { phone: '139' });
  await deleteLocalOutcallCustomer(gone);

  company.faults.refuse(/leads/);
  expect(await save(id, { name: '丙' })).toMatchObject({ isWaiting: true });
  const edited = { name: '丙', phone: '139', industry_type: '酒店' };
  expect(await findLead(id)).toMatchObject({ lead: edited, isReached: false });
  const ours = (await readLeadList()).leads.filter((lead) => [id, gone].includes(lead.id));
  expect(ours).toMatchObject([edited]);
  resetMemoryCaches();
  await expect(findLead(id)).rejects.toThrow('网络请求失败');
});

it("shows local follow-ups at once, and colleagues' once the backend answers", async () => {
  await signInOnPhone(company, people.wangLei);
  const colleague = company.as(people.kashgarAdmin);
  const { id } = (await company.as(people.wangLei).post('/api/v1/leads', { name: '甲' })).data;
  await saveLeadFollowup({ id: 'own', customer_id: id, type: '电话', content: '约了周三' }, {});
  await colleague.post(`/api/v1/leads/${id}/followups`, { type: 'call', content: '已报价' });
  const history = new LeadHistory();
  const { current } = history;
  const shown = () => current().entries.map(({ content }) => content);

  const release = company.faults.hold(/followups/);
  const loading = history.load(id);
  await eventually(() => expect(shown()).toEqual(['约了周三']));
  expect(current().isReading).toBe(true);
  release();
  await loading;
  expect(current()).toMatchObject({ isReading: false, isWhole: true });
  expect(shown().sort()).toEqual(['已报价', '约了周三'].sort());

  company.faults.refuse(/followups/);
  await history.load(id);
  expect(current()).toMatchObject({ isReading: false, isWhole: false, entries: { length: 2 } });
  resetMemoryCaches();
  const restarted = new LeadHistory();
  await restarted.load(id);
  expect(restarted.current()).toMatchObject({ isWhole: false, entries: [{ content: '约了周三' }] });
});
