import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import {
  refreshServerMapPerm,
  refreshServerPhotoSaveMode,
  refreshServerUploadSwitches,
} from '@/core/backend/serverSettings';
import {
  createSessionEndCheck,
  getNetUser,
  isNetLoggedIn,
  isNetSessionActive,
  type NetUser,
  saveNetUser,
} from '@/core/session/netToken';
import { currentUser } from '@/core/session/signedIn';
import { getLocalVersionCode } from '@/core/update/appUpdate';
import { keyValue } from '@/platform/keyValue';

import { NETWORK_LOGIN_ROUTE } from './signOut';

/** Build number at the last start. After an upgrade, the user's record is loaded again. */
const LAST_BUILD_KEY = 'last_launched_version_code';

type Fields = Record<string, unknown>;
/** The backend's record of the signed-in user: under `user`, or the answer itself. */
type UserMe = Fields & { user?: Fields };

/** Reloads the user's record from the backend and drops the cached backend settings. */
export async function recoverSession(openRoute: (path: string) => void): Promise<void> {
  if (!(await isNetSessionActive())) return;
  refreshServerPhotoSaveMode();
  refreshServerUploadSwitches();
  refreshServerMapPerm();
  const hasEnded = createSessionEndCheck();
  const answer = await apiFetch('/user/me');
  if (answer.status === 401 && !(await isNetLoggedIn())) openRoute(NETWORK_LOGIN_ROUTE);
  if (!answer.ok) return;
  const { data } = await readEnvelope<UserMe | null>(answer);
  await adoptNetUser(data?.user ?? data ?? {}, hasEnded);
}

/** Merges the backend's record into the stored user, and team and group into `currentUser`, for filters. */
export async function adoptNetUser(answer: Fields, hasEnded: () => boolean): Promise<NetUser | null> {
  const user = netUserFrom(answer, await getNetUser());
  if (!user) return null;
  await saveNetUser(user, hasEnded);
  const { team_id, group_id, team_name, group_name } = user;
  await currentUser
    .change((shown) =>
      shown?.phone === user.phone && !hasEnded()
        ? { ...shown, team_id, group_id, team_name, group_name }
        : shown,
    )
    .catch(() => undefined);
  return user;
}

/**
 * Returns the stored user with the backend's changes, or null if the answer has no user id. Missing fields keep
 * their stored value, but a team or group of null removes it.
 */
export function netUserFrom(answer: Fields, stored: NetUser | null): NetUser | null {
  if (answer.id == null || answer.id === '') return null;
  const given = (...names: string[]) => names.map((name) => answer[name]).find((value) => value != null);
  const membership = (name: 'team_id' | 'group_id' | 'team_name' | 'group_name', other: string) =>
    (name in answer || other in answer ? given(name, other) : stored?.[name]) ?? null;
  const merged = {
    phone: given('phone') ?? stored?.phone ?? '',
    nickname: given('nickname', 'realName') ?? stored?.nickname ?? '',
    role: given('role') ?? stored?.role ?? 'user',
    realName: given('realName', 'real_name') ?? stored?.realName ?? null,
    can_export: given('can_export', 'canExport') ?? stored?.can_export,
    can_delete: given('can_delete', 'canDelete') ?? stored?.can_delete,
    view_scope: given('view_scope', 'viewScope') ?? stored?.view_scope,
    team_id: membership('team_id', 'teamId'),
    group_id: membership('group_id', 'groupId'),
    team_name: membership('team_name', 'teamName'),
    group_name: membership('group_name', 'groupName'),
  } as Omit<NetUser, 'id'>;
  return {
    ...merged,
    id: String(answer.id),
    phone: String(merged.phone),
    nickname: String(merged.nickname),
    role: String(merged.role),
  };
}

export async function refreshAfterUpgrade(recover: () => Promise<void>): Promise<void> {
  const build = getLocalVersionCode();
  const last = Number(await keyValue.get(LAST_BUILD_KEY)) || 0;
  if (build <= 0 || build === last) return;
  await keyValue.set(LAST_BUILD_KEY, String(build));
  if (last > 0) await recover();
}
