import type { ApiEnvelope } from '@/core/backend/envelope';
import { clearNotificationsForLogout } from '@/core/guards/signOut';
import { withTimeout } from '@/core/lib/async';
import { loadAppLockConfig } from '@/core/lock/appLock';
import { networkDetour } from '@/core/navigation/networkGuard';
import { olderOfflineFlag, setAppMode } from '@/core/session/connectionMode';
import { setForceChangePassword } from '@/core/session/forcePassword';
import {
  clearNetSession,
  getNetToken,
  type NetUser,
  saveNetSession,
  saveNetSessionExpiry,
  tellNetworkEntered,
} from '@/core/session/netToken';
import { currentUser, userName, userPhone, userRole } from '@/core/session/signedIn';

export const NETWORK_ROUTE = '/network';

/** If reading the setting takes longer, it is still stored when the answer arrives. */
const LOCK_SETTING_MS = 3_000;

/** The user fields of a sign-in answer; any may be missing. */
interface AnsweredUser extends Partial<Omit<NetUser, 'realName'>> {
  realName?: string | null;
  real_name?: string | null;
  displayName?: string | null;
  must_change_password?: unknown;
}

interface SessionFields {
  token?: string;
  refresh_token?: string;
  session_expires_at?: unknown;
}

/** Stores the signed-in user and activates the network edition. Cancels the previous user's notifications. */
export async function enterNetworkEdition(user: NetUser): Promise<void> {
  await clearNotificationsForLogout();
  const { id, phone, nickname, realName, role } = user;
  const name = realName ?? nickname;
  const { team_id = null, group_id = null, team_name = null, group_name = null } = user;
  await currentUser.write({
    id,
    phone,
    display_name: name,
    real_name: realName,
    role,
    avatar_url: null,
    team_id,
    group_id,
    team_name,
    group_name,
  });
  await userName.write(name);
  await userRole.write(role || 'user');
  await userPhone.write(phone);
  await olderOfflineFlag.write('false');
  await setAppMode('network');
  tellNetworkEntered();
}

function netUserFrom(user: AnsweredUser): NetUser {
  // An empty string counts as a name and ends the search.
  const nickname = user.realName ?? user.real_name ?? user.displayName ?? user.nickname ?? user.phone;
  return {
    id: user.id!,
    phone: String(user.phone),
    nickname: String(nickname),
    role: user.role!,
    realName: user.realName ?? user.real_name ?? null,
    can_export: user.can_export ?? false,
    can_delete: user.can_delete ?? false,
    view_scope: user.view_scope ?? 'self',
    team_id: user.team_id ?? null,
    group_id: user.group_id ?? null,
    team_name: user.team_name ?? null,
    group_name: user.group_name ?? null,
  };
}

/**
 * Stores the session from the answer to a sign-in or registration, and returns the first screen to open. Throws
 * without storing anything when the answer contains no token or phone number.
 */
export async function applySession(answer: ApiEnvelope): Promise<string> {
  const top = answer as SessionFields & { user?: AnsweredUser };
  const data = answer.data as (SessionFields & AnsweredUser) | null | undefined;
  const token = data?.token || top.token;
  const answered: AnsweredUser = data ?? top.user ?? {};
  if (!token || !answered.phone) throw new Error('请稍后重试');

  // The new session must not use the refresh token or cached data of the previous one.
  await clearNetSession();
  const user = netUserFrom(answered);
  await saveNetSession(token, data?.refresh_token || top.refresh_token, user);
  if ((await getNetToken()) !== token) throw new Error('请稍后重试');
  await saveNetSessionExpiry(data?.session_expires_at ?? top.session_expires_at);
  await enterNetworkEdition(user);
  await setForceChangePassword(Boolean(answered.must_change_password));
  // The next start may be without network, and must know whether to lock the app.
  await withTimeout(loadAppLockConfig(true), LOCK_SETTING_MS, 'no answer in time').catch(() => undefined);
  return (await networkDetour(NETWORK_ROUTE)) ?? NETWORK_ROUTE;
}
