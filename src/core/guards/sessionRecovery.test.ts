import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { clearNetSession, getNetToken, getNetUser, type NetUser, saveNetUser } from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { setAppState } from '@/platform/appState/index.node';
import { phone } from '@/platform/deviceInfo/index.node';
import { installKeepAlive, keepAliveService } from '@/platform/keepAlive/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';

import { isKeepAliveEnabled, isKeepAliveRunning, setKeepAliveEnabled, syncService } from './keepAlive';
import { startKeepAliveGuard } from './keepAliveGuard';
import { netUserFrom, recoverSession } from './sessionRecovery';

const company = await companyForTests();
const PHONE = '13900000005';
const ME = '/user/me';

const recoveries = () => company.requests.filter(({ path }) => path === ME).length;
const routes: string[] = [];
let stop: () => void = () => undefined;

beforeEach(async () => {
  await signInOnPhone(company, PHONE);
  company.requests.length = 0;
  routes.length = 0;
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

it('runs the keep-alive service only in the network edition and while it is enabled', async () => {
  await syncService();
  expect(await isKeepAliveRunning()).toBe(true);
  await setKeepAliveEnabled(false);
  expect([await isKeepAliveRunning(), await isKeepAliveEnabled()]).toEqual([false, false]);
  await setKeepAliveEnabled(true);
  await syncService();
  expect(await isKeepAliveRunning()).toBe(true);
  await setAppMode('offline');
  await syncService();
  expect(await isKeepAliveRunning()).toBe(false);
});

it('reports a missing or failing keep-alive service as not running', async () => {
  keepAliveService.broken = true;
  expect(await isKeepAliveRunning()).toBe(false);
  installKeepAlive(false);
  await syncService();
  expect([await isKeepAliveRunning(), keepAliveService.calls]).toEqual([false, ['isRunning']]);
});

it('reloads the user after more than 30 s in the background, and after an upgrade', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const start = () => (stop = startKeepAliveGuard((path) => routes.push(path)));
  start();
  await eventually(() => expect(storedEntries.get('last_launched_version_code')).toBe('1'));
  for (const seconds of [20, 40]) {
    setAppState('background');
    vi.setSystemTime(Date.now() + seconds * 1000);
    setAppState('active');
  }
  await eventually(() => expect(recoveries()).toBe(1));
  stop();
  phone.buildNumber = '2';
  start();
  await eventually(() => expect(recoveries()).toBe(2));
  expect(storedEntries.get('last_launched_version_code')).toBe('2');
});

it("updates the stored user, and leaves the session's token unchanged", async () => {
  const [before, token] = [await getNetUser(), await getNetToken()];
  company.db.update('users', PHONE, { role: 'team_admin' });
  await recoverSession((path) => routes.push(path));
  expect(await getNetUser()).toMatchObject({ id: PHONE, realName: before?.realName, role: 'team_admin' });
  expect(await getNetToken()).toBe(token);
  company.db.update('users', PHONE, { role: 'user' });
});

it('stores no user when the session has ended meanwhile', async () => {
  const release = company.faults.hold(`GET ${ME}`);
  const recovery = recoverSession((path) => routes.push(path));
  await eventually(() => expect(recoveries()).toBe(1));
  await clearNetSession();
  release();
  await recovery;
  expect([await getNetUser(), routes]).toEqual([null, []]);
});

it('opens the sign-in when the session is over', async () => {
  company.revokeSessions(PHONE);
  await recoverSession((path) => routes.push(path));
  expect(routes).toEqual(['/network-login']);
});

const STORED: NetUser = {
  id: '1',
  phone: '139',
  nickname: '小王',
  role: 'admin',
  realName: '王磊',
  team_id: 't1',
};
it.each<[string, object, object | null]>([
  ['no id', { nickname: '小李' }, null],
  ['only an id', { id: 1 }, { ...STORED, group_id: null, team_name: null, group_name: null }],
  ['no team', { id: 1, teamId: null, role: null }, { team_id: null, role: 'admin' }],
  ['only a real name', { id: 1, realName: '李明' }, { nickname: '李明', realName: '李明' }],
  [
    'other spellings of the field names',
    { id: 1, real_name: '李明', teamId: 't2', canExport: false },
    { realName: '李明', team_id: 't2', can_export: false },
  ],
])('reads the user from an answer with %s, and the rest from the stored user', (_, answer, expected) => {
  const user = netUserFrom(answer as Record<string, unknown>, STORED);
  if (expected) expect(user).toMatchObject(expected);
  else expect(user).toBeNull();
});

it('ignores an answer without a user id', async () => {
  await saveNetUser(STORED);
  company.faults.answer(`GET ${ME}`, 200, { code: 200, data: { user: { nickname: '?' } } });
  await recoverSession(() => undefined);
  expect(await getNetUser()).toEqual(STORED);
});
