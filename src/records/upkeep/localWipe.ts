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
 * Empties the stores on the phone. Every store has its line here, in either edition, since a wipe must also
 * reach what no screen has opened since the start. Unsent changes aren't included, nor is anything that belongs
 * to other accounts.
 */
const EMPTY = {
  /**
   * Events for follow-ups and reminders of the network edition. Those of the offline edition are removed with
   * their records.
   */
  calendarEvents: removeAllEvents,
  /**
   * Customers with their reminders, and what this account has left unfinished: drafts and interrupted forms.
   */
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
  /** Customers, visits and check-ins from the first versions of the offline edition. */
  olderRecords: removeOlderRecords,
  /** Leads with their follow-ups. */
  leads: clearLeadsOnPhone,
  appointments: clearLocalAppointments,
  drivingCosts: async () => {
    await putRecordsOnPhone([]);
    await clearCache(TRIP_CACHE);
  },
  deletedDrivingCosts: clearDeletedOnPhone,
  drivers: () => putDriversOnPhone([]),
  drivingSettings: resetFuelSettingsOnPhone,
  /** Trips, which only come from backups. */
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

/**
 * Empties these stores in the given order. Fails at the first one that can't be emptied; those before it stay
 * empty.
 */
export async function wipeLocalData(...data: LocalData[]): Promise<void> {
  try {
    for (const name of data) await EMPTY[name]();
  } finally {
    resetMemoryCaches();
  }
}

/**
 * Handles "清除所有数据" on the backup and query screens. Driving costs of the network edition aren't on the phone.
 */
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

/** Empties these tables. One that was never created counts as empty. */
async function emptyLegacyTables(tables: readonly string[]): Promise<void> {
  const database = await getDB();
  const existing = await database.all<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table'",
  );
  const present = tables.filter((table) => existing.some(({ name }) => name === table));
  await database.transaction(async (runner) => {
    for (const table of present) await runner.run(`DELETE FROM ${table}`);
  });
}

/** Cancels reminders and calendar events of customers that are about to be removed. */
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
