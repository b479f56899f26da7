import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { people } from '../seed/people';

let company: TestCompany;
beforeAll(async () => {
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
});
afterAll(() => company.stop());

type Fields = Record<string, unknown>;
const API = '/api/v1/leads';
let wangLei: ReturnType<TestCompany['as']>;
beforeEach(() => {
  company.db.run('DELETE FROM leads');
  wangLei = company.as(people.wangLei);
});
const names = async (phone: string, query = '') =>
  (await company.as(phone).get(`${API}?${query}`)).data.list.map((lead: Fields) => lead.shopSignName).sort();

it("stores a lead's shop and company names from either field spelling, and adds defaults", async () => {
  const bodies = [
    {
      customer_name: '天山超市',
      company_name: '天山商贸',
      phone: '1',
      entry_status: '已入市',
      usage_raw_kwh: 0,
    },
    {
      shopSignName: '天山超市',
      customerName: '天山商贸',
      contactPhone: '1',
      marketStatus: '已入市',
      usageRawKwh: 0,
    },
  ];
  for (const body of bodies) {
    expect((await wangLei.post(API, body)).data).toMatchObject({
      shopSignName: '天山超市',
      customerName: '天山商贸',
      contactPhone: '1',
      entryStatus: '已入市',
      marketStatus: '已入市',
      usageRawKwh: 0,
      customerStatus: '待跟进',
      status: '未联系',
      priceMode: '固定价',
      ownerUserId: people.wangLei,
      createdBy: people.wangLei,
      ownerName: '王磊',
    });
  }
});

describe('creating a lead again', () => {
  it('updates the first lead and keeps the id assigned by the backend', async () => {
    const sent = { id: 'pending_lead_1', name: '天山超市', remark: '旧', customer_status: '' };
    const first = (await wangLei.post(API, sent)).data;
    expect(first.id).not.toBe('pending_lead_1');
    expect((await wangLei.post(API, sent)).data).toEqual(first);
    expect((await wangLei.post(API, { ...sent, remark: '新' })).data.remark).toBe('新');

    // The same id from another person's phone is another lead.
    const other = (await company.as(people.liNa).post(API, { id: 'pending_lead_1', name: '李娜的' })).data;
    expect(other.id).not.toBe(first.id);
    expect(await names(people.wangLei)).toEqual(['天山超市', '李娜的'].sort());
  });

  it('updates a lead from a restored backup only if the caller may edit it', async () => {
    const { id } = (await wangLei.post(API, { name: '天山超市' })).data;
    expect((await wangLei.post(API, { id, name: '天山超市', remark: '恢复' })).data.id).toBe(id);
    expect((await company.as(people.sunTao).post(API, { id, name: '孙涛的' })).data.id).not.toBe(id);
    expect((await wangLei.get(`${API}/${id}`)).data.remark).toBe('恢复');
  });
});

it("shows leads by scope and their owner's setting, and others on the map without details", async () => {
  const add = (phone: string, name: string, visibility?: string) =>
    company.as(phone).post(API, { name, visibility, phone: '13800000000', remark: '备注' });
  await add(people.wangLei, '小组可见', 'group');
  await add(people.wangLei, '仅自己', 'self');
  await add(people.wangLei, '普通');
  await add(people.sunTao, '外组');

  expect(await names(people.wangLei)).toEqual(['仅自己', '小组可见', '普通']);
  expect(await names(people.liNa)).toEqual(['小组可见']);
  expect(await names(people.chenGang)).toEqual(['小组可见', '普通']);
  expect(await names(people.admin)).toEqual(['外组', '小组可见', '普通']);
  expect(await names(people.liNa, 'map=1')).toEqual(['外组', '小组可见', '普通']);

  const { list } = (await company.as(people.liNa).get(`${API}?map=1`)).data;
  const plain = list.find((lead: Fields) => lead.shopSignName === '普通');
  expect(plain).toMatchObject({ restricted: true, ownerUserId: people.wangLei });
  expect(plain).not.toHaveProperty('contactPhone');
  expect((await company.as(people.liNa).put(`${API}/${plain.id}`, { remark: 'x' })).status).toBe(404);
});

it('updates only the fields sent, filters leads, and deletes them only with permission', async () => {
  const { id } = (await wangLei.post(API, { name: '天山超市', remark: '旧', region: '喀什市' })).data;
  const changed = (
    await wangLei.put(`${API}/${id}`, { notes: '', customer_status: '有意向', latitude: 39.4 })
  ).data;
  expect(changed).toMatchObject({ shopSignName: '天山超市', remark: null, region: '喀什市', lat: 39.4 });
  expect(await names(people.wangLei, 'status=有意向&entryStatus=未入市&region=喀什市')).toEqual(['天山超市']);
  expect(await names(people.wangLei, 'status=待跟进')).toEqual([]);

  const other = (await company.as(people.sunTao).post(API, { name: '外组' })).data.id;
  expect((await company.as(people.sunTao).delete(`${API}/${other}`)).status).toBe(403);
  expect((await wangLei.post(`${API}/batch-delete`, { ids: [id, other] })).data).toEqual({ ids: [id] });
  expect(await wangLei.delete(`${API}/${id}`)).toMatchObject({ status: 404, body: { code: 404 } });
});

it("stores follow-ups with their lead, and a call sets the lead's last contact time", async () => {
  const { id } = (await wangLei.post(API, { name: '天山超市', visibility: 'group' })).data;
  const url = `${API}/${id}/followups`;
  const note = (await wangLei.post(url, { type: 'note', content: '看过资料' })).data;
  expect((await wangLei.get(`${API}/${id}`)).data.lastContactTime).toBeUndefined();
  const call = (await company.as(people.liNa).post(url, { type: 'phone', visitResult: '已打电话联系' })).data;
  expect((await wangLei.get(`${API}/${id}`)).data.lastContactTime).toBe('2026-03-06T10:00:00+08:00');

  expect((await wangLei.put(`${url}/${call.id}`, { next_visit_date: '2026-03-09' })).data).toMatchObject({
    leadId: id,
    visitResult: '已打电话联系',
    nextVisitDate: '2026-03-09',
    createdByName: '李娜',
  });
  expect((await wangLei.get(url)).data.map((followup: Fields) => followup.id)).toEqual([call.id, note.id]);
  expect((await company.as(people.liNa).delete(`${url}/${note.id}`)).status).toBe(403);
  expect((await company.as(people.liNa).delete(`${url}/${call.id}`)).status).toBe(200);
  expect((await company.as(people.sunTao).get(url)).status).toBe(404);
});
