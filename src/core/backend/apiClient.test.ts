import { beforeEach, expect, it, vi } from 'vitest';

import {
  clearNetSession,
  getNetRefreshToken,
  getNetToken,
  getNetUser,
  isNetLoggedIn,
  saveNetSession,
} from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { checkAppUpdate } from '@/core/update/appUpdate';
import { phone } from '@/platform/deviceInfo/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';

import { apiFetch, NoAnswerError, onSessionInvalid, request, type SessionInvalidReason } from './apiClient';

const company = await companyForTests();
const PHONE = '13900000005';
const ME = '/user/me';
const REFRESH = '/api/v1/auth/refresh';
const REFRESH_LINE = `POST ${REFRESH}`;

const heard: SessionInvalidReason[] = [];
onSessionInvalid((reason) => heard.push(reason));

const requestsTo = (path: string) => company.requests.filter((request) => request.path === path);

beforeEach(() => {
  company.requests.length = 0;
  heard.length = 0;
});

/** Makes the access token invalid while the session stays valid. */
const expireToken = () => saveNetSession('expired');

it('encodes the device name for the request headers', async () => {
  phone.info = { ...phone.info, brand: '华为', model: 'P70' };
  expect((await apiFetch('/settings')).status).toBe(200);
  expect(requestsTo('/settings')[0]?.headers).toMatchObject({
    'x-device-token': storedEntries.get('device_id'),
    'x-device-model': `${encodeURIComponent('华为')} P70`,
    'x-device-os': 'Android 15',
    'x-device-type': 'mobile',
  });
});

it('renews the token once for requests refused at the same time, and repeats them', async () => {
  await signInOnPhone(company, PHONE);
  const [refreshToken, user] = [await getNetRefreshToken(), await getNetUser()];
  await expireToken();
  const answers = await Promise.all([apiFetch(ME), apiFetch(ME), apiFetch('/api/v1/auth/check-status')]);

  expect(answers.map(({ status }) => status)).toEqual([200, 200, 200]);
  expect(requestsTo(REFRESH)).toHaveLength(1);
  expect(await getNetToken()).not.toBe('expired');
  expect([await getNetRefreshToken(), await getNetUser()]).toEqual([refreshToken, user]);
  expect(heard).toEqual([]);
});

it.each<[SessionInvalidReason, number, () => void, () => void]>([
  ['kicked', 401, () => company.revokeSessions(PHONE), () => undefined],
  [
    'disabled',
    403,
    () => company.db.update('users', PHONE, { status: 'disabled' }),
    () => company.db.update('users', PHONE, { status: 'enabled' }),
  ],
  [
    'maintenance',
    403,
    () => company.setSetting('maintenance', true),
    () => company.setSetting('maintenance', false),
  ],
  ['expired', 401, () => company.faults.answer(REFRESH_LINE, 500), () => undefined],
])('ends the session once when the backend says: %s', async (reason, status, begin, end) => {
  await signInOnPhone(company, PHONE);
  if (reason === 'expired') await expireToken();
  begin();
  const answers = await Promise.all([apiFetch(ME), apiFetch(ME), apiFetch(ME)]);
  end();

  expect(answers.map((answer) => answer.status)).toEqual([status, status, status]);
  expect(heard).toEqual([reason]);
  expect(await isNetLoggedIn()).toBe(false);
  const stored = [...secureEntries.keys(), ...storedEntries.keys()];
  expect(stored.filter((key) => key.startsWith('net_'))).toEqual([]);
});

it.each([502, 503])(
  "keeps the session when a token renewal answers %i, and stores the next renewal's tokens",
  async (status) => {
    await signInOnPhone(company, PHONE);
    await expireToken();
    company.faults.answer(REFRESH_LINE, status);
    await expect(apiFetch(ME)).rejects.toThrow(NoAnswerError);
    expect([await isNetLoggedIn(), heard]).toEqual([true, []]);

    const { token, refreshToken } = company.signIn(PHONE);
    company.faults.clear();
    company.faults.answer(REFRESH_LINE, 200, { code: 200, data: { token, refresh_token: refreshToken } });
    expect((await apiFetch(ME)).status).toBe(200);
    expect(await getNetRefreshToken()).toBe(refreshToken);
  },
);

it('keeps the session when a request lacks permission', async () => {
  await signInOnPhone(company, PHONE);
  expect((await apiFetch('/settings', { method: 'PUT', body: '{}' })).status).toBe(403);
  expect(await isNetLoggedIn()).toBe(true);
  expect(heard).toEqual([]);
});

it('discards a token renewal that finishes after a sign-out', async () => {
  await signInOnPhone(company, PHONE);
  await expireToken();
  const release = company.faults.hold(REFRESH_LINE);
  const request = apiFetch(ME);
  await eventually(() => expect(requestsTo(REFRESH)).toHaveLength(1));
  await clearNetSession();
  release();

  expect((await request).status).toBe(401);
  expect(await isNetLoggedIn()).toBe(false);
  expect(heard).toEqual([]);
});

it('silently clears the rest of a session that has no access token', async () => {
  secureEntries.set('net_refresh_token', 'left');
  expect((await apiFetch(ME)).status).toBe(401);
  expect([secureEntries.size, heard, requestsTo(REFRESH)]).toEqual([0, [], []]);
});

it('keeps a new session when a request from before the sign-in is refused', async () => {
  const release = company.faults.hold(`GET ${ME}`);
  const withoutToken = apiFetch(ME);
  await eventually(() => expect(requestsTo(ME)).toHaveLength(1));
  await saveNetSession(company.signIn(PHONE).token);
  release();

  expect((await withoutToken).status).toBe(401);
  expect(await isNetLoggedIn()).toBe(true);
});

it('times out after twenty seconds without an answer, and keeps the session', async () => {
  await signInOnPhone(company, PHONE);
  const release = company.faults.hold(`GET ${ME}`);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const outcome = vi.fn();
    const request = apiFetch(ME).catch((error: Error) => outcome(error.message));
    while (requestsTo(ME).length === 0) await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(19_000);
    expect(outcome).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1_000);
    await request;
    expect(outcome).toHaveBeenCalledWith('网络请求失败，请检查后端服务是否已启动');
  } finally {
    vi.useRealTimers();
    release();
  }
  expect(await isNetLoggedIn()).toBe(true);
});

it('times out a slow answer only after a minute without new data', async () => {
  await signInOnPhone(company, PHONE);
  let line: ReadableStreamDefaultController<Uint8Array>;
  const body = new ReadableStream<Uint8Array>({ start: (controller) => void (line = controller) });
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, options) => {
    options!.signal!.addEventListener('abort', () => line.error(new Error('aborted')));
    return new Response(body);
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const outcome = vi.fn();
    void request('http://service/', {}).then((answer) => answer.text().then(outcome, outcome));
    for (const piece of ['喀什', '一', '二']) {
      await vi.advanceTimersByTimeAsync(50_000);
      line!.enqueue(new TextEncoder().encode(piece));
    }
    await vi.advanceTimersByTimeAsync(59_000);
    expect(outcome).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1_000);
    expect(outcome).toHaveBeenCalledWith(expect.any(NoAnswerError));
  } finally {
    vi.useRealTimers();
    vi.restoreAllMocks();
  }
});

it('downloads a binary file unchanged', async () => {
  const file = Buffer.from(Array.from({ length: 300_000 }, (_, index) => index % 251));
  company.publishVersion({ version: '2.0.0', code: 200, apk: file });
  const { apkUrl } = await checkAppUpdate();
  expect(file.equals(await (await apiFetch(apkUrl, { isFile: true })).bytes())).toBe(true);
});

it.each<[string, () => void, () => void]>([
  ['good', () => undefined, () => undefined],
  ['401', () => company.revokeSessions(PHONE), () => undefined],
  ['403', () => company.setSetting('maintenance', true), () => company.setSetting('maintenance', false)],
])('treats a truncated %s answer as no answer', async (_, begin, end) => {
  await signInOnPhone(company, PHONE);
  begin();
  company.faults.cutAnswer(`GET ${ME}`);
  await expect(apiFetch(ME)).rejects.toThrow('网络请求失败');
  end();
  expect([heard, await isNetLoggedIn()]).toEqual([[], true]);
});

it('reports a truncated 404 answer by its status', async () => {
  await signInOnPhone(company, PHONE);
  company.faults.cutAnswer('GET /api/v1/customers');
  expect((await apiFetch('/api/v1/customers/nobody')).status).toBe(404);
});

it.each<[string, () => void]>([
  ['gets no answer', () => company.faults.dropAnswer(REFRESH_LINE, 1)],
  ['is cut short', () => company.faults.cutAnswer(REFRESH_LINE, 1)],
])('keeps the session when its renewal %s', async (_, fail) => {
  await signInOnPhone(company, PHONE);
  await expireToken();
  fail();
  await expect(apiFetch(ME)).rejects.toThrow('网络请求失败');
  expect(heard).toEqual([]);
  expect((await apiFetch(ME)).status).toBe(200);
});
