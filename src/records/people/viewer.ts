import { apiFetch } from '@/core/backend/apiClient';
import type { ApiEnvelope } from '@/core/backend/envelope';
import { adoptNetUser } from '@/core/guards/sessionRecovery';
import { getAppModeOr } from '@/core/session/connectionMode';
import { createSessionEndCheck, getNetUser } from '@/core/session/netToken';
import { currentUser, olderUserInfo, userIn, userName } from '@/core/session/signedIn';
import { type Fields, firstText, firstTruthy, trimmedText } from '@/records/base/fields';
import { askToReadAgain } from '@/records/base/answers/lateAnswers';
import { clearNetCustomersCache, clearNetLeadsCache } from '@/records/base/answers/networkListCache';
import { invalidateVisitsCache } from '@/records/customers';

import { type Membership, membershipOf } from './membership';

/** The signed-in user, as far as it matters for whose records are shown. Missing values are empty strings. */
export interface Viewer extends Membership {
  /** Only the network edition has scopes. */
  isNetwork: boolean;
  role: string;
  name: string;
}

export const NOBODY: Viewer = { isNetwork: false, role: '', id: '', groupId: '', teamId: '', name: '' };

/** The user's name on a phone where none was entered. */
export const UNNAMED_USER = '当前用户';

/** Returns the name of the signed-in user; empty when there is none. */
export async function readDisplayName(): Promise<string> {
  try {
    const name = await userName.readStrict();
    if (name) return name;
    const user = (await currentUser.readStrict()) ?? userIn(await olderUserInfo.readStrict());
    return firstText(user ?? {}, 'display_name', 'nickname', 'username');
  } catch {
    return '';
  }
}

const viewerFrom = (user: Fields): Viewer => ({
  ...membershipOf(user),
  isNetwork: true,
  role: firstText(user, 'role'),
  name: trimmedText(firstTruthy(user, 'realName', 'real_name', 'nickname')),
});

/** Returns the user as stored on the phone. The offline edition only knows a name. */
export async function readViewer(): Promise<Viewer> {
  if ((await getAppModeOr('network')) !== 'offline') return viewerFrom(Object(await getNetUser()) as Fields);
  const name = (await readDisplayName()) || UNNAMED_USER;
  return { ...NOBODY, id: name, name };
}

/**
 * Asks the backend for the user, and updates the group and team stored on the phone. Throws when the answer
 * isn't JSON; returns null or undefined when it contains no user.
 */
export async function askUser(): Promise<Fields | null | undefined> {
  const hasEnded = createSessionEndCheck();
  const answer = Object((await (await apiFetch('/api/v1/user/me')).json()) as unknown) as ApiEnvelope<Fields>;
  const before = await readViewer();
  const user = answer.data && (await adoptNetUser(answer.data, hasEnded));
  if (!user || hasEnded()) return answer.data;
  const { groupId, teamId } = membershipOf({ ...user });
  if (groupId !== before.groupId || teamId !== before.teamId) {
    // The account may see other records now.
    clearNetCustomersCache();
    clearNetLeadsCache();
    invalidateVisitsCache();
    askToReadAgain();
  }
  return answer.data;
}
