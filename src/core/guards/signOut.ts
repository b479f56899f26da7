import { markAppTransition } from '@/core/session/appTransition';
import { type AppMode, getAppMode, olderOfflineFlag } from '@/core/session/connectionMode';
import { FORCE_CHANGE_PASSWORD_KEY } from '@/core/session/forcePassword';
import { clearNetSession, createSessionEndCheck, isNetLoggedIn } from '@/core/session/netToken';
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

/** Entries that a sign-in stores, in both editions. Phone number, edition and accepted agreements are kept. */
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

/** Entries with the ids of scheduled notifications and of messages that were already announced. */
export const NOTIFICATION_KEYS = {
  appointments: 'appointment_reminder_notification_ids',
  clockIn: 'clock_in_reminder_notification_id',
  clockOut: 'clock_out_reminder_notification_id',
  announcedMessages: 'notified_message_ids_v2',
} as const;

let signOutsBegun = 0;

/**
 * Returns a function that tells whether the user has signed out since. Call it before work that ends in a
 * notification. It already reacts to the first step of a sign-out, which cancels all notifications while the
 * session still exists.
 */
export function createSignOutCheck(): () => boolean {
  const mine = signOutsBegun;
  const hasSessionEnded = createSessionEndCheck();
  return () => mine !== signOutsBegun || hasSessionEnded();
}

interface SignedOut {
  /** Route with which the caller has to replace the current screen. */
  nextRoute: string;
  clearedKeys: string[];
  keptKeys: string[];
}

export const loginRouteForMode = (mode: string): string =>
  mode === 'network' ? NETWORK_LOGIN_ROUTE : OFFLINE_LOGIN_ROUTE;

/** Signs the user out, in both editions. Rejects if the storage fails; what was already cleared stays so. */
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
  signOutsBegun++;
  await Promise.allSettled([
    notifications.cancelAll(),
    notifications.dismissAll(),
    notifications.setBadge(0),
    keyValue.removeMany(Object.values(NOTIFICATION_KEYS)),
  ]);
}

/** Tells whether a tapped notification may open its screen: a user is signed in to the active edition. */
export async function isSessionReadyForNotificationNavigation(): Promise<boolean> {
  try {
    if ((await getAppMode()) === 'network') return await isNetLoggedIn();
    return await offlineSignIn.readLoosely();
  } catch {
    return false;
  }
}
