import { clearNotificationsForLogout } from '@/core/guards/signOut';
import { DEVICE_ID_KEY } from '@/core/session/deviceIdentity';
import { clearNetSession } from '@/core/session/netToken';
import { currentUser, userInfo, userName, userPhone } from '@/core/session/signedIn';
import { PERMISSIONS_ASKED_KEY } from '@/core/start/firstLaunchPermissions';
import { API_KEYS_KEY } from '@/features/lookup';
import { keyValue } from '@/platform/keyValue';
import { notifications } from '@/platform/notifications';
import { piiKeyCopies } from '@/records/base/piiKey';
import { wipeLocalData } from '@/records/upkeep/localWipe';

const clearAllKeepKeys = [
  DEVICE_ID_KEY,
  API_KEYS_KEY,
  currentUser.key,
  userInfo.key,
  userPhone.key,
  userName.key,
  'local_contract_warning_settings',
  'local_contract_warnings',
  PERMISSIONS_ASKED_KEY,
  piiKeyCopies.key,
];

/**
 * Deletes all records, settings and waiting changes from the phone; files are kept. Throws unless everything
 * succeeded. The stored entries are removed last: they include the edition, without which the wipe couldn't be
 * retried.
 */
export async function clearLocalData(): Promise<void> {
  await wipeLocalData(
    'calendarEvents',
    'legacyRecords',
    'visits',
    'drivingSettings',
    'drivers',
    'drivingCosts',
    'deletedDrivingCosts',
    'drivingRecords',
    'deletedDrivingRecords',
    'leads',
    'appointments',
    'reminders',
    'legacyAccounts',
    'customers',
  );
  await notifications.cancelAll();
  await clearNotificationsForLogout();
  await keyValue.removeMany((await keyValue.keys()).filter((key) => !clearAllKeepKeys.includes(key)));
  // Signing out also clears the copies in memory.
  await clearNetSession();
}
