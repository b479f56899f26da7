import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { clearNetSession } from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import type { LeadFollowup } from '@/records/base/leadTypes';

import {
  addLocalAppointment,
  clearLeadsOnPhone,
  clearLocalAppointments,
  flushPendingLeadOps,
  type NewAppointment,
  readCachedFollowups,
  readLocalAppointments,
  saveCachedFollowup,
  saveLeadFollowup,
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

it('keeps appointments and follow-ups separate per account and edition', async () => {
  await setAppMode('offline');
  await note('offline');
  await signIn('13900000005');
  await note('wang');
  expect(JSON.stringify(await readCachedFollowups())).not.toContain('13900000005');

  await signIn('13900000006');
  await note('li');
  await expectSeen('li');
  await setAppMode('offline');
  await expectSeen('offline');
  await clearLocalAppointments();
  await clearLeadsOnPhone();
  await expectSeen();

  await signIn('13900000005');
  await expectSeen('wang');
});

it('keeps a follow-up for its account if the backend answers after sign-out', async () => {
  const wang = '13900000005';
  await signIn(wang);
  const { data: lead } = await company.as(wang).post('/api/v1/leads', { name: '甲' });
  const path = `/api/v1/leads/${lead.id}/followups`;
  const release = company.faults.hold(`POST ${path}`);
  const saving = saveLeadFollowup({ id: 'late', customer_id: lead.id, content: '谈了' } as LeadFollowup, {});
  await eventually(() => expect(company.requests.at(-1)).toMatchObject({ method: 'POST', path }));
  await clearNetSession();
  await setAppMode('offline');
  release();
  await saving;
  expect(await readCachedFollowups()).toEqual([]);

  await signIn(wang);
  await flushPendingLeadOps();
  expect(await readCachedFollowups()).toMatchObject([{ id: 'late', customer_id: lead.id }]);
  expect((await company.as(wang).get(path)).data).toHaveLength(1);
});
