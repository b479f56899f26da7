/** Prepares the state in which the app starts, for tests in the browser and on the phone's bundle. */
import { findUser, nameOf } from '../server/company/accounts/users';
import { png } from '../server/shared/png';
import type { TestCompany } from '../server/testing';

export interface AppState {
  /** Which edition is chosen; the network edition unless given. */
  edition?: 'network' | 'offline';
  /** Whether its agreement was accepted; yes unless given. */
  agreed?: boolean;
  /** Phone number of who is signed in: a seeded account, or any number in the offline edition. */
  signedInAs?: string;
  /** Customers of the offline edition. */
  customers?: object[];
  /** Further key-value entries. */
  entries?: Record<string, string>;
  /** The path to open; the start of the app unless given. */
  at?: string;
}

/** Returns what signing in to an edition stores on the phone. */
function signedIn(company: TestCompany, edition: 'network' | 'offline', phone: string) {
  if (edition === 'offline') {
    return {
      entries: { isLoggedIn: 'true', userPhone: phone, userRole: 'user', offline_username: '王磊' },
      secrets: {},
    };
  }
  const user = findUser(company, phone);
  if (!user) throw new Error(`no account ${phone}`);
  const { token, refreshToken, sessionExpiresAt } = company.signIn(phone);
  const membership = {
    team_id: user.teamId,
    group_id: user.groupId,
    team_name: user.teamName,
    group_name: user.groupName,
  };
  const names = { display_name: user.displayName, real_name: user.realName };
  return {
    entries: {
      userPhone: phone,
      userRole: user.role,
      offline_username: nameOf(user),
      currentUser: JSON.stringify({ id: phone, phone, role: user.role, ...names, ...membership }),
      net_session_expires_at: sessionExpiresAt,
      ...(user.mustChangePassword ? { force_change_password: '1' } : {}),
    },
    secrets: {
      net_access_token: token,
      net_refresh_token: refreshToken,
      net_user_info: JSON.stringify({
        id: phone,
        phone,
        nickname: nameOf(user),
        role: user.role,
        realName: user.realName,
        can_export: user.canExport,
        can_delete: user.canDelete,
        view_scope: user.viewScope,
        ...membership,
      }),
    },
  };
}

/** Returns the key-value entries and the secrets of an app in this state. */
export function storedFor(company: TestCompany, state: AppState) {
  const { edition = 'network', agreed = true, signedInAs, customers, entries = {} } = state;
  const session = signedInAs ? signedIn(company, edition, signedInAs) : { entries: {}, secrets: {} };
  return {
    entries: {
      app_mode: edition,
      isOfflineMode: String(edition === 'offline'),
      ...(agreed ? { [`agreed_${edition}`]: 'true' } : {}),
      // Keeps the camera from opening by itself a moment after the start.
      camera_auto_open: 'false',
      ...session.entries,
      ...(customers ? { local_customers: JSON.stringify(customers) } : {}),
      ...entries,
    },
    secrets: session.secrets,
  };
}

export const picture = (name: string) => ({
  name,
  mimeType: 'image/png',
  buffer: png(60, 40, (x) => [200 - x, 120, 90, 255]),
});
export const pdf = (name: string) => ({
  name,
  mimeType: 'application/pdf',
  buffer: Buffer.from('%PDF-1.4'),
});
