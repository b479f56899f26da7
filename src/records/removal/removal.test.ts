import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { calendar, calendarBook } from '@/platform/calendar/index.node';
import type { CalendarEvent } from '@/platform/calendar/types';
import { cacheFolder, documentFolder, listFolder, writeBytes } from '@/platform/fileSystem/index.node';
import type { CustomerFile } from '@/records/base/types';
import { addLocalCustomer, getLocalCustomers } from '@/records/customers';
import { mergeCustomers } from '@/records/duplicates/merge';
import { getCustomerBills, saveCustomerBills } from '@/records/files/customerFiles';
import { removeUnusedFiles } from '@/records/files/keptFiles';
import { getCalendarSyncMap, markCalendarSynced } from '@/records/reminders';

import { deleteCustomer, deleteCustomers } from '.';

const company = await companyForTests();

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const planned = async (id: string) =>
  markCalendarSynced(id, await calendar.createEvent('1', {} as CalendarEvent));
const keptFiles = () => listFolder(`${documentFolder}customer_files/`);

async function onPhone(name: string): Promise<string> {
  await setAppMode('offline');
  const { id } = await addLocalCustomer({ shop_sign_name: name });
  const file_uri = `${cacheFolder}${name}.jpg`;
  await writeBytes(file_uri, new Uint8Array([1]));
  await saveCustomerBills(id, [{ id: name, file_uri } as CustomerFile]);
  await planned(id);
  return id;
}

it("deletes a customer's calendar event and bills, but no files moved by a merge", async () => {
  // Stands for an earlier start of this version.
  await removeUnusedFiles();
  const [a, b, c] = [await onPhone('a'), await onPhone('b'), await onPhone('c')];
  await deleteCustomers([a]);
  await mergeCustomers(b, c);
  expect([await getCustomerBills(a), await getCustomerBills(c)]).toEqual([[], []]);
  await removeUnusedFiles();
  expect(await keptFiles()).toHaveLength(2);
  expect(Object.keys(await getCalendarSyncMap())).toEqual([b]);
  expect(calendarBook.events.size).toBe(1);

  calendarBook.failure = '没有权限';
  expect(await deleteCustomer(b)).toBe(true);
  await removeUnusedFiles();
  expect([await getLocalCustomers(), await keptFiles()]).toEqual([[], []]);
});

it('keeps the calendar event of a customer that the backend refused to delete', async () => {
  await signInOnPhone(company, '13900000005');
  const { id } = await addLocalCustomer({ shop_sign_name: '店' });
  await planned(id);
  await planned('refused');
  await expect(deleteCustomers([id, 'refused'])).rejects.toThrow('已删除 1 条');
  expect(Object.keys(await getCalendarSyncMap())).toEqual(['refused']);
  expect(calendarBook.events.size).toBe(1);
});
