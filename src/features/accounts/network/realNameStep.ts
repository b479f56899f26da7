import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { getNetUser, saveNetUser, sessionMark } from '@/core/session/netToken';
import { currentUser, userName } from '@/core/session/signedIn';

const MOBILE = /^1\d{10}$/;

/** The name to begin with: the nickname, unless it is only the phone number. */
export async function suggestedRealName(): Promise<string> {
  const nickname = (await getNetUser())?.nickname ?? '';
  return MOBILE.test(nickname) ? '' : nickname;
}

/** Fails with the text to show when the backend does not take the name, or cannot be reached. */
export async function saveRealName(name: string): Promise<void> {
  const hasEnded = sessionMark();
  const answer = await apiFetch('/api/v1/user/me', {
    method: 'PATCH',
    body: JSON.stringify({ real_name: name }),
  });
  const { code, msg } = await readEnvelope(answer);
  if (!answer.ok || code !== 200) throw new Error(msg || '请稍后重试');

  const user = await getNetUser();
  if (user) await saveNetUser({ ...user, realName: name, nickname: name }, hasEnded);
  // Own records are signed with it from now on, and not with the phone number.
  await userName.write(name);
  await currentUser.change((present) => present && { ...present, real_name: name, display_name: name });
}
