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

/** What the offline edition's sign-in screen does beside signing in. */

/** Kept on the phone, and sent to the company as soon as there is a connection; nobody waits for that. */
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

/** Answers the network edition's next screen. Who is still signed in there goes on under the own name. */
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
 * Empties the phone for another number: the records of the offline edition, and who worked with them. Changes that
 * wait for the backend stay. Fails unless all of it succeeded.
 */
export async function forgetPhone(): Promise<void> {
  // Opened from the network edition's sign-in, it would else take the drafts of whoever has just signed out there.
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
