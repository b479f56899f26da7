import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { collectGpsPayload } from '@/core/location/gpsPayload';
import { isAppTransitionActive } from '@/core/session/appTransition';
import { setAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn, saveNetSessionExpiry } from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { setAppState } from '@/platform/appState/index.node';
import { locationReceiver } from '@/platform/nativeLocation/index.node';
import { type DialogRequest, registerDialogListener } from '@/ui/dialogs';

import { startAppActivity } from './appActivity';
import { startForceUpdateGuard } from './forceUpdateGuard';
import { startLocationHeartbeat } from './locationHeartbeat';
import { startSessionGuard } from './sessionGuard';

const company = await companyForTests();
const PHONE = '13900000005';

let shown: DialogRequest[] = [];
let routes: string[] = [];
let stop: () => void = () => undefined;
registerDialogListener((request) => shown.push(request));

beforeEach(async () => {
  [shown, routes] = [[], []];
  company.requests.length = 0;
  await signInOnPhone(company, PHONE);
  company.requests.length = 0;
});
afterEach(() => {
  stop();
  vi.useRealTimers();
});

const start = (guard: (openRoute: (path: string) => void) => () => void) => {
  stop = guard((path) => routes.push(path));
};
const requested = (path: string) => company.requests.filter((request) => request.path === path);

/** Waits until all requests have been answered and their answers processed. */
async function settled(): Promise<void> {
  await eventually(() => expect(company.requests.every(({ status }) => status !== undefined)).toBe(true));
  await new Promise((resolve) => setTimeout(resolve, 50));
}

/** Stops the clock, so that only tests advance it. Timers keep running, since requests take real time. */
const holdClock = () => vi.useFakeTimers({ toFake: ['Date'] });
const away = (seconds: number) => {
  setAppState('background');
  vi.setSystemTime(Date.now() + seconds * 1000);
  setAppState('active');
};

it.each([
  ['已被强制下线', () => company.revokeSessions(PHONE), () => undefined],
  [
    '系统维护中',
    () => company.setSetting('maintenance', true),
    () => company.setSetting('maintenance', false),
  ],
  [
    '账号已被禁用',
    () => company.db.update('users', PHONE, { status: 'disabled' }),
    () => company.db.update('users', PHONE, { status: 'enabled' }),
  ],
])('says once why the session has ended: %s', async (title, begin, end) => {
  start(startSessionGuard);
  await eventually(() => expect(requested('/api/v1/auth/check-status')).toHaveLength(1));
  await settled();
  begin();
  setAppState('active');
  await eventually(() => expect(routes).toEqual(['/network-login']));
  end();
  expect(shown.map((dialog) => dialog.title)).toEqual([title]);
});

it('signs out for a forced update, and checks again after a minute at the earliest', async () => {
  company.publishVersion({ version: '9.0.0', code: 900, force: true, apk: Buffer.from('apk') });
  start(startForceUpdateGuard);
  await eventually(() => expect(shown).toHaveLength(1));
  expect(shown[0]?.title).toBe('发现新版本（强制更新）');
  expect(routes).toEqual(['/network-login']);
  expect([await isNetLoggedIn(), isAppTransitionActive()]).toEqual([false, true]);

  await signInOnPhone(company, PHONE);
  holdClock();
  away(30);
  await settled();
  expect(requested('/api/v1/app/check-update')).toHaveLength(1);
  away(31);
  await eventually(() => expect(requested('/api/v1/app/check-update')).toHaveLength(2));
  company.db.run('DELETE FROM app_versions');
});

const BEAT = '/api/v1/auth/location-heartbeat';
const OPENED = '/api/v1/auth/app-open';

it('reports position and app start, and again after some time in the background', async () => {
  holdClock();
  const stops = [startLocationHeartbeat(() => undefined), startAppActivity()];
  stop = () => stops.forEach((end) => end());
  const counts = () => [requested(BEAT).length, requested(OPENED).length];
  await eventually(() => expect(counts()).toEqual([1, 1]));
  expect(requested(BEAT)[0]?.body).toEqual({ gpsLng: 75.996768, gpsLat: 39.467938 });
  await settled();
  away(20);
  await settled();
  expect(counts()).toEqual([1, 1]);
  away(31);
  await eventually(() => expect(counts()).toEqual([1, 2]));
  await settled();
  away(31);
  await eventually(() => expect(counts()).toEqual([2, 3]));
});

it('requires a new sign-in when the session has expired, without reporting a position', async () => {
  await saveNetSessionExpiry('2020-01-01T00:00:00Z');
  start(startLocationHeartbeat);
  await eventually(() => expect(routes).toEqual(['/network-login']));
  expect(shown).toMatchObject([{ title: '需要重新登录', message: '你的登录已到期，为账号安全请重新登录。' }]);
  expect([await isNetLoggedIn(), requested(BEAT).length]).toEqual([false, 0]);
});

it('requires a new sign-in when the backend reports an unusual location', async () => {
  company.faults.answer(`POST ${BEAT}`, 200, { code: 200, forceRelogin: true, msg: '' });
  start(startLocationHeartbeat);
  await eventually(() => expect(routes).toEqual(['/network-login']));
  expect(shown).toMatchObject([{ title: '需要重新登录', message: '检测到异常登录，请重新登录。' }]);
  expect(await isNetLoggedIn()).toBe(false);
});

it('sends and shows nothing in the offline edition', async () => {
  await setAppMode('offline');
  const guards = [startSessionGuard, startForceUpdateGuard, startLocationHeartbeat, startAppActivity];
  const stops = guards.map((guard) => guard((path) => routes.push(path)));
  stop = () => stops.forEach((end) => end());
  await settled();
  expect([company.requests, shown, routes]).toEqual([[], [], []]);
});

it('the session guard shows nothing after it was stopped', async () => {
  const release = company.faults.hold('GET /api/v1/auth/check-status');
  company.revokeSessions(PHONE);
  start(startSessionGuard);
  await eventually(() => expect(company.requests).toHaveLength(1));
  stop();
  release();
  await eventually(async () => expect(await isNetLoggedIn()).toBe(false));
  expect([shown, routes]).toEqual([[], []]);
});

it.each([
  ["the device doesn't answer", () => new Promise<never>(() => undefined)],
  ['the device returns an invalid position', () => ({ latitude: 39.9, longitude: 0.05, accuracy: 10 })],
])('reports no position when %s', async (_, answer) => {
  locationReceiver.answer = answer;
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  expect(await collectGpsPayload(20)).toEqual({});
  vi.restoreAllMocks();
});
