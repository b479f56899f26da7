import { afterEach, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { HOUR } from '../base/time';
import { people } from '../seed/people';

let company: TestCompany;
beforeEach(async () => void (company = await startCompany({ now: '2026-03-05T10:00:00+08:00' })));
afterEach(() => company.stop());

const MESSAGES = '/api/v1/messages';
const FORGET = '/api/v1/forget-reminders';
const WARNINGS = '/api/v1/contract-warnings/settings';
const inbox = async (phone: string, query = '') => (await company.as(phone).get(MESSAGES + query)).data;

it("reading or deleting a broadcast affects only the reader's own inbox", async () => {
  company.sendBroadcast('停电通知', '周六检修');
  const { records, total, unread } = await inbox(people.wangLei, '?pageSize=1');
  expect(records).toMatchObject([{ title: '停电通知', is_broadcast: true, user_id: null, isRead: false }]);
  expect([total, unread]).toEqual([6, 3]);

  const wangLei = company.as(people.wangLei);
  const path = `${MESSAGES}/${records[0].id}`;
  await wangLei.post(`${MESSAGES}/read`, { ids: [records[0].id, 'unknown'] });
  expect((await wangLei.get(path)).data.is_read).toBe(true);
  await wangLei.delete(path);
  expect((await wangLei.delete(path)).status).toBe(404);
  expect(await inbox(people.wangLei)).toMatchObject({ total: 5, unread: 2 });
  expect(await inbox(people.liNa)).toMatchObject({ total: 6, unread: 3 });
});

it("shows nobody another person's message, not even an administrator", async () => {
  const [own] = (await inbox(people.wangLei)).records;
  expect(own.customerId).toBeTruthy();
  const admin = company.as(people.superAdmin);
  expect((await admin.get(`${MESSAGES}/${own.id}`)).status).toBe(404);
  expect((await admin.delete(`${MESSAGES}/${own.id}`)).status).toBe(404);
});

it('turns a due reminder into exactly one message, unless it was cancelled', async () => {
  const liNa = () => company.as(people.liNa);
  const add = async (title: string) =>
    (await liNa().post(FORGET, { title, remind_at: '2026-03-05T11:00:00' })).data;
  const fired = async () =>
    (await inbox(people.liNa)).records.filter(({ type }: { type: string }) => type === 'reminder');
  const { id } = await add('送合同');
  await liNa().put(`${FORGET}/${(await add('订车')).id}/cancel`);
  expect(await fired()).toEqual([]);

  company.clock.advance(HOUR);
  await fired();
  expect(await fired()).toMatchObject([{ title: '遗忘提醒：送合同' }]);
  expect((await liNa().get(`${FORGET}?status=triggered`)).data).toMatchObject({
    records: [{ id, triggered_at: '2026-03-05T11:00:00+08:00' }],
    stats: { pending: 0, triggered: 1, completed: 0 },
  });
  expect((await company.as(people.superAdmin).put(`${FORGET}/${id}/complete`)).status).toBe(404);
  expect((await liNa().post(FORGET, { title: '送合同', remind_at: '明天' })).status).toBe(400);
});

it('stores contract warning periods per user, and refuses invalid numbers of days', async () => {
  const wangLei = company.as(people.wangLei);
  await wangLei.put(WARNINGS, { renewal_days: 7, contractEnabled: false });
  expect((await wangLei.put(WARNINGS, { contractDays: '很久' })).status).toBe(400);
  expect((await wangLei.get(WARNINGS)).data).toMatchObject({
    renewalDays: 7,
    contractEnabled: false,
    contractDays: 60,
  });
  expect((await company.as(people.liNa).get(WARNINGS)).data.renewalDays).toBe(30);
});
