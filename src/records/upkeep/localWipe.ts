import { getAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { notifications } from '@/platform/notifications';
import { trimmedText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import {
  clearLocalCustomers,
  forgetListedLines,
  forgetUnplaced,
  removeAllVisitLists,
  removeCustomerDraft,
  removeInterruptedForms,
  saveLocalVisits,
} from '@/records/customers';
import {
  clearDeletedOnPhone,
  putDriversOnPhone,
  putRecordsOnPhone,
  resetFuelSettingsOnPhone,
  TRIP_CACHE,
} from '@/records/driving';
import { replaceFileLists } from '@/records/files/fileLists';
import { clearLeadsOnPhone, clearLocalAppointments } from '@/records/leads';
import { getDB } from '@/records/older/legacyDatabase';
import { clearCache, removeOlderRecords } from '@/records/older/offlineCache';
import { removeOfflinePhotoRecords } from '@/records/photos';
import {
  clearRemindersOnPhone,
  deleteRemindersOnPhone,
  eventIdOf,
  getOfflineCalendarSyncMap,
  offlineMessages,
  readRemindersOnPhone,
  removeAllEvents,
  removeEvent,
  silence,
  silenceFollowUp,
} from '@/records/reminders';

import { clearDeletedDrivingRecords, saveDrivingRecords } from './drivingRecords';
import { clearLocalBills } from './localBills';

/**
 * The one way to empty what the phone holds. Every store has its line here, in either edition alike: a wipe must also
 * reach what no screen has opened since the start. Changes that wait for the backend are in no line, nor is what other
 * accounts keep on the phone.
 */
const EMPTY = {
  /** Of the network edition's follow-ups and reminders; the offline edition's go with their records. */
  calendarEvents: removeAllEvents,
  /** With their reminders, and what the user's own account has begun: drafts, interrupted forms. */
  customers: async () => {
    await clearLocalCustomers(silenceCustomers);
    await removeCustomerDraft();
    await removeInterruptedForms();
    await forgetListedLines();
    await forgetUnplaced();
    await cancelNotifications('renewal_', 'contract_expiry_');
  },
  /** Bills and contracts. */
  customerFiles: async () => {
    await replaceFileLists([]);
    await clearLocalBills();
  },
  /** The table that lists and statistics read. */
  visits: () => saveLocalVisits([]),
  /** Each customer's own list, and that of an older version. */
  customerVisits: removeAllVisitLists,
  /** Customers, visits and check-ins of the offline edition's beginnings. */
  olderRecords: removeOlderRecords,
  /** With their follow-ups. */
  leads: clearLeadsOnPhone,
  appointments: clearLocalAppointments,
  drivingCosts: async () => {
    await putRecordsOnPhone([]);
    await clearCache(TRIP_CACHE);
  },
  deletedDrivingCosts: clearDeletedOnPhone,
  drivers: () => putDriversOnPhone([]),
  drivingSettings: resetFuelSettingsOnPhone,
  /** The trips that only backups bring. */
  drivingRecords: () => saveDrivingRecords([]),
  deletedDrivingRecords: clearDeletedDrivingRecords,
  reminders: async () => {
    for (const { calendar_event_id } of await readRemindersOnPhone().catch(() => [])) {
      await removeEvent(calendar_event_id);
    }
    await clearRemindersOnPhone();
    await cancelNotifications('reminder_');
  },
  offlineMessages: offlineMessages.remove,
  offlinePhotos: removeOfflinePhotoRecords,
  legacyRecords: () => emptyLegacyTables(LEGACY_TABLES),
  legacyAccounts: () => emptyLegacyTables(['users', 'server_config']),
} satisfies Record<string, () => Promise<void>>;

type LocalData = keyof typeof EMPTY;

/** Empties what is named, in that order. Fails at the first that could not be emptied; those before it are empty. */
export async function wipeLocalData(...data: LocalData[]): Promise<void> {
  try {
    for (const name of data) await EMPTY[name]();
  } finally {
    resetMemoryCaches();
  }
}

/** "清除所有数据" of the backup and query screens. The network edition's costs are not on the phone. */
export async function clearAllLocalData() {
  const isOffline = (await getAppMode()) === 'offline';
  await wipeLocalData(
    'customers',
    'visits',
    'customerVisits',
    ...(isOffline ? (['drivingCosts', 'drivers'] as const) : []),
  );
  return { customers: 0, visits: 0, fuelRecords: 0, drivers: 0 };
}

const LEGACY_TABLES = [
  'customers',
  'call_records',
  'check_in_records',
  'driving_records',
  'follow_up_reminders',
];

/** A table that was never made is as good as empty. */
async function emptyLegacyTables(tables: readonly string[]): Promise<void> {
  const database = await getDB();
  const made = await database.all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'");
  const present = tables.filter((table) => made.some(({ name }) => name === table));
  await database.transaction(async (runner) => {
    for (const table of present) await runner.run(`DELETE FROM ${table}`);
  });
}

/** Nothing rings any more for customers that are about to go. */
async function silenceCustomers(customers: readonly Customer[]): Promise<void> {
  const events = await getOfflineCalendarSyncMap();
  for (const { id, calendar_event_id } of customers) {
    const eventId = eventIdOf(events, id) || trimmedText(calendar_event_id);
    if (eventId) await silenceFollowUp(id, eventId);
  }
  const ids = new Set(customers.map(({ id }) => String(id)));
  const reminders = (await readRemindersOnPhone().catch(() => [])).filter(({ customer_id }) =>
    ids.has(String(customer_id)),
  );
  for (const reminder of reminders) await silence(reminder, { isGone: true });
  await deleteRemindersOnPhone(reminders.map(({ id }) => id));
}

async function cancelNotifications(...beginnings: string[]): Promise<void> {
  for (const { id } of await notifications.scheduled()) {
    if (beginnings.some((text) => id.startsWith(text))) await notifications.cancel(id);
  }
}
