import { expect, it } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { getLocalCustomer, saveLocalCustomers } from '@/records/customers';

import { NO_VIEWER } from '../../scope/viewer';
import { cardFacts } from './cardFacts';
import { writeBackStatus } from './lastStatus';
import { canFollowCustomer, showsLockNote } from './rights';

const offline = { isOffline: true, viewer: NO_VIEWER, memberGroupRef: {} };
const signedIn = (role: string) => ({
  isOffline: false,
  viewer: { ...NO_VIEWER, id: 'me', groupId: 'g1', role },
  memberGroupRef: { mate: 'g1' },
});

it.each([
  [{ ownerUserId: 'mate' }, 'user', true, false],
  [{ ownerUserId: 'other', groupId: 'g2' }, 'user', false, true],
  [{ groupId: 'g1' }, 'user', false, true],
  [{ ownerUserId: ' ME ', restricted: true }, 'user', true, true],
  [{ ownerUserId: 'mate', restricted: true }, 'user', false, true],
  [{ restricted: true }, 'team_owner', true, true],
])('customer %o seen by role %s: buttons %s, lock note %s', (row, role, hasButtons, hasNote) => {
  expect(canFollowCustomer(row, signedIn(role))).toBe(hasButtons);
  expect(showsLockNote(row, signedIn(role))).toBe(hasNote);
});

const followup = { date: '2026-03-05', note: '谈了价格', status: '有意向' };
const signed = { id: 'local_1', status: '我方已签约', updatedAt: '2026-03-04T10:00:00+08:00' };

it.each([
  [{}, '有意向'],
  [{ updated_at: '2026-03-04T16:30:00Z' }, '我方已签约'],
  [{ updatedAt: 'once' }, '我方已签约'],
  [{ restricted: true }, '我方已签约'],
  [{ _pendingSync: true }, '我方已签约'],
  [{ status: 'draft' }, '暂存'],
  [{ id: 'draft_1', isDraft: false }, '有意向'],
])('with %o, the card shows the status %s', (more, status) =>
  expect(cardFacts({ ...signed, ...more }, followup, offline).status).toBe(status),
);

it.each([
  ['is unchanged', signed.updatedAt, '有意向'],
  ['was changed since', '2026-03-06T10:00:00+08:00', '我方已签约'],
])("saves the last follow-up's status only if it is newer: the customer %s", async (_, updatedAt, status) => {
  await setAppMode('offline');
  await saveLocalCustomers([{ ...signed, updatedAt }]);
  await writeBackStatus(signed, followup, offline);
  expect((await getLocalCustomer(signed.id))?.status).toBe(status);
});

it.each([
  [-1, ' (已过期)'],
  [0, ' (今天)'],
  [3, ' (3天后)'],
  [4, ''],
])('a follow-up planned in %i days is shown as the next, never as the last visit', (days, suffix) => {
  const row = { follow_up_date: todayKeyPlus(days), createdAt: '2026-01-01T17:00:00Z', remark: 'enc:v1:00' };
  expect(cardFacts(row, undefined, offline)).toMatchObject({
    next: { text: row.follow_up_date + suffix, isUrgent: suffix !== '' },
    lastVisit: '2026-01-02',
    note: '',
  });
});
