import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { addLocalVisit, saveLocalCustomers } from '@/records/customers';
import { shownPeople } from '@/records/people/testing';
import { addLocalReminder } from '@/records/reminders';

import { reminderIn } from '../../testing';
import { type AgendaFilter, filterAgenda, readAgenda } from './agenda';
import { monthGrid } from './monthGrid';

const customer = (name: string, follow_up_date: string, more = {}) => ({
  id: name,
  name,
  status: '有意向',
  follow_up_date,
  ...more,
});

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 31, 9) });
  await setAppMode('offline');
  await saveLocalCustomers([
    customer('no-time', '2026-02-01', { follow_up_time: '上午' }),
    customer('missed', '2026-01-30', { created_by: ' 李娜 ' }),
    customer('visited', '2026-01-29'),
    customer('signed', '2026-01-31', { status: '我方已签约' }),
    customer('done', '2026-01-31'),
    customer('planned', '2026-02-06'),
    customer('in-7-days', '2026-02-07'),
    customer('2-March', '2026-03-02'),
    customer('3-March', '2026-03-03'),
  ]);
  await addLocalVisit('visited', { visitDate: '2026-01-31', visitType: '电话拜访' });
  await addLocalReminder(reminderIn(0, { customer_id: 'done', customer_name: 'DONE', status: 'completed' }));
  await addLocalReminder(reminderIn(6, { customer_id: 'planned', customer_name: 'PLANNED' }));
  await addLocalReminder(reminderIn(-3, { customer_name: 'OLD' }));
});
afterEach(() => void vi.useRealTimers());

async function namesUnder(filter: Partial<AgendaFilter>, people = shownPeople()) {
  const { appointments } = await readAgenda();
  const rows = filterAgenda(appointments, { period: 'all', status: 'all', ...filter }, people);
  return rows.map(({ reminder }) => reminder.customer_name).join(' ');
}

/** Stored reminders are in capitals. */
it.each<[Partial<AgendaFilter>, string]>([
  [{}, 'OLD visited missed DONE PLANNED in-7-days 2-March 3-March no-time'],
  [{ period: 'week' }, 'DONE PLANNED no-time'],
  [{ period: 'month' }, 'DONE PLANNED in-7-days 2-March no-time'],
  [{ period: 'expired' }, 'OLD visited missed'],
  [{ period: 'today', status: 'pending' }, ''],
  [{ period: 'expired', status: 'pending' }, 'OLD'],
  [{ status: 'expired' }, 'OLD missed'],
  [{ status: 'completed' }, 'visited DONE'],
])('on 31 January, the filter %j shows %s', async (filter, names) => {
  expect(await namesUnder(filter)).toBe(names);
});

it('a reminder without a creator belongs to the owner of its customer', async () => {
  await addLocalReminder(reminderIn(0, { customer_id: 'missed', customer_name: 'MISSED' }));
  const people = shownPeople({ selectedCreators: ['李娜'] }, { id: '王磊', name: '王磊' });
  expect(await namesUnder({}, people)).toBe('missed MISSED');
});

it('begins the weeks of a month on Monday', () => {
  expect(monthGrid(new Date(2021, 1, 10))).toHaveLength(4);
  const march = monthGrid(new Date(2026, 2, 31)).flat();
  expect([march.indexOf('2026-03-01'), march.indexOf('2026-03-31'), march.length]).toEqual([6, 36, 42]);
});
