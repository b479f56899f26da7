import { people } from '~server/company/seed/people';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { createReminderScreen } from '@/features/reminders/appointments/createReminderScreen';
import { calendarBook } from '@/platform/calendar/index.node';
import {
  addLocalCustomer,
  addLocalVisit,
  getLocalCustomers,
  readLocalCustomersRaw,
} from '@/records/customers';
import { readFollowUpState, updateCalendarEvents } from '@/records/reminders';

import type { FormChanges } from './customerFormState';
import { COMPLETE, openFormForTests, quiet } from './testing';

const company = await companyForTests();
const at = (hour: number) => vi.setSystemTime(new Date().setHours(hour, 0, 0, 0));
beforeEach(() => {
  quiet();
  vi.useFakeTimers({ toFake: ['Date'] });
  at(9);
});
afterEach(() => void vi.useRealTimers());

async function customerIn(edition: string, follow_up_date: string, status = '有意向') {
  if (edition === 'network') await signInOnPhone(company, people.wangLei);
  else await setAppMode('offline');
  const fields = {
    status,
    follow_up_date,
    follow_up_time: '10:00',
    contact_name: '张经理',
    phone: '13800138000',
  };
  const place = { route: '疏勒县', address: '人民路 1 号', latitude: 39.4, longitude: 76.1 };
  const more = { business_type: '酒店', visit_type: '实地拜访', remark: '见到经理', monthly_volume: 12 };
  return (await addLocalCustomer({ shop_sign_name: '昆仑酒店', ...fields, ...place, ...more })).id;
}
async function edit(editId: string, changes: FormChanges, status?: string) {
  const { session, fields, told } = openFormForTests({ editId });
  await session.load();
  if (status) session.chooseStatus(status);
  fields.change(changes);
  await session.save();
  expect(told).toEqual([expect.stringMatching(/^成功：/)]);
}
/** Returns the state of the next follow-up and the hour of its calendar event, as found after a restart. */
async function stateOf(id: string) {
  resetMemoryCaches();
  await updateCalendarEvents();
  return [
    await readFollowUpState(id),
    ...[...calendarBook.events.values()].map(({ startAt }) => startAt.getHours()),
  ];
}

const editions = ['offline', 'network'];

it.each(editions)(
  "%s: a follow-up moved to the afternoon isn't settled by the morning's visit",
  async (edition) => {
    const id = await customerIn(edition, todayKeyPlus(1));
    const visit = { visitType: '实地拜访', visitDate: todayKey(), content: '老板不在' };
    await addLocalVisit(id, visit);
    at(10);
    await edit(id, { followUpDate: todayKey(), followUpTime: '14:00', syncsCalendar: false });
    expect(await stateOf(id)).toEqual(['open']);
    at(11);
    await edit(id, { followUpTime: '15:00' });
    expect(await stateOf(id)).toEqual(['open', 15]);
    at(12);
    // The user changes the event in the phone's own calendar.
    for (const event of calendarBook.events.values()) {
      event.startAt.setHours(16);
      event.title = '带合同去昆仑';
    }
    await edit(id, { phone: '13800138001', address: '疏勒县团结路 2 号' });
    expect(await stateOf(id)).toEqual(['open', 16]);
    const [event] = calendarBook.events.values();
    expect(event).toMatchObject({ title: '带合同去昆仑', location: '疏勒县团结路 2 号' });
    expect(event!.notes).toContain('电话：13800138001\n地址：疏勒县团结路 2 号\n');
    at(15);
    await addLocalVisit(id, visit);
    expect(await stateOf(id)).toEqual(['settled']);
    at(16);
    await edit(id, { followUpTime: '18:00' });
    expect(await stateOf(id)).toEqual(['open', 18]);
  },
);

it.each(editions)(
  '%s: a follow-up date suggested by a new status is settled by the same save',
  async (edition) => {
    const id = await customerIn(edition, '', '无意向');
    await edit(id, {}, '有意向');
    expect(await stateOf(id)).toEqual(['settled']);
  },
);

it.each(editions)(
  '%s: the suggested follow-up of a new customer is settled when its draft is saved the next day',
  async (edition) => {
    await customerIn(edition, '');
    const first = openFormForTests();
    first.fields.change({ ...COMPLETE, followUpDate: '', phone: '13900139000' });
    first.session.chooseStatus('有意向');
    await first.session.saveDraft();
    vi.setSystemTime(new Date(`${todayKeyPlus(1)}T09:00`));
    const draft = (await readLocalCustomersRaw()).find(({ isDraft }) => isDraft)!;
    await edit(draft.id, {});
    const saved = (await getLocalCustomers()).find(({ phone }) => phone === '13900139000')!;
    expect(await stateOf(saved.id)).toEqual(['settled']);
  },
);

it.each(editions)(
  "%s: editing a customer doesn't reopen a follow-up that was completed early",
  async (edition) => {
    const id = await customerIn(edition, todayKeyPlus(3));
    await edit(id, { followUpTime: '14:00' });
    expect(await stateOf(id)).toEqual(['open', 14]);
    at(10);
    const screen = createReminderScreen();
    await screen.handleFocus();
    await screen.actions.handleMarkComplete(`offline_${id}`);
    expect(await stateOf(id)).toEqual(['settled']);
    await edit(id, { phone: '13800138001' });
    expect(await stateOf(id)).toEqual(['settled']);
  },
);

it.each(editions)(
  '%s: a follow-up rescheduled in a draft is open once the draft is saved',
  async (edition) => {
    const id = await customerIn(edition, todayKeyPlus(5));
    at(17);
    await addLocalVisit(id, { visitType: '电话拜访', visitDate: todayKey(), content: '下周再谈' });
    at(18);
    const { session, fields } = openFormForTests({ editId: id });
    await session.load();
    fields.change({ followUpDate: todayKey(), followUpTime: '20:00' });
    await session.saveDraft();
    const draft = (await readLocalCustomersRaw()).find(({ draft_of }) => draft_of === id)!;
    // Without a calendar event, only the time noted by the save tells when the follow-up was arranged.
    await edit(draft.id, { syncsCalendar: false });
    expect(await stateOf(id)).toEqual(['open']);
  },
);
