import { expect, it } from 'vitest';

import { companyForTests } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';

import { getOfflineLoginLogs, recordOfflineLogin, syncOfflineLoginLogs } from './offlineLoginLog';

const company = await companyForTests({ seed: false });
const received = () =>
  company.db
    .all<{ username: string }>('SELECT username FROM offline_sign_ins ORDER BY rowid')
    .map(({ username }) => username);
const waiting = async () => (await getOfflineLoginLogs()).map(({ username }) => username);
const record = (username: string) => recordOfflineLogin({ username, device: 'DEV-1', result: 'success' });

it('keeps undelivered sign-ins in order, and those recorded during an upload', async () => {
  storedEntries.set('offline_login_logs', '{"not": "a list"}');
  for (const username of ['1', '2', '3']) await record(username);
  company.faults.answer(({ body }) => (body as { username?: string })?.username === '2', 500);
  const release = company.faults.hold('POST /api/v1/logs/offline-login');
  const uploads = [syncOfflineLoginLogs(), syncOfflineLoginLogs()];
  await record('4');
  release();
  await uploads[0];
  expect(await waiting()).toEqual(['2', '4']);
  await uploads[1];
  expect(await waiting()).toEqual(['2']);
  expect(received()).toEqual(['1', '3', '4']);

  const [request] = company.requests.filter(({ path }) => path.endsWith('/offline-login'));
  expect(request?.headers).not.toHaveProperty('x-device-token');
  expect(request?.body).toEqual({
    deviceType: 'mobile',
    deviceModel: expect.any(String),
    osName: 'Android',
    osVersion: expect.any(String),
    browser: 'App 内置',
    username: '1',
    device: 'DEV-1',
    result: 'success',
  });
});

it('keeps all sign-ins when the upload fails', async () => {
  company.faults.refuse('POST');
  await record('1');
  await record('2');
  await syncOfflineLoginLogs();
  expect(await waiting()).toEqual(['1', '2']);
});
