import { markAppTransition } from '@/core/session/appTransition';
import { type AppMode, getAppMode, olderOfflineFlag } from '@/core/session/connectionMode';
import { FORCE_CHANGE_PASSWORD_KEY } from '@/core/session/forcePassword';
import { clearNetSession, isNetLoggedIn } from '@/core/session/netToken';
import {
  currentUser,
  offlineSignIn,
  olderAuthToken,
  olderCachedPassword,
  userInfo,
  userName,
  userPhone,
  userRole,
} from '@/core/session/signedIn';
import { secureRemove } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';
import { notifications } from '@/platform/notifications';

export const OFFLINE_LOGIN_ROUTE = '/login';
export const NETWORK_LOGIN_ROUTE = '/network-login';

/** What a sign-in of either edition stores. Phone number, edition and agreements stay for the next one. */
const SIGN_IN_KEYS = [
  offlineSignIn.key,
  'lastLoginDate',
  userInfo.key,
  'token',
  olderAuthToken.key,
  currentUser.key,
  olderOfflineFlag.key,
  userName.key,
  userRole.key,
  'net_user',
  olderCachedPassword.key,
  FORCE_CHANGE_PASSWORD_KEY,
];

/** Which notifications stand in the phone's schedule and which messages were announced. */
const NOTIFICATION_KEYS = [
  'appointment_reminder_notification_ids',
  'clock_in_reminder_notification_id',
  'clock_out_reminder_notification_id',
  'notified_message_ids_v2',
];

export interface SignedOut {
  /** The caller replaces the present screen with it. */
  nextRoute: string;
  clearedKeys: string[];
  keptKeys: string[];
}

export const loginRouteForMode = (mode: string): string =>
  mode === 'network' ? NETWORK_LOGIN_ROUTE : OFFLINE_LOGIN_ROUTE;

/** The one way to sign out, of either edition. A store that fails rejects; what was cleared by then stays cleared. */
export async function clearSessionForLogout(mode: AppMode): Promise<SignedOut> {
  markAppTransition('logout');
  await clearNotificationsForLogout();
  const phone = await userPhone.readStrict();
  await clearNetSession();
  await secureRemove(olderAuthToken.key);
  await keyValue.removeMany(SIGN_IN_KEYS);
  return {
    nextRoute: loginRouteForMode(mode),
    clearedKeys: [...SIGN_IN_KEYS],
    keptKeys: phone ? [userPhone.key] : [],
  };
}

export async function clearNotificationsForLogout(): Promise<void> {
  await Promise.allSettled([
    notifications.cancelAll(),
    notifications.dismissAll(),
    notifications.setBadge(0),
    keyValue.removeMany(NOTIFICATION_KEYS),
  ]);
}

/** Whether a tapped notification may open its screen: somebody is signed in to the active edition. */
export async function isSessionReadyForNotificationNavigation(): Promise<boolean> {
  try {
    if ((await getAppMode()) === 'network') return await isNetLoggedIn();
    return await offlineSignIn.readLoosely();
  } catch {
    return false;
  }
}
