import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { clearSessionForLogout } from '@/core/guards/signOut';
import { setAppMode } from '@/core/session/connectionMode';
import { userPhone } from '@/core/session/signedIn';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { clearForNewPhoneNumber } from '@/features/accounts/offline/offlineEntry';
import { addBackupRecord, getBackupHistory } from '@/features/backup/logs/history';
import { addLocalMessage, getLocalMessages } from '@/features/reminders/messages/messageStore';
import type { LeadFollowup } from '@/records/base/leadTypes';
import {
  addLocalCustomer,
  getLocalCustomers,
  keepInterrupted,
  keepUnplaced,
  readInterrupted,
  readListedLines,
  readLocalCustomersRaw,
  readUnplaced,
  saveDraftCustomer,
} from '@/records/customers';
import { addListedLines } from '@/records/customers/lists/listedLines';
import {
  addLocalAppointment,
  addLocalOutcallCustomer,
  getCachedCustomers,
  getLocalOutcallCustomers,
  type NewAppointment,
  readCachedFollowups,
  readLocalAppointments,
  saveCachedCustomers,
  saveCachedFollowup,
} from '@/records/leads';
import { generatePhotoId, getPhotoRecords, type PhotoRecord, savePhotoRecord } from '@/records/photos';

const company = await companyForTests();

/**
 * For each store, a function that saves a text on the phone, and one that returns the texts that its screens
 * would show.
 */
const STORES: Record<string, [leave: (text: string) => unknown, read: () => Promise<unknown[]>]> = {
  customers: [
    (text) => addLocalCustomer({ shop_sign_name: text }),
    async () => (await getLocalCustomers()).map(({ shop_sign_name }) => shop_sign_name),
  ],
  drafts: [
    (text) => saveDraftCustomer({ shop_sign_name: text }),
    async () => (await readLocalCustomersRaw()).flatMap((row) => (row.isDraft ? [row.shop_sign_name] : [])),
  ],
  'an interrupted form': [
    (text) => keepInterrupted(['new'], { text }, []),
    async () => [(await readInterrupted<{ text: string }>(['new']))?.content.text],
  ],
  'imported lines': [
    (text) => addListedLines(() => [{ id: text, line: text }]),
    async () => (await readListedLines()).map(({ id }) => id),
  ],
  'customers without a position': [
    (text) => keepUnplaced(text, {}),
    async () => (await readUnplaced()).map(({ id }) => id),
  ],
  leads: [
    (text) => addLocalOutcallCustomer({ name: text }),
    async () => (await getLocalOutcallCustomers()).map(({ name }) => name),
  ],
  'cached leads': [
    async (text) => saveCachedCustomers([...(await getCachedCustomers()), { id: text, name: text } as never]),
    async () => (await getCachedCustomers()).map(({ name }) => name),
  ],
  'lead follow-ups': [
    (text) => saveCachedFollowup({ id: text, customer_id: '1' } as LeadFollowup),
    async () => (await readCachedFollowups()).map(({ id }) => id),
  ],
  'lead appointments': [
    (text) => addLocalAppointment({ customerId: '1', notes: text } as NewAppointment),
    async () => (await readLocalAppointments()).map(({ notes }) => notes),
  ],
  photos: [
    (text) =>
      savePhotoRecord({ id: generatePhotoId(), photoUri: 'file:///a.jpg', address: text } as PhotoRecord),
    async () => (await getPhotoRecords()).map(({ address }) => address),
  ],
  messages: [
    (text) => addLocalMessage({ type: 'system', title: text, content: '' }),
    async () => (await getLocalMessages()).map(({ title }) => title),
  ],
  'the backup history': [
    (text) => addBackupRecord({ fileName: text, recordCount: {} } as never),
    async () => (await getBackupHistory()).map(({ fileName }) => fileName),
  ],
};

const USERS = {
  离线: () => setAppMode('offline'),
  王磊: () => signInOnPhone(company, people.wangLei),
  李娜: () => signInOnPhone(company, people.liNa),
};

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

async function enter(name: keyof typeof USERS) {
  company.faults.clear();
  await setAppMode('network');
  await USERS[name]();
  resetMemoryCaches();
  // Without network, what the users save waits on the phone.
  company.faults.refuse(/./);
}

it.each(Object.entries(STORES))('shows nothing of one account to another: %s', async (_, [leave, read]) => {
  const names = Object.keys(USERS) as (keyof typeof USERS)[];
  for (const name of names) {
    await enter(name);
    await leave(name);
  }
  for (const name of names) {
    await enter(name);
    expect(await read()).toEqual([name]);
  }
});

it.each(Object.entries(STORES).filter(([store]) => store !== 'the backup history'))(
  "a new phone number in the offline edition erases only that edition's data: %s",
  async (_, [leave, read]) => {
    for (const name of ['离线', '李娜'] as const) {
      await enter(name);
      await leave(name);
    }
    await userPhone.write(people.liNa);
    await clearSessionForLogout('network');
    await clearForNewPhoneNumber();

    await enter('离线');
    expect(await read()).not.toContain('离线');
    await enter('李娜');
    expect(await read()).toEqual(['李娜']);
  },
);
