import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import {
  addLocalAppointment,
  addLocalOutcallCustomer,
  deleteLocalAppointment,
  flushPendingLeadOps,
  getAppointmentsByCustomer,
  getAppointmentsByDate,
  getLocalAppointments,
  getLocalOutcallCustomers,
  type NewAppointment,
  readLocalAppointments,
  updateLocalAppointment,
} from '.';

const company = await companyForTests();
const KEY = 'local_appointments';

const book = (fields: Partial<NewAppointment> = {}) =>
  addLocalAppointment({
    customerId: 'a',
    customerName: '甲',
    phone: '',
    region: '',
    address: '',
    appointmentDate: '2026-03-05',
    appointmentTime: '10:00',
    notes: '',
    ...fields,
  });

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

it('keeps concurrent appointment changes and sorts by date and time as text', async () => {
  const [late, , , gone] = await Promise.all([
    book({ appointmentTime: '9:30' }),
    book({ status: 'cancelled' }),
    book({ appointmentTime: '', customerId: 'b' }),
    book({ appointmentDate: '2026-03-04' }),
  ]);
  expect(late.id).toMatch(/^\d+_[0-9a-z]{7}$/);
  await Promise.all([updateLocalAppointment(late.id, { status: 'done' }), deleteLocalAppointment(gone.id)]);
  expect(await getLocalAppointments()).toMatchObject([
    { appointmentTime: '', status: 'pending' },
    { appointmentTime: '10:00' },
    { appointmentTime: '9:30', status: 'done', updated_at: expect.any(String) },
  ]);
  expect(JSON.parse(storedEntries.get(KEY)!)).toMatchObject(await getLocalAppointments());
  expect(await getAppointmentsByDate('2026-03-05')).toMatchObject([
    { status: 'pending' },
    { status: 'done' },
  ]);
  expect(await getAppointmentsByCustomer('b')).toHaveLength(1);
});

it("doesn't overwrite appointments after a failed read, but replaces invalid data", async () => {
  await book();
  await book({ appointmentDate: '2026-01-01' });
  const text = storedEntries.get(KEY);
  await updateLocalAppointment('unknown', { status: 'done' });
  keyValueFaults.fail = (operation) => operation === 'get';
  expect(await getLocalAppointments()).toEqual([]);
  await expect(readLocalAppointments()).rejects.toThrow();
  await expect(book()).rejects.toThrow();
  await expect(deleteLocalAppointment('unknown')).rejects.toThrow();
  keyValueFaults.fail = null;
  expect(storedEntries.get(KEY)).toBe(text);

  storedEntries.set(KEY, '{}');
  expect(await getLocalAppointments()).toEqual([]);
  await book();
  expect(await getLocalAppointments()).toHaveLength(1);
});

it("keeps an offline lead's appointment when the lead gets its id from the backend", async () => {
  await signInOnPhone(company, '13900000005');
  await company.offline();
  await addLocalOutcallCustomer({ name: '断网商行', phone: '13800138000' });
  const leadId = async () => (await getLocalOutcallCustomers()).find(({ name }) => name === '断网商行')!.id;
  await book({ customerId: await leadId() });
  await company.online();
  await flushPendingLeadOps();
  expect(await leadId()).not.toMatch(/^pending_/);
  expect(await getAppointmentsByCustomer(await leadId())).toHaveLength(1);
});
