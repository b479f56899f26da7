import { expect, it, vi } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { addLocalCustomer } from '@/records/customers';
import { flushPendingCustomerOps } from '@/records/customers/onBackend/pendingQueue';
import { presentId } from '@/records/queue';

import { clearCalendarSync, eventIdOf, getCalendarSyncMap, markCalendarSynced } from './calendarSyncMap';

const company = await companyForTests();

it("keeps an offline customer's calendar event when the backend assigns its id", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await signInOnPhone(company, '13900000005');
  company.faults.refuse('POST /api/v1/customers');
  const { id } = await addLocalCustomer({ shop_sign_name: '排队客户' });
  await markCalendarSynced(id, 'event-1');
  company.faults.clear();
  expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
  const map = await getCalendarSyncMap();
  expect(Object.keys(map)).toEqual([presentId(id)]);
  expect(presentId(id)).not.toBe(id);
  expect(eventIdOf(map, id)).toBe('event-1');
  expect(await clearCalendarSync(id)).toEqual({});
});
