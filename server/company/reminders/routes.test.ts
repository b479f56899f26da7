import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { people } from '../seed/people';

let company: TestCompany;
let wangLei: ReturnType<TestCompany['as']>;
beforeAll(async () => {
  company = await startCompany({ now: '2026-01-31T10:00:00+08:00' });
  wangLei = company.as(people.wangLei);
});
afterAll(() => company.stop());
beforeEach(() => void company.db.run('DELETE FROM reminders'));

const API = '/api/v1/reminders';
const add = async (reminder_time: string, more = {}) =>
  (await wangLei.post(API, { reminder_time, content: reminder_time.slice(5, 10), ...more })).data;

it('lists reminders by period and status, in order of time', async () => {
  for (const day of ['2026-03-03 09:00', '2026-03-02 09:00', '2026-02-07 09:00', '2026-02-06 09:00'])
    await add(day);
  for (const day of ['2026-02-01 08:00', '2026-01-31 23:59', '2026-01-31 08:00', '2026-01-30 09:00'])
    await add(day);
  const { id } = await add('2026-01-29 09:00');
  await wangLei.put(`${API}/${id}`, { status: 'completed' });

  const days = async (query: string) =>
    (await wangLei.get(`${API}?${query}`)).data.reminders
      .map(({ content }: { content: string }) => content)
      .join(' ');
  const cases = [
    ['period=today', '01-31 01-31'],
    ['period=tomorrow', '02-01'],
    ['period=week', '01-31 01-31 02-01 02-06'],
    ['period=month', '01-31 01-31 02-01 02-06 02-07 03-02'],
    ['period=expired&status=all', '01-29 01-30'],
    ['status=expired', '01-30'],
    ['status=completed', '01-29'],
    ['', '01-29 01-30 01-31 01-31 02-01 02-06 02-07 03-02 03-03'],
  ];
  for (const [query, expected] of cases) expect(await days(query!), query).toBe(expected);
});

it("a reminder includes its customer's details, and an update changes only the fields sent", async () => {
  const customer = {
    shopSignName: '天山超市',
    contactName: '艾力',
    contactPhone: '13800000000',
    address: '人民路',
  };
  const { data } = await wangLei.post('/api/v1/customers', customer);
  const reminder = await add('2026-02-02 14:30', { customer_id: data.id, content: '谈续约' });
  expect(reminder).toMatchObject({
    reminder_time: '2026-02-02 14:30',
    appointment_date: '2026-02-02',
    appointment_time: '14:30',
    customer_name: '天山超市',
    contact_name: '艾力',
    phone: '13800000000',
    address: '人民路',
    status: 'pending',
    created_by: people.wangLei,
    owner_name: '王磊',
  });
  expect((await wangLei.put(`${API}/${reminder.id}`, {})).data).toEqual(reminder);
  expect((await wangLei.put(`${API}/${reminder.id}`, { reminder_time: '2026-02-03' })).data).toMatchObject({
    appointment_date: '2026-02-03',
    appointment_time: null,
    content: '谈续约',
  });
  await wangLei.delete(`/api/v1/customers/${data.id}`);
  expect((await wangLei.get(API)).data.reminders[0]).toMatchObject({ customer_name: null, phone: null });
});

it('a reminder is visible by scope, and colleagues need permission to delete it', async () => {
  const { id } = await add('2026-02-02 14:30');
  const [liNa, chenGang] = [company.as(people.liNa), company.as(people.chenGang)];
  expect((await liNa.delete(`${API}/${id}`)).status).toBe(404);
  expect((await chenGang.delete(`${API}/${id}`)).status).toBe(403);
  const { data: own } = await chenGang.post(API, { reminder_time: '2026-02-02' });
  expect((await chenGang.delete(`${API}/${own.id}`)).status).toBe(200);
  expect((await company.as(people.kashgarOwner).delete(`${API}/${id}`)).status).toBe(200);
  expect((await chenGang.get(API)).data.reminders).toEqual([]);
  expect((await wangLei.post(API, { reminder_time: '下周' })).status).toBe(400);
});
