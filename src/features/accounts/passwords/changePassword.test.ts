import { expect, it } from 'vitest';

import { isForceChangePassword, setForceChangePassword } from '@/core/session/forcePassword';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { secureEntries } from '@/platform/secureStore/index.node';

import { changePassword } from './changePassword';

const company = await companyForTests();
const PHONE = '13900000005';
const change = { old: 'Dianli2026x', next: 'Kunlun2026', confirm: 'Kunlun2026', phone: PHONE };
const sent = () => company.requests.filter(({ path }) => path.endsWith('/change-password')).length;

it('names the first mistake without asking the backend', async () => {
  const mistakes = [{ old: '' }, { next: '' }, { next: 'a000005a' }, { confirm: '' }, { old: 'Kunlun2026' }];
  const refusals = await Promise.all(mistakes.map((mistake) => changePassword({ ...change, ...mistake })));
  expect(refusals).toEqual([
    { title: '请输入原密码' },
    { title: '请输入新密码' },
    { title: '新密码不符合要求', text: '密码不能包含本人手机号' },
    { title: '两次输入的新密码不一致' },
    { title: '新密码不能与原密码相同' },
  ]);
  expect(sent()).toBe(0);
});

it('shows why a change fails and still requires a new password', async () => {
  await signInOnPhone(company, PHONE);
  await setForceChangePassword(true);
  expect(await changePassword({ ...change, old: 'wrong' })).toEqual({
    title: '修改失败',
    text: '原密码不正确',
  });
  company.faults.answer('POST', 500, 'no JSON', 1);
  expect(await changePassword(change)).toEqual({ title: '修改失败', text: '请稍后重试' });
  company.faults.refuse('POST');
  expect(await changePassword(change)).toEqual({ title: '网络错误', text: '请确认后端服务可用' });
  expect(await isForceChangePassword()).toBe(true);
});

it('ends the forced password change and saves the new password', async () => {
  await signInOnPhone(company, PHONE);
  await setForceChangePassword(true);
  expect(await changePassword(change)).toBeNull();
  expect(await isForceChangePassword()).toBe(false);
  expect(secureEntries.get('net_saved_credential_v1')).toContain('Kunlun2026');
});
