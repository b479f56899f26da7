import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { createSessionEndCheck, getNetUser, saveNetUser } from '@/core/session/netToken';
import { currentUser, userName } from '@/core/session/signedIn';

const MOBILE = /^1\d{10}$/;

/** Returns the nickname as a suggestion, or an empty string when it is only the phone number. */
export async function suggestedRealName(): Promise<string> {
  const nickname = (await getNetUser())?.nickname ?? '';
  return MOBILE.test(nickname) ? '' : nickname;
}

/** Throws an error with the text to show when the backend refuses the name or can't be reached. */
export async function saveRealName(name: string): Promise<void> {
  const hasEnded = createSessionEndCheck();
  const answer = await apiFetch('/api/v1/user/me', {
    method: 'PATCH',
    body: JSON.stringify({ real_name: name }),
  });
  const { code, msg } = await readEnvelope(answer);
  if (!answer.ok || code !== 200) throw new Error(msg || '请稍后重试');

  const user = await getNetUser();
  if (user) await saveNetUser({ ...user, realName: name, nickname: name }, hasEnded);
  // From now on, the user's records are signed with this name instead of the phone number.
  await userName.write(name);
  await currentUser.change((present) => present && { ...present, real_name: name, display_name: name });
}
