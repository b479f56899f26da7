import { olderOfflineFlag, setAppMode } from '@/core/session/connectionMode';
import { getDeviceId } from '@/core/session/deviceIdentity';
import { getNetUser, isNetLoggedIn } from '@/core/session/netToken';
import { currentUser, offlineSignIn, userName, userPhone } from '@/core/session/signedIn';
import { AGREEMENTS } from '@/core/start/agreements';
import { keyValue } from '@/platform/keyValue';
import { recordOfflineLogin, syncOfflineLoginLogs } from '@/records/older/offlineLoginLog';
import { wipeLocalData } from '@/records/upkeep/localWipe';

import { enterNetworkEdition, NETWORK_ROUTE } from '../network/networkSession';
import { REAL_NAMES_KEY } from './realNames';

/** Actions of the offline edition's sign-in screen other than signing in. */

/** Stores a sign-in on the phone and sends it to the company in the background once there is a connection. */
export async function logSignIn(username: string, result: 'success' | 'fail'): Promise<void> {
  await recordOfflineLogin({ username, device: await getDeviceId(), result });
  void syncOfflineLoginLogs();
}

export function failureText(error: unknown): string {
  const message = String((error as Error | null)?.message ?? '');
  if (/network|fetch/.test(message)) return '网络连接失败，请检查网络后重试';
  if (message.includes('timeout')) return '请求超时，请检查网络后重试';
  return message ? `登录失败：${message}` : '登录失败，请重试';
}

/**
 * Switches to the network edition and returns its next screen. A user who is still signed in there continues
 * under their own name.
 */
export async function openNetworkEdition(): Promise<string> {
  await setAppMode('network');
  const hasAgreed = (await AGREEMENTS.network.flag.readStrict()) === 'true';
  if (!hasAgreed || !(await isNetLoggedIn())) return '/network-login';
  const user = await getNetUser();
  if (user) await enterNetworkEdition(user);
  else await olderOfflineFlag.write('false');
  return NETWORK_ROUTE;
}

/**
 * Clears the phone for another phone number: the records of the offline edition and its user. Changes still
 * waiting for the backend stay. Throws unless everything was deleted.
 */
export async function clearForNewPhoneNumber(): Promise<void> {
  // When opened from the network edition's sign-in, this would otherwise delete the drafts of the user who has
  // just signed out there.
  await setAppMode('offline');
  await wipeLocalData(
    'customers',
    'customerFiles',
    'visits',
    'customerVisits',
    'olderRecords',
    'leads',
    'appointments',
    'drivingCosts',
    'deletedDrivingCosts',
    'drivers',
    'drivingRecords',
    'deletedDrivingRecords',
    'reminders',
    'offlineMessages',
    'offlinePhotos',
    'legacyRecords',
  );
  await keyValue.removeMany([
    currentUser.key,
    olderOfflineFlag.key,
    userName.key,
    REAL_NAMES_KEY,
    offlineSignIn.key,
    userPhone.key,
  ]);
}
