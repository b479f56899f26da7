import { people } from '~server/company/seed/people';
import { describe, expect, it, onTestFinished, vi } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { userName } from '@/core/session/signedIn';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { calendarBook } from '@/platform/calendar/index.node';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { notificationTray } from '@/platform/notifications/index.node';
import { permissionStates } from '@/platform/permissions/index.node';
import {
  addLocalCustomer,
  answerCustomerPick,
  getLocalCustomer,
  startCustomerPick,
  updateLocalCustomer,
} from '@/records/customers';
import { normalizeFilter, writeCreatorFilter } from '@/records/people/filter';
import { readReminders } from '@/records/reminders';

import { setNotificationEnabled } from '../notifications/notificationService';
import { lastAlert, scheduledIds } from '../testing';
import type { ReminderDraft } from './editing/ReminderEditor';
import { createReminderScreen } from './createReminderScreen';

const company = await companyForTests();
const eventDays = () => [...calendarBook.events.values()].map(({ startAt }) => startAt.getDate());
const dateOf = (days: number) => Number(todayKeyPlus(days).slice(8));

/** Opens the screen with one customer, whose next follow-up is in five days. */
async function openScreen(edition: 'offline' | 'network') {
  await setAppMode(edition);
  if (edition === 'network') {
    company.db.run('DELETE FROM reminders');
    company.db.run('UPDATE customers SET deleted_at = 1');
    await signInOnPhone(company, people.wangLei);
  }
  const customer = await addLocalCustomer({
    shop_sign_name: '天山',
    phone: '13800138000',
    remark: '周三有空',
    status: '有意向',
    follow_up_date: todayKeyPlus(5),
  });
  const screen = createReminderScreen();
  const { list, editor } = screen;
  await screen.handleFocus();
  const rows = () => list.current().rows!;
  async function save() {
    await editor.save();
    await list.fetchReminders();
  }
  async function add(draft: Partial<ReminderDraft> = {}, customerId = customer.id) {
    editor.handleOpenNewModal();
    editor.edit({ date: todayKeyPlus(2), content: '送合同', ...draft });
    await startCustomerPick('reminder');
    await answerCustomerPick(customerId, '天山');
    // Save before the focus has been handled.
    const seen = screen.handleFocus();
    await save();
    await seen;
  }
  const selectAll = () => list.select(rows().map(({ reminder }) => reminder.id));
  return { ...screen, customer, rows, first: () => rows()[0]!.reminder, save, add, selectAll };
}

describe.each(['offline', 'network'] as const)('in the %s edition', (edition) => {
  it('keeps a single alarm and calendar event for a reminder until it is deleted', async () => {
    const { editor, actions, alarms, rows, first, add, save } = await openScreen(edition);
    editor.setCalendarSwitch(true);
    await add({ note: '带公章' });
    expect(rows()[0]).toMatchObject({ isInCalendar: true, reminder: { note: '带公章' } });

    editor.handleOpenEdit(first());
    editor.edit({ date: todayKeyPlus(3) });
    await save();
    await actions.handleSyncToCalendar(first());
    await actions.handleSyncToCalendar(first());
    expect([eventDays(), scheduledIds()]).toEqual([[dateOf(3)], [`reminder_${first().id}`]]);

    await actions.handleDelete(first());
    expect([eventDays(), scheduledIds(), alarms.current().scheduledCount]).toEqual([[], [], 0]);
  });

  it('completes the selected reminders and follow-ups together, and cancels their alarms', async () => {
    const { list, actions, rows, add, selectAll } = await openScreen(edition);
    await add();
    list.applyFilter({ status: 'pending' });
    selectAll();
    await actions.handleBatchComplete();
    expect([rows(), scheduledIds(), list.current().selection]).toEqual([[], [], null]);
    expect(await readReminders()).toMatchObject([
      { status: 'completed' },
      { status: 'completed', note: '已标记完成' },
    ]);
  });

  it('shows a follow-up date that was changed on another screen', async () => {
    const { customer, handleFocus, first } = await openScreen(edition);
    await updateLocalCustomer(customer.id, { follow_up_date: todayKeyPlus(9) });
    await handleFocus();
    expect(first().appointment_date).toBe(todayKeyPlus(9));
  });

  it("deleting a follow-up also clears the customer's date and the calendar event", async () => {
    const { list, actions, customer, first, add, selectAll } = await openScreen(edition);
    await actions.handleSyncToCalendar(first());
    expect(eventDays()).toEqual([dateOf(5)]);
    expect([...calendarBook.events.values()][0]!.notes).toMatch(/电话：13800138000[^]*备注：周三有空/);
    await add();
    selectAll();
    list.toggleSelection('no longer shown');
    await actions.handleBatchDelete();
    expect(lastAlert()).toBe('已删除 / 已删除 2 条，其中 1 条由客户跟进日期生成，已一并清除其跟进日期。');
    expect([eventDays(), (await getLocalCustomer(customer.id))?.follow_up_date || '']).toEqual([[], '']);
  });
});

it('keeps the day to which a colleague has moved a reminder or a follow-up', async () => {
  const { list, editor, customer, first, save, add, handleFocus } = await openScreen('network');
  editor.setCalendarSwitch(true);
  await add();
  const colleague = company.as(people.kashgarOwner);
  const { id } = first();
  await colleague.put(`/api/v1/reminders/${id}`, { reminder_time: `${todayKeyPlus(4)}T10:00:00` });
  editor.handleOpenEdit(first());
  editor.edit({ note: '带公章' });
  // On a slow line, the list comes from the last answers.
  const release = company.faults.hold('GET /api/v1/reminders');
  await save();
  release();
  expect(first()).toMatchObject({ appointment_date: todayKeyPlus(4), note: '带公章' });
  const alarms = [...notificationTray.scheduled.values()].map(({ at }) => at?.getDate());
  expect([alarms, eventDays()]).toEqual([[dateOf(4)], [dateOf(4)]]);

  await colleague.put(`/api/v1/customers/${customer.id}`, { followUpDate: todayKeyPlus(9) });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  await handleFocus();
  expect(list.current().rows!.map(({ day }) => day)).toEqual([todayKeyPlus(4), todayKeyPlus(9)]);
});

it.each<[string, () => unknown, number]>([
  ['提醒时间已过 / 该预约', () => undefined, -1],
  ['通知未开启 / 提醒已保存，但通知提醒已关闭', () => setNotificationEnabled(false), 2],
  [
    '通知未开启 / 提醒已保存，但系统通知权限未授予',
    () => permissionStates.set('notifications', 'blocked'),
    2,
  ],
])('says why a saved reminder will not ring: %s', async (text, prepare, days) => {
  const { add } = await openScreen('offline');
  await prepare();
  await add({ date: todayKeyPlus(days) });
  expect(lastAlert()).toContain(text);
  expect(await readReminders()).toHaveLength(1);
});

it('completes a selection with a deleted reminder and one hidden by the filter', async () => {
  const { list, actions, first, add, selectAll } = await openScreen('network');
  await add();
  selectAll();
  await actions.handleDelete(first());
  list.applyFilter({ period: 'today' });
  await actions.handleBatchComplete();
  expect(list.current().selection).toBeNull();
  expect(await readReminders()).toMatchObject([{ status: 'completed', note: '已标记完成' }]);
});

it('leaves a follow-up open that was planned again for the day of a completed one', async () => {
  const { customer, list, actions, rows, first } = await openScreen('offline');
  const plan = async (follow_up_time: string) => {
    await updateLocalCustomer(customer.id, { follow_up_date: todayKeyPlus(1), follow_up_time });
    await list.fetchReminders();
  };
  // The phone's database has its own clock, which stays at the present.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 600_000 });
  onTestFinished(() => void vi.useRealTimers());
  await plan('10:00');
  await actions.handleMarkComplete(first().id);
  vi.advanceTimersByTime(60_000);
  await plan('16:00');
  const open = () => rows().filter(({ reminder }) => reminder.effective_status === 'active');
  expect(open()).toHaveLength(1);
  await actions.handleMarkComplete((await readReminders())[0]!.id);
  expect(open()).toHaveLength(1);
});

it('rejects input while a reminder is being saved', async () => {
  const { editor, first, add } = await openScreen('network');
  await add();
  editor.handleOpenEdit(first());
  editor.edit({ note: '带公章' });
  const saving = editor.save();
  editor.edit({ note: '带公章和合同' });
  expect(editor.current().draft?.note).toBe('带公章');
  await saving;
  expect(editor.current().draft).toBeNull();
});

it.each([
  ['team', '王磊', 2],
  ['team', '李娜', 0],
  ['all', '李娜', 2],
])(
  'in the offline edition, the scope %s with %s picked shows %i reminders',
  async (scope, selectedCreator, count) => {
    await userName.write('王磊');
    await writeCreatorFilter(normalizeFilter({ scope, selectedCreator }));
    const { rows, add } = await openScreen('offline');
    await add();
    expect(rows()).toHaveLength(count);
  },
);

it("reports a failed deletion when the follow-up's customer can't be changed", async () => {
  const { list, actions, rows, add, selectAll } = await openScreen('offline');
  await add({ date: todayKeyPlus(9) });
  selectAll();
  keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'local_customers';
  await actions.handleBatchDelete();
  expect(lastAlert()).toBe('删除失败 / 批量删除时出现错误，请重试。');
  expect([...list.current().selection!]).toEqual(
    rows().map(({ derivedFrom }) => `offline_${derivedFrom?.id}`),
  );
});

describe('with a backend that fails', () => {
  it('creates no duplicate reminder when adding the note or completing it is retried', async () => {
    const { editor, actions, rows, add, save } = await openScreen('network');
    const derived = rows()[0]!.reminder;
    company.faults.refuse('PUT /api/v1/reminders', 1);
    await add({ note: '带公章' });
    expect(lastAlert()).toContain('保存失败 / 网络请求失败');
    expect(editor.current().draft).toMatchObject({ note: '带公章' });
    await save();

    company.faults.refuse('PUT /api/v1/reminders', 1);
    await actions.handleMarkComplete(derived.id);
    expect(lastAlert()).toContain('操作失败');
    await actions.handleMarkComplete(derived.id);
    expect(await readReminders()).toMatchObject([{ note: '带公章' }, { status: 'completed' }]);
  });

  it("shows the backend's reason when the customer doesn't exist", async () => {
    const { add } = await openScreen('network');
    await add({}, 'deleted');
    expect(lastAlert()).toBe('保存失败 / 客户不存在');
  });

  it('keeps the list, the alarms and their count', async () => {
    const { list, actions, alarms, rows, first, add } = await openScreen('network');
    await add();
    company.faults.refuse(/./);
    await list.fetchReminders();
    expect(list.current().isWhole).toBe(false);
    await alarms.rescheduleAll();
    expect(lastAlert()).toBe('错误 / 重新调度失败，请重试');
    await actions.handleDelete(first());
    expect(lastAlert()).toBe('删除失败 / 删除提醒时出错，请重试。');
    expect([rows().length, scheduledIds().length, alarms.current().scheduledCount]).toEqual([2, 1, 1]);
  });
});
