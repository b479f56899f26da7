import { markAppTransition } from '@/core/session/appTransition';
import { type AppMode, getAppMode, olderOfflineFlag } from '@/core/session/connectionMode';
import { FORCE_CHANGE_PASSWORD_KEY } from '@/core/session/forcePassword';
import { clearNetSession, isNetLoggedIn, sessionMark } from '@/core/session/netToken';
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
export const NOTIFICATION_KEYS = {
  appointments: 'appointment_reminder_notification_ids',
  clockIn: 'clock_in_reminder_notification_id',
  clockOut: 'clock_out_reminder_notification_id',
  announcedMessages: 'notified_message_ids_v2',
} as const;

let signOutsBegun = 0;

/**
 * Taken before work that ends in a notification. Unlike `sessionMark` it tells of a sign-out from its first step, which
 * empties the phone's schedule while the session is still there.
 */
export function signOutMark(): () => boolean {
  const mine = signOutsBegun;
  const hasSessionEnded = sessionMark();
  return () => mine !== signOutsBegun || hasSessionEnded();
}

interface SignedOut {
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
  signOutsBegun++;
  await Promise.allSettled([
    notifications.cancelAll(),
    notifications.dismissAll(),
    notifications.setBadge(0),
    keyValue.removeMany(Object.values(NOTIFICATION_KEYS)),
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
