import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { clearNetSession, isNetLoggedIn } from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { setAppState } from '@/platform/appState/index.node';
import { withSystemScreen } from '@/platform/appState/systemScreen';
import { sensor } from '@/platform/biometrics/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';

import { loadAppLockConfig, resolveEffectiveLock, setUserLockEnabled, setUserLockTimeout } from './appLock';
import { isAppLockedNow, requestImmediateLock, setAppLocked } from './appLockState';
import { type LockCard, LockKeeper } from './lockKeeper';

const company = await companyForTests();
const MINUTE = 60_000;

const asked = () => company.requests.filter(({ path }) => path === '/settings').length;
const cache = (config: object, minutesAgo: number) => {
  storedEntries.set('app_lock_cfg_cache', JSON.stringify(config));
  storedEntries.set('app_lock_cfg_at', String(Date.now() - minutesAgo * MINUTE));
};
const goOffline = () => storedEntries.set('app_mode', 'offline');

beforeEach(async () => {
  await signInOnPhone(company, '13900000005');
  company.requests.length = 0;
});

describe('the administrator’s setting', () => {
  it("is cached, refreshed on demand, and kept when the backend doesn't answer", async () => {
    company.setSetting('app_lock_timeout', 30);
    const fetched = { enabled: true, timeoutMinutes: 30, requireOnOpen: false, authoritative: true };
    cache({ enabled: false }, 4);
    expect((await loadAppLockConfig()).enabled).toBe(false);
    expect(asked()).toBe(0);
    expect(await loadAppLockConfig(true)).toEqual(fetched);
    company.faults.refuse('GET /settings');
    expect(await loadAppLockConfig(true)).toEqual(fetched);
    storedEntries.delete('app_lock_cfg_cache');
    expect(await loadAppLockConfig()).toMatchObject({ enabled: true, authoritative: false });
    company.setSetting('app_lock_timeout', 5);
  });

  it.each([
    [{}, { enabled: true, timeoutMinutes: 5, requireOnOpen: false }],
    [
      { enabled: 0, timeoutMinutes: '10', requireOnOpen: 1 },
      { enabled: true, timeoutMinutes: 10, requireOnOpen: false },
    ],
    [
      { enabled: false, timeoutMinutes: 15, requireOnOpen: true },
      { enabled: false, timeoutMinutes: 5, requireOnOpen: true },
    ],
  ])('%j is read as %j', async (appLock, config) => {
    company.faults.answer('GET /settings', 200, { code: 200, data: { appLock } });
    expect(await loadAppLockConfig()).toEqual({ ...config, authoritative: true });
  });
});

describe('the lock in effect on the phone', () => {
  it.each([
    [
      'is forced by the administrator',
      { enabled: true, timeoutMinutes: 10 },
      false,
      { active: true, forced: true, timeoutMinutes: 10 },
    ],
    [
      'is off when the administrator switches it off',
      { enabled: false },
      false,
      { active: false, forced: false, adminOff: true },
    ],
    [
      "ignores the administrator's setting in the offline edition",
      { enabled: true, requireOnOpen: true },
      true,
      { active: false, requireOnOpen: false },
    ],
  ])('%s', async (_name, config, isOffline, lock) => {
    cache(config, 1);
    if (isOffline) goOffline();
    expect(await resolveEffectiveLock()).toMatchObject(lock);
  });

  it("accepts only the offered time-outs, and a forced lock resets the user's own switch", async () => {
    await setUserLockEnabled(true);
    await setUserLockTimeout(15);
    cache({ enabled: false }, 1);
    expect(await resolveEffectiveLock()).toMatchObject({ active: true, timeoutMinutes: 5 });
    await setUserLockTimeout(30);
    cache({ enabled: true }, 1);
    expect(await resolveEffectiveLock()).toMatchObject({ forced: true, timeoutMinutes: 30 });
    cache({ enabled: false }, 1);
    expect((await resolveEffectiveLock()).active).toBe(false);
  });
});

describe('the lock screen', () => {
  let keeper: LockKeeper;
  let stop = () => {};

  beforeEach(() => {
    vi.useFakeTimers({ toFake: ['Date'] });
    keeper = new LockKeeper();
  });
  afterEach(() => {
    stop();
    setAppLocked(false);
    vi.useRealTimers();
  });

  const start = () => (stop = keeper.start());
  const isLockedAs = (card: Partial<LockCard>) =>
    eventually(() => expect(keeper.current()).toMatchObject({ isLocked: true, ...card }));
  const isOpen = () => eventually(() => expect(keeper.current().isLocked).toBe(false));
  /** Waits long enough for an unwanted lock to appear. */
  const settled = () => new Promise((resolve) => setTimeout(resolve, 60));
  const away = async (ms: number) => {
    setAppState('background');
    vi.setSystemTime(Date.now() + ms);
    setAppState('active');
    await settled();
  };
  const prompts = () => sensor.prompts.length;

  it('covers the app at startup by the cached setting, until a fingerprint is accepted', async () => {
    cache({ enabled: true }, 60 * 24 * 30);
    const release = company.faults.hold('GET /settings');
    sensor.passes = false;
    start();
    await isLockedAs({ reason: 'cold' });
    expect(isAppLockedNow()).toBe(true);
    await eventually(() => expect(keeper.current().error).toBe('验证未通过，请重试'));
    expect(sensor.prompts[0]).toMatchObject({
      promptMessage: '请验证指纹以继续使用Kelvane',
      cancelLabel: '取消',
    });

    sensor.passes = true;
    await keeper.check();
    expect(keeper.current()).toMatchObject({ isLocked: false, error: '' });
    expect([isAppLockedNow(), prompts()]).toEqual([false, 2]);
    release();
  });

  it('appears only after the time-out, and asks once per absence', async () => {
    cache({ enabled: false }, 1);
    start();
    await settled();
    cache({ enabled: true }, 0);
    await away(5 * MINUTE - 1);
    expect(keeper.current().isLocked).toBe(false);
    await away(5 * MINUTE);
    await isLockedAs({ reason: 'timeout', timeoutMinutes: 5 });
    await isOpen();
    setAppState('active');
    await settled();
    expect(prompts()).toBe(1);
  });

  it('ignores absences that the app itself caused, unless they reach the time-out', async () => {
    company.setSetting('app_lock_require_on_open', true);
    cache({ enabled: true, requireOnOpen: true }, 1);
    sensor.passes = false;
    start();
    await eventually(() => expect(keeper.current().error).not.toBe(''));
    sensor.passes = true;
    const check = keeper.check();
    setAppState('background');
    await check;
    setAppState('active');
    await settled();
    await withSystemScreen(() => away(5 * MINUTE - 1));
    expect(keeper.current().isLocked).toBe(false);
    await withSystemScreen(() => away(5 * MINUTE));
    await isLockedAs({ reason: 'timeout' });
    await isOpen();
    await away(1000);
    await isLockedAs({ reason: 'timeout' });
    company.setSetting('app_lock_require_on_open', false);
  });

  it('can repeat a prompt that was dropped when the user left, and accepts a late answer', async () => {
    cache({ enabled: true }, 1);
    let answer = (_passes: boolean) => {};
    sensor.passes = new Promise((resolve) => (answer = resolve));
    start();
    await isLockedAs({ isChecking: true });
    const before = prompts();
    await keeper.check();
    expect(prompts()).toBe(before);
    await away(10 * MINUTE);
    expect(keeper.current()).toMatchObject({ isLocked: true, isChecking: false, error: '' });

    sensor.passes = new Promise(() => {});
    void keeper.check();
    answer(false);
    await settled();
    expect(keeper.current()).toMatchObject({ isLocked: true, isChecking: true, error: '' });
    expect(prompts()).toBe(before + 1);

    await away(1000);
    sensor.passes = new Promise((resolve) => (answer = resolve));
    void keeper.check();
    await away(1000);
    answer(true);
    await isOpen();
  });

  it.each([
    ['no fingerprint is enrolled', () => void (sensor.enrolled = false)],
    ['nobody is signed in', clearNetSession],
    ['the user is offline and has not switched it on there', goOffline],
  ])('disappears and stays away when %s', async (_reason, change) => {
    cache({ enabled: true }, 1);
    sensor.passes = false;
    start();
    await isLockedAs({});
    await change();
    await away(10 * MINUTE);
    await isOpen();
    await away(10 * MINUTE);
    expect(keeper.current().isLocked).toBe(false);
  });

  it('can be opened on request, and left by signing out', async () => {
    cache({ enabled: false }, 1);
    sensor.passes = false;
    start();
    await settled();
    requestImmediateLock();
    await isLockedAs({ reason: 'manual' });
    const routes: string[] = [];
    await keeper.signOut((path) => routes.push(path));
    expect([routes, keeper.current().isLocked, await isNetLoggedIn()]).toEqual([
      ['/network-login'],
      false,
      false,
    ]);
  });
});
