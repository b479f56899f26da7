import { afterAll, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { HOUR } from '../base/time';

const PHONE = '13900000005';

let company: TestCompany;
beforeEach(async () => {
  await company?.stop();
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
});
afterAll(() => company.stop());

const status = async (token: string) => {
  const answer = await company.with({ Authorization: `Bearer ${token}` }).get('/api/v1/auth/check-status');
  return [answer.status, answer.body.code];
};
const renew = (refresh_token: string) => company.with().post('/api/v1/auth/refresh', { refresh_token });

it('reports a revoked session, disabled account or maintenance before an expired token', async () => {
  const { token, refreshToken } = company.signIn(PHONE);
  const both = async () => {
    const renewed = await renew(refreshToken);
    return [await status(token), [renewed.status, renewed.body.code]];
  };
  const twice = (answer: [number, unknown]) => [answer, answer];

  company.clock.advance(31 * 24 * HOUR);
  company.setSetting('maintenance', true);
  company.db.update('users', PHONE, { status: 'disabled' });
  company.revokeSessions(PHONE);
  expect(await both()).toEqual(twice([401, 'SESSION_REVOKED']));
  company.db.run('UPDATE sessions SET revoked = 0');
  expect(await both()).toEqual(twice([403, 'ACCOUNT_DISABLED']));
  company.db.update('users', PHONE, { status: 'enabled' });
  expect(await both()).toEqual(twice([403, 'MAINTENANCE']));
  company.setSetting('maintenance', false);
  expect(await both()).toEqual(twice([401, 'TOKEN_EXPIRED']));
});

it('lets only the super administrator in during maintenance', async () => {
  company.setSetting('maintenance', true);
  expect((await company.as('13900000001').get('/api/v1/auth/check-status')).status).toBe(200);
  expect((await company.as('13900000002').get('/api/v1/auth/check-status')).status).toBe(403);
});

it('access tokens expire after two hours and can be renewed until the session ends', async () => {
  const { token, refreshToken, sessionExpiresAt } = company.signIn(PHONE);
  company.clock.advance(2 * HOUR - 1);
  expect(await status(token)).toEqual([200, 200]);
  company.clock.advance(1);
  expect(await status(token)).toEqual([401, 'TOKEN_EXPIRED']);

  const { data } = await renew(refreshToken);
  expect(data.session_expires_at).toBe(sessionExpiresAt);
  expect(await status(data.token)).toEqual([200, 200]);
  expect((await renew(refreshToken)).status).toBe(200);

  company.clock.set(sessionExpiresAt);
  expect((await renew(refreshToken)).body.code).toBe('TOKEN_EXPIRED');
  expect((await renew('made-up')).body.code).toBe('TOKEN_EXPIRED');
});

it('rejects an invalid token on public routes, except for sign-in and update checks', async () => {
  const bad = company.with({ Authorization: 'Bearer made-up' });
  expect((await company.with().get('/settings')).status).toBe(200);
  expect((await bad.get('/settings')).status).toBe(401);
  expect((await bad.get('/api/v1/app/check-update')).status).toBe(200);
  expect((await bad.get('/api/v1/auth/captcha')).status).toBe(200);
});

it('stores no token in plain text', () => {
  const { token, refreshToken } = company.signIn(PHONE);
  const stored = JSON.stringify([
    company.db.all('SELECT * FROM sessions'),
    company.db.all('SELECT * FROM access_tokens'),
  ]);
  expect(stored).not.toContain(token);
  expect(stored).not.toContain(refreshToken);
});
