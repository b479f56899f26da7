import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { getAppModeSafely } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { type Fields, firstFilled, trimmedText } from '@/records/base/fields';

import { membershipOf } from './membership';
import type { Viewer } from './viewScope';

export const NOBODY: Viewer = {
  isNetwork: false,
  role: '',
  id: '',
  groupId: '',
  teamId: '',
  name: '',
  phone: '',
};

function viewerFrom(user: Fields): Viewer {
  const text = (...fields: string[]) => trimmedText(firstFilled(user, ...fields));
  return {
    isNetwork: true,
    role: text('role'),
    ...membershipOf(user),
    name: text('real_name', 'realName', 'display_name', 'displayName'),
    phone: text('phone'),
  };
}

/** As the phone knows the user. */
export async function readViewer(): Promise<Viewer> {
  if ((await getAppModeSafely()) === 'offline') return NOBODY;
  return viewerFrom(Object(await getNetUser()) as Fields);
}

/** As the backend knows the user by now; null when it says nothing. */
export async function askViewer(): Promise<Viewer | null> {
  try {
    const { data } = await readEnvelope<Fields>(await apiFetch('/api/v1/user/me'));
    return data ? viewerFrom(data) : null;
  } catch {
    return null;
  }
}

export const isSameViewer = (one: Viewer, other: Viewer): boolean =>
  (Object.keys(one) as (keyof Viewer)[]).every((field) => one[field] === other[field]);
