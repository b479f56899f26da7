import { beforeEach, expect, it, vi } from 'vitest';

import type { VisitFields } from '@/records/base/types';

import { followUpStates } from './followUps';
import type { Reminder } from './reminderTypes';

const DAY = '2026-03-05';
const customer = { id: '7', status: '有意向', follow_up_date: DAY };
const visit = (visitDate: string, more: VisitFields = {}) => ({
  id: visitDate,
  customerId: '7',
  visitDate,
  ...more,
});
const planning = (visitDate: string) => visit(visitDate, { nextVisitDate: DAY });
const completed = (at: string) =>
  ({ customer_id: '7', appointment_date: DAY, status: 'completed', updated_at: at }) as Reminder;

beforeEach(() => void vi.setSystemTime('2026-03-10T12:00:00'));

it.each<[string, VisitFields[], Reminder[], string]>([
  ['nothing', [], [], 'open'],
  ['a visit on the day before', [visit('2026-03-04T20:00:00')], [], 'open'],
  ['a visit to another customer', [{ ...visit(DAY), customerId: '8' }], [], 'open'],
  ['a visit on the day', [visit(DAY)], [], 'settled'],
  ['a phone call three days late', [visit('2026-03-08', { visitType: '电话拜访' })], [], 'settled'],
  ['a visit dated a year ahead by mistake', [planning('2027-03-04')], [], 'open'],
  ['the visit that planned it, days before', [planning('2026-03-01')], [], 'open'],
  ['the visit that planned it, on the same day', [planning(`${DAY}T09:00:00`)], [], 'open'],
  [
    'a visit earlier on the day it was planned',
    [visit(`${DAY}T08:00:00`), planning(`${DAY}T09:00:00`)],
    [],
    'open',
  ],
  [
    'a visit later on the day it was planned',
    [planning(`${DAY}T09:00:00`), visit(`${DAY}T16:00:00`)],
    [],
    'settled',
  ],
  ['a completed reminder', [], [completed(`${DAY}T09:00:00+08:00`)], 'settled'],
  [
    'a reminder completed before it was planned again',
    [planning(`${DAY}T10:00:00`)],
    [completed(`${DAY}T09:00:00+08:00`)],
    'open',
  ],
])('tells whether a follow-up is settled by %s', async (_, visits, reminders, state) => {
  expect((await followUpStates(visits as never, reminders))(customer)).toBe(state);
});

it.each<[string, VisitFields[], Reminder[]]>([
  ['a visit', [visit(DAY)], []],
  ['a completed reminder', [], [completed(`${DAY}T09:00:00+08:00`)]],
])('%s also settles the follow-up of a customer with a numeric id', async (_, visits, reminders) => {
  const numbered = { ...customer, id: 7 } as never;
  expect((await followUpStates(visits as never, reminders))(numbered)).toBe('settled');
});
