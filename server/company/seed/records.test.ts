import { afterAll, beforeAll, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { DAY } from '../base/time';
import { people } from './people';

type Fields = Record<string, unknown>;

let company: TestCompany;
let customers: Fields[];
let day: (days: number) => string;
beforeAll(async () => {
  // Early on the last day of a month: "today" and "next month" are at their narrowest.
  company = await startCompany({ now: '2026-01-31T00:30:00+08:00' });
  day = (days) => company.time.day(company.clock.now() + days * DAY);
  customers = (await company.as(people.admin).get('/api/v1/customers?pageSize=500')).data.list;
});
afterAll(() => company.stop());

const get = async (phone: string, route: string) => (await company.as(phone).get(route)).data;
const countOf = (table: string, condition = '1') =>
  company.db.one<{ n: number }>(`SELECT count(*) AS n FROM ${table} WHERE ${condition}`)!.n;
const kinds = (list: Fields[], field: string) => new Set(list.map((record) => record[field])).size;

it('creates customers of every kind for two teams and the public pool', async () => {
  const mine = customers.filter(({ ownerUserId }) => ownerUserId === people.wangLei);
  expect([customers.length, mine.length]).toEqual([46, 22]);
  expect(['customerStatus', 'businessType', 'region'].map((field) => kinds(customers, field))).toEqual([
    6, 10, 6,
  ]);
  expect(customers.filter(({ lat }) => lat === undefined)).toHaveLength(4);
  expect(customers.filter(({ address }) => address === undefined)).toHaveLength(2);
  const datesIn = (field: string) => mine.map((customer) => customer[field]);
  expect(datesIn('contractExpiryDate')).toEqual(expect.arrayContaining([5, 20, 45, -10].map(day)));
  expect(datesIn('followUpDate')).toEqual(expect.arrayContaining([0, -1, 7].map(day)));
  expect(datesIn('renewalDate')).toEqual(expect.arrayContaining(['2026-01-28', '2026-02-15']));
  expect(await get(people.liNa, '/api/v1/customers/sea-stats')).toEqual({ count: 6 });

  expect(countOf('signed_companies')).toBe(3);
  const signed = await company
    .as(people.wangLei)
    .post('/api/v1/customer-duplicates/check', { companyName: '喀什昆仑商贸有限公司' });
  expect(signed.data.reasons[0].customers.map(({ source }: Fields) => source)).toEqual([
    'signed_list',
    'customer',
  ]);
});

it('creates visits over the last two months, none in the future', async () => {
  const { list, total } = await get(people.admin, '/api/v1/customer-timeline?pageSize=500');
  expect(total).toBe(70);
  const visited = new Set(list.map(({ customerId }: Fields) => customerId));
  expect(customers.filter(({ id }) => !visited.has(id))).toHaveLength(8);
  const days: string[] = list.map(({ createdAt }: Fields) => String(createdAt).slice(0, 10));
  expect(days.filter((one) => one === day(0)).length).toBeGreaterThanOrEqual(3);
  expect(days.every((one) => one <= day(0) && one >= day(-60))).toBe(true);
  expect(kinds(list, 'type')).toBe(2);
});

it('creates leads of every kind', async () => {
  const { list, total } = await get(people.admin, '/api/v1/leads?pageSize=500');
  expect([total, countOf('lead_followups')]).toEqual([30, 20]);
  expect(['customerStatus', 'entryStatus', 'priceMode'].map((field) => kinds(list, field))).toEqual([
    3, 3, 2,
  ]);
  expect(
    new Set(list.flatMap(({ followUpTag }: Fields) => JSON.parse(String(followUpTag ?? '[]')))).size,
  ).toBe(4);
  expect(list.filter(({ lat }: Fields) => lat === undefined)).toHaveLength(10);
  expect(list.filter(({ convertedTo }: Fields) => convertedTo)).toHaveLength(1);
});

it('creates appointments, trips, photos and files for the demo salesperson', async () => {
  expect((await get(people.wangLei, '/api/v1/reminders')).total).toBe(6);
  for (const query of ['period=today', 'period=tomorrow', 'status=expired', 'status=completed']) {
    expect((await get(people.wangLei, `/api/v1/reminders?${query}`)).total, query).toBeGreaterThan(0);
  }
  const { records } = await get(people.wangLei, '/api/v1/fuel-cost/records');
  expect([records.length, kinds(records, 'vehicleType')]).toEqual([15, 3]);
  expect(records.filter(({ businessTrip, tollFee }: Fields) => businessTrip && tollFee)).toHaveLength(2);
  expect(await get(people.wangLei, '/api/v1/fuel-cost/drivers')).toHaveLength(3);

  const photos: Fields[] = await get(people.wangLei, '/api/v1/photo-records');
  expect([photos.length, photos.filter(({ customerId }) => customerId).length]).toEqual([6, 2]);
  expect((await fetch(company.url + String(photos[0]!.fileUrl))).headers.get('content-type')).toBe(
    'image/png',
  );
  expect(countOf('customer_files', "file_type = 'pdf'") + countOf('customer_files')).toBe(3);
});
