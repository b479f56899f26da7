import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import { addLocalCustomer, getLocalCustomer } from '@/records/customers';

import {
  addLocalReminder,
  deleteLocalReminder,
  deleteLocalReminders,
  getLocalReminders,
  getReminders,
  type NewReminder,
  readReminders,
  saveReminders,
  updateExpiredReminders,
  updateLocalReminder,
  updateLocalReminderStatus,
} from './reminders';

const company = await companyForTests();

const reminder = (day: string, more: Partial<NewReminder> = {}): NewReminder => ({
  reminder_time: `${day}T09:30:00`,
  appointment_date: day,
  appointment_time: '09:30',
  content: day,
  status: 'pending',
  effective_status: 'active',
  calendar_sync_status: 'not_synced',
  ...more,
});

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

describe('on the phone', () => {
  beforeEach(() => setAppMode('offline'));

  it('lists reminders by period and status, sorted by appointment time', async () => {
    vi.useFakeTimers({ now: new Date(2026, 0, 31, 12), toFake: ['Date'] });
    const days = [
      '2026-03-03',
      '2026-03-02',
      '2026-02-07',
      '2026-02-06',
      '2026-02-01',
      '2026-01-31',
      '2026-01-30',
    ];
    for (const day of days) await addLocalReminder(reminder(day));
    await addLocalReminder(reminder('2026-01-31', { appointment_time: '08:00', status: 'completed' }));
    await updateExpiredReminders(todayKey());
    const found = async (period?: string, status?: string) =>
      (await getLocalReminders(period, status))
        .map(({ appointment_date }) => appointment_date.slice(5))
        .join(' ');
    expect(await found('all', 'all')).toBe('01-30 01-31 01-31 02-01 02-06 02-07 03-02 03-03');
    expect((await getLocalReminders('today'))[0]).toMatchObject({ appointment_time: '08:00' });
    expect(await found('tomorrow')).toBe('02-01');
    expect(await found('week', 'pending')).toBe('01-31 02-01 02-06');
    expect(await found('month', 'pending')).toBe('01-31 02-01 02-06 02-07 03-02');
    expect(await found('expired')).toBe('01-30');
    expect(await found(undefined, 'expired')).toBe('01-30');
    expect(await found(undefined, 'completed')).toBe('01-31');
  });

  it('reopens a missed reminder when it is moved to today', async () => {
    const { id } = await addLocalReminder(reminder(todayKeyPlus(-1), { appointment_time: '23:59' }));
    await updateExpiredReminders(todayKey());
    expect(await readReminders()).toMatchObject([{ effective_status: 'expired' }]);
    await updateLocalReminder(id, { appointment_date: todayKey() });
    expect(await readReminders()).toMatchObject([{ effective_status: 'active' }]);
  });

  it('reactivates an expired reminder moved to a future day, but not a completed one', async () => {
    const yesterday = todayKeyPlus(-1);
    const [open, done] = [
      await addLocalReminder(reminder(yesterday)),
      await addLocalReminder(reminder(yesterday)),
    ];
    await updateLocalReminderStatus(done.id, 'completed');
    await updateExpiredReminders(todayKey());
    await updateLocalReminder(open.id, { note: '改期', content: undefined });
    expect(await getLocalReminders('all', 'expired')).toMatchObject([
      { id: open.id, note: '改期', content: yesterday },
    ]);
    await updateLocalReminder(done.id, { appointment_date: todayKeyPlus(1) });
    // Like a form, which also sends the values it was opened with.
    await updateLocalReminder(open.id, { appointment_date: todayKeyPlus(1), effective_status: 'expired' });
    await updateLocalReminder('unknown', { note: '' });
    expect((await getReminders()).map(({ effective_status }) => effective_status).sort()).toEqual([
      'active',
      'completed',
    ]);
  });

  it('replaces all reminders or none, and deletes them by id', async () => {
    const { id } = await addLocalReminder(reminder('2026-01-05'));
    const restored = { ...reminder('2026-01-06'), id: 'a', created_at: '2026-01-01', created_by: '王磊' };
    sqliteFaults.fail = (sql) => sql.startsWith('INSERT');
    await expect(saveReminders([restored])).rejects.toThrow();
    sqliteFaults.fail = null;
    expect(await readReminders()).toMatchObject([{ id }]);
    await saveReminders([restored, { ...restored, id: 'b' }, { ...restored, id: 'c' }]);
    expect((await readReminders())[0]).toMatchObject({
      id: 'a',
      updated_at: '2026-01-01',
      created_by: '王磊',
    });
    await deleteLocalReminder('a');
    await deleteLocalReminders(['b']);
    expect(await getReminders()).toMatchObject([{ id: 'c' }]);
  });
});

describe('on the backend', () => {
  beforeEach(() => signInOnPhone(company, '13900000006'));

  it('creates a reminder once after a lost answer, but allows identical ones', async () => {
    const reminder = {
      reminder_time: '2099-01-01 10:00',
      appointment_date: '2099-01-01',
      appointment_time: '10:00',
      content: '送合同',
      status: 'pending',
      effective_status: 'active',
      calendar_sync_status: 'not_synced',
    };
    const count = async () => (await readReminders()).filter(({ content }) => content === '送合同').length;
    // Right after a start, before any reminders were read.
    company.faults.dropAnswer('POST /api/v1/reminders', 1);
    await expect(addLocalReminder(reminder)).rejects.toThrow();
    await addLocalReminder(reminder);
    expect(await count()).toBe(1);
    company.faults.dropAnswer('POST /api/v1/reminders', 1);
    await expect(addLocalReminder(reminder)).rejects.toThrow();
    await addLocalReminder(reminder);
    expect(await count()).toBe(2);
    await addLocalReminder(reminder);
    expect(await count()).toBe(3);
  });

  it('creates, changes, completes and deletes a reminder', async () => {
    const before = (await getReminders()).length;
    const customer = await addLocalCustomer({ shop_sign_name: '昆仑酒店' });
    const day = todayKeyPlus(1);
    const { id } = await addLocalReminder(
      reminder(day, { customer_id: customer.id, content: '', note: '带合同' }),
    );
    const find = async () => (await getLocalReminders('all', 'all')).find((one) => one.id === id);
    expect(await find()).toMatchObject({
      reminder_time: `${day} 09:30`,
      customer_name: '昆仑酒店',
      content: '带合同',
      effective_status: 'active',
    });
    await updateLocalReminder(id, { appointment_date: todayKeyPlus(-1), appointment_time: '10:00' });
    expect(await find()).toMatchObject({ appointment_time: '10:00', effective_status: 'expired' });
    await updateLocalReminderStatus(id, 'completed');
    expect(await find()).toMatchObject({ effective_status: 'completed' });
    await saveReminders([]);
    await deleteLocalReminder(id);
    // Also succeeds when it was already deleted.
    await deleteLocalReminders([id]);
    expect(await getReminders()).toHaveLength(before);
  });

  it("sends a pending customer before its reminder, and fails if that isn't possible", async () => {
    company.faults.refuse('POST /api/v1/customers');
    const { id } = await addLocalCustomer({ shop_sign_name: '天山宾馆' });
    const planned = reminder(todayKeyPlus(1), { customer_id: id });
    const notYet = '该客户尚未同步到服务器，请联网后再添加提醒';
    await expect(addLocalReminder(planned)).rejects.toThrow(notYet);
    company.faults.clear();

    const release = company.faults.hold(() => true);
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const refusal = expect(addLocalReminder(planned)).rejects.toThrow(notYet);
    for (let turn = 0; turn < 300; turn++) await new Promise((resolve) => setImmediate(resolve));
    vi.advanceTimersByTime(10_000);
    await refusal;
    vi.useRealTimers();
    release();
    const { customer_id } = await addLocalReminder(planned);
    expect(await getLocalCustomer(customer_id!)).toMatchObject({ shop_sign_name: '天山宾馆' });
  });

  it('reports why a request was refused and shows an empty list when the backend is down', async () => {
    await expect(updateLocalReminder('a/b', {})).rejects.toThrow('预约不存在');
    expect(company.requests.at(-1)!.path).toBe('/api/v1/reminders/a%2Fb');
    company.faults.answer('POST /api/v1/reminders', 200, { code: 500 });
    await expect(addLocalReminder(reminder('2026-01-05'))).rejects.toThrow('创建预约失败（HTTP 200）');
    company.faults.refuse('GET /api/v1/reminders');
    expect(await getReminders()).toEqual([]);
    await expect(readReminders()).rejects.toThrow('网络请求失败');
  });
});
