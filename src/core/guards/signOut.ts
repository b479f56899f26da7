import { markAppTransition } from '@/core/session/appTransition';
import { type AppMode, getAppMode } from '@/core/session/connectionMode';
import { clearNetSession, isNetLoggedIn } from '@/core/session/netToken';
import { secureRemove } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';
import { notifications } from '@/platform/notifications';

export const OFFLINE_LOGIN_ROUTE = '/login';
export const NETWORK_LOGIN_ROUTE = '/network-login';

/** What a sign-in of either edition stores. Phone number, edition and agreements stay for the next one. */
const SIGN_IN_KEYS = [
  'isLoggedIn',
  'lastLoginDate',
  'userInfo',
  'token',
  'auth_token',
  'currentUser',
  'isOfflineMode',
  'offline_username',
  'userRole',
  'net_user',
  'cached_password',
  'force_change_password',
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
  const phone = await keyValue.get('userPhone');
  await clearNetSession();
  await secureRemove('auth_token');
  await keyValue.removeMany(SIGN_IN_KEYS);
  return {
    nextRoute: loginRouteForMode(mode),
    clearedKeys: [...SIGN_IN_KEYS],
    keptKeys: phone ? ['userPhone'] : [],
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
    return ['true', '1'].includes((await keyValue.get('isLoggedIn')) ?? '');
  } catch {
    return false;
  }
}
