import { people } from '~server/company/seed/people';
import { moveMember } from '~server/company/teams/membership';
import { beforeEach, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { currentUser, userName } from '@/core/session/signedIn';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { getRealNameForPhone } from '@/features/accounts';
import { storedEntries } from '@/platform/keyValue/index.node';
import { registerToastListener, type Toast } from '@/ui/feedback/toast';

import { Profile } from './Profile';

const company = await companyForTests();
const PHONE = '13800000001';

let toast: Toast | undefined;
beforeEach(() => registerToastListener((shown) => (toast = shown)));

async function loaded(): Promise<Profile> {
  const profile = new Profile();
  await profile.load();
  return profile;
}

const user = (fields: object) => JSON.stringify({ phone: PHONE, ...fields });

it.each<[Record<string, string>, string | undefined, boolean]>([
  [{}, undefined, false],
  [{ offline_username: '王磊', userPhone: PHONE }, '王磊', false],
  [{ offline_username: PHONE, userPhone: PHONE }, '未设置用户名', true],
  [{ offline_username: '离线用户', currentUser: user({ display_name: '小王' }) }, '小王', true],
  [{ currentUser: user({ display_name: PHONE }), display_name_cache: '老王' }, '老王', true],
])('finds the name of the offline user in %j', async (entries, name, needsName) => {
  await setAppMode('offline');
  for (const [key, value] of Object.entries(entries)) storedEntries.set(key, value);
  const state = (await loaded()).current();
  expect([state.record?.nickname, state.needsName, state.isLoading]).toEqual([name, needsName, false]);
});

it('shows the cached user first, then removes a team the user has left but keeps their rights', async () => {
  await signInOnPhone(company, people.chenGang);
  await currentUser.write({ phone: people.chenGang, group_id: 'old' });
  moveMember(company, people.chenGang, { teamId: null, groupId: null });
  const release = company.faults.hold('GET /api/v1/user/me');
  const profile = new Profile();
  const load = profile.load();
  await eventually(() => expect(profile.current().record?.team_name).toBe('喀什团队'));
  release();
  await load;
  expect(profile.current().record).toMatchObject({ team_name: null, group_name: null });
  expect(await getNetUser()).toMatchObject({ team_id: null, view_scope: 'team', can_export: true });
  expect(await currentUser.read()).toMatchObject({ group_id: null });
});

it("never shows a user under the previous user's name", async () => {
  await signInOnPhone(company, people.wangLei);
  await loaded();
  await setAppMode('offline');
  const nameOf = async (phone: string) => {
    await currentUser.write({ phone });
    return (await loaded()).current().record?.nickname;
  };
  expect([await nameOf(people.wangLei), await nameOf(PHONE)]).toEqual(['王磊', '未设置用户名']);
});

it('changes the name only when the backend accepts it', async () => {
  await signInOnPhone(company, people.admin);
  const profile = await loaded();
  expect(await profile.handleSaveNickname('林')).toBe(false);
  expect(toast).toMatchObject({ kind: 'error', text: '请填写真实姓名（2 至 32 个字）' });
  expect([profile.current().record?.real_name, await userName.read()]).toEqual(['林晓燕', '']);

  expect(await profile.handleSaveNickname(' 林燕 ')).toBe(true);
  expect([(await loaded()).current().record?.real_name, await userName.read()]).toEqual(['林燕', '林燕']);
});

it('records an offline name for the next sign-in, and locks it', async () => {
  await setAppMode('offline');
  storedEntries.set('userPhone', PHONE);
  const profile = await loaded();
  expect(await profile.handleSaveNickname('赵云')).toBe(true);
  expect(await getRealNameForPhone(PHONE)).toBe('赵云');
  expect(await (await loaded()).handleSaveNickname('张飞')).toBe(false);
  expect(toast?.title).toBe('实名已锁定，无法修改（管理员除外）');
});
