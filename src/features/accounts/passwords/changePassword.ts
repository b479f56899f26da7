import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { setForceChangePassword } from '@/core/session/forcePassword';

import { checkPasswordLocal } from './passwordRules';
import { saveCredential } from './savedCredential';

interface PasswordChange {
  old: string;
  next: string;
  confirm: string;
  phone: string;
}

interface PasswordRefusal {
  title: string;
  text?: string;
}

function mistakeIn({ old, next, confirm, phone }: PasswordChange): PasswordRefusal | null {
  if (!old) return { title: '请输入原密码' };
  if (!next) return { title: '请输入新密码' };
  const { ok, msg } = checkPasswordLocal(next, phone);
  if (!ok) return { title: '新密码不符合要求', text: msg };
  if (next !== confirm) return { title: '两次输入的新密码不一致' };
  return next === old ? { title: '新密码不能与原密码相同' } : null;
}

/** Changes the signed-in user's password. Returns an error message, or null on success. */
export async function changePassword(change: PasswordChange): Promise<PasswordRefusal | null> {
  const mistake = mistakeIn(change);
  if (mistake) return mistake;
  try {
    const answer = await apiFetch('/api/v1/auth/change-password', {
      method: 'POST',
      body: JSON.stringify({ oldPassword: change.old, newPassword: change.next }),
    });
    const { error, msg } = await readEnvelope(answer);
    if (!answer.ok) return { title: '修改失败', text: error || msg || '请稍后重试' };
  } catch {
    return { title: '网络错误', text: '请确认后端服务可用' };
  }
  await setForceChangePassword(false);
  await saveCredential(change.phone, change.next);
  return null;
}
