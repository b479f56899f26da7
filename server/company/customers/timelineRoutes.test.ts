import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { where } from '../base/store';
import { people } from '../seed/people';
import { deleteCustomers } from './records';

let company: TestCompany;
beforeAll(async () => {
  company = await startCompany({ now: '2026-03-06T10:30:00+08:00' });
});
afterAll(() => company.stop());

const API = '/api/v1/customer-timeline';
let wangLei: ReturnType<TestCompany['as']>;
let shop: string;
let other: string;
beforeEach(async () => {
  deleteCustomers(company, where('1'));
  wangLei = company.as(people.wangLei);
  const add = async (phone: string, shopSignName: string) =>
    (await company.as(phone).post('/api/v1/customers', { shopSignName })).data.id as string;
  shop = await add(people.wangLei, '天山超市');
  other = await add(people.sunTao, '别组的店');
});

it.each([
  ['a day without a time gets the current time', { visitDate: '2026-03-01' }, '2026-03-01T10:30:00+08:00'],
  [
    "a time is converted to the service's time zone",
    { visit_date: '2026-03-01T20:00:00.000Z' },
    '2026-03-02T04:00:00+08:00',
  ],
  ['a missing date becomes the current time', {}, '2026-03-06T10:30:00+08:00'],
])('dates a visit: %s', async (_, sent, createdAt) => {
  const { body } = await wangLei.post(API, { customer_id: shop, type: '实地拜访', ...sent });
  expect(body).toMatchObject({
    code: 0,
    data: {
      createdAt,
      customerId: shop,
      customerName: '天山超市',
      createdBy: people.wangLei,
      createdByName: '王磊',
      mediaUrls: [],
    },
  });
});

it("changes a visit's time only when its day changes, and keeps fields that weren't sent", async () => {
  const { data } = await wangLei.post(API, {
    customer_id: shop,
    content: '谈价格',
    mediaUrls: ['/uploads/a.jpg'],
  });
  const change = async (fields: unknown) => (await wangLei.put(`${API}/${data.id}`, fields)).data;
  company.clock.advance(3_600_000);
  expect((await change({ visitDate: '2026-03-06', title: '回访' })).createdAt).toBe(
    '2026-03-06T10:30:00+08:00',
  );
  expect(await change({ visitDate: '2026-03-05', content: '' })).toMatchObject({
    createdAt: '2026-03-05T11:30:00+08:00',
    title: '回访',
    content: null,
    mediaUrls: ['/uploads/a.jpg'],
  });
  expect((await wangLei.put(`${API}/${data.id}`, { visitDate: 'bald' })).status).toBe(400);
});

it('lists visits of customers the caller sees, newest first', async () => {
  await wangLei.post(API, { customer_id: shop, title: '旧', type: '电话拜访', visitDate: '2026-02-01' });
  await wangLei.post(API, { customer_id: shop, title: '新', type: '实地拜访', visitDate: '2026-03-01' });
  await company.as(people.sunTao).post(API, { customer_id: other, title: '别组' });
  expect((await wangLei.post(API, { customer_id: other })).status).toBe(404);

  const titles = (list: { title: string }[]) => list.map(({ title }) => title);
  const get = async (query: string) => (await wangLei.get(`${API}?${query}`)).data;
  expect(titles(await get(`customer_id=${shop}`))).toEqual(['新', '旧']);
  expect(titles(await get(`customer_id=${shop}&type=电话拜访`))).toEqual(['旧']);
  expect(titles(await get(`customer_id=${shop}&limit=1&offset=1`))).toEqual(['旧']);
  expect(await get(`customer_id=${other}`)).toEqual([]);
  expect(await get('size=1')).toMatchObject({ total: 2, list: [{ title: '新' }] });

  const batch = async (range: object) =>
    titles((await wangLei.post(`${API}/batch-by-customers`, { customer_ids: [shop, other], ...range })).data);
  expect(await batch({})).toEqual(['新', '旧']);
  expect(await batch({ start: '2026-02-01', end: '2026-02-01' })).toEqual(['旧']);

  await wangLei.delete(`/api/v1/customers/${shop}`);
  expect(await get('')).toEqual({ list: [], total: 0 });
});

it("moves a visit to another customer, and updates that customer's time of change", async () => {
  const { data: visit } = await wangLei.post(API, { customer_id: shop, title: '旧店' });
  company.clock.advance(60_000);
  const { data: kept } = await wangLei.post('/api/v1/customers', { shopSignName: '留下的店' });
  company.clock.advance(60_000);
  expect((await wangLei.put(`${API}/${visit.id}`, { customer_id: other })).status).toBe(404);
  expect((await wangLei.put(`${API}/${visit.id}`, { customer_id: kept.id })).data).toMatchObject({
    customerId: kept.id,
    title: '旧店',
  });
  expect((await wangLei.get(`/api/v1/customers/${kept.id}`)).data.updatedAt).toBe(company.time.iso());
});

it("lets authors delete their own visits, and others' only with permission", async () => {
  const { data: byOwner } = await wangLei.post(API, { customer_id: shop });
  const kashgarAdmin = company.as(people.kashgarAdmin);
  const byAdmin = async () => (await kashgarAdmin.post(API, { customer_id: shop })).data.id as string;
  expect((await kashgarAdmin.delete(`${API}/${byOwner.id}`)).status).toBe(403);
  expect((await kashgarAdmin.delete(`${API}/${await byAdmin()}`)).status).toBe(200);
  expect((await wangLei.delete(`${API}/${await byAdmin()}`)).status).toBe(200);
  expect((await wangLei.get(`${API}?customer_id=${shop}`)).data).toMatchObject([{ id: byOwner.id }]);
});
