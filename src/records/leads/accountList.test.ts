import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import type { LeadFollowup } from '@/records/base/leadTypes';

import {
  addLocalAppointment,
  type NewAppointment,
  readCachedFollowups,
  readLocalAppointments,
  saveCachedFollowup,
  saveCachedFollowups,
  saveLocalAppointments,
} from '.';

const company = await companyForTests();

async function note(text: string) {
  await addLocalAppointment({
    customerId: '1',
    notes: text,
    appointmentDate: '2026-03-05',
  } as NewAppointment);
  await saveCachedFollowup({ id: text, customer_id: '1' } as LeadFollowup);
}

async function expectSeen(...texts: string[]) {
  expect((await readLocalAppointments()).map(({ notes }) => notes).sort()).toEqual(texts);
  expect((await readCachedFollowups()).map(({ id }) => id).sort()).toEqual(texts);
}

async function signIn(phone: string) {
  await setAppMode('network');
  await signInOnPhone(company, phone);
}

it('keeps an account’s appointments and follow-ups from whoever uses the phone next', async () => {
  await setAppMode('offline');
  await note('offline');
  await signIn('13900000005');
  await note('wang');
  expect(JSON.stringify(await readCachedFollowups())).not.toContain('13900000005');

  await signIn('13900000006');
  await note('li');
  await expectSeen('li', 'offline');
  await setAppMode('offline');
  await expectSeen('offline');
  // As a restored backup does.
  await saveLocalAppointments([]);
  await saveCachedFollowups([]);

  await signIn('13900000005');
  await expectSeen('wang');
});
