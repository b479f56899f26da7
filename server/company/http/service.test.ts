import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';

import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { createCompany } from '../index';

const PHONE = '13900000011';
const ME = '/api/v1/user/me';

let company: TestCompany;
beforeAll(async () => void (company = await startCompany()));
afterEach(() => company.faults.clear());
afterAll(() => company.stop());

const send = (route: string, options: RequestInit) => fetch(company.url + route, options);
const bearer = (phone: string) => ({ Authorization: `Bearer ${company.signIn(phone).token}` });
const realName = () =>
  company.db.one<{ real_name: string }>('SELECT real_name FROM users WHERE id = ?', PHONE)!.real_name;

it("uses one answer format, with an error's text in every message field", async () => {
  const answer = await company.as(PHONE).get('/api/v1/auth/check-status');
  expect(answer.body).toEqual({ code: 200, msg: 'ok', message: 'ok', data: { ok: true } });
  const text = '接口不存在';
  expect(await company.as(PHONE).get('/api/v1/nothing')).toMatchObject({
    status: 404,
    body: { code: 404, msg: text, message: text, error: text, data: null },
  });
});

it.each([
  ['a page on this machine', 'http://localhost:8081', 'http://localhost:8081'],
  ['a page on another host', 'https://example.org', null],
  ['a host whose name only begins the same', 'http://localhost.example.org:80', null],
])('allows cross-origin requests only from this machine: %s', async (_, origin, allowed) => {
  const preflight = await send('/api/v1/user/me', { method: 'OPTIONS', headers: { Origin: origin } });
  expect(preflight.status).toBe(204);
  expect(preflight.headers.get('access-control-allow-origin')).toBe(allowed);
  expect(preflight.headers.get('access-control-allow-headers')?.includes('x-device-token') ?? false).toBe(
    !!allowed,
  );
  const refusal = await send('/api/v1/user/me', { headers: { Origin: origin } });
  expect(refusal.headers.get('access-control-allow-origin')).toBe(allowed);
});

it.each([
  ['gzip, deflate, br', true],
  ['br;q=1.0, gzip;q=0.8', true],
  ['gzip;q=0, deflate', false],
  ['identity', false],
])('compresses long answers for the accepted encodings "%s": %s', async (taken, isCompressed) => {
  const ask = (route: string) =>
    send(route, { headers: { ...bearer(PHONE), Origin: 'http://localhost', 'Accept-Encoding': taken } });
  company.faults.answer('GET /api/v1/settings', 200, { text: '喀什'.repeat(1000) });
  const long = await ask('/api/v1/settings');
  const text = await long.text();
  expect(JSON.parse(text)).toEqual({ text: '喀什'.repeat(1000) });
  expect(long.headers.get('content-encoding')).toBe(isCompressed ? 'gzip' : null);
  expect(Number(long.headers.get('content-length')) < text.length).toBe(isCompressed);
  expect(long.headers.get('vary')).toBe('Origin, Accept-Encoding');
  expect((await ask(ME)).headers.get('content-encoding')).toBeNull();
});

it('refuses invalid JSON and bodies that are too large, without breaking the connection', async () => {
  const patch = (body: string) =>
    send(ME, { method: 'PATCH', headers: { ...bearer(PHONE), 'Content-Type': 'application/json' }, body });
  for (const body of ['{"real_name":', '"text"', '[]']) expect((await patch(body)).status).toBe(400);
  const padded = (megabytes: number) => JSON.stringify({ padding: 'x'.repeat(megabytes * 1024 * 1024) });
  expect((await patch(padded(11))).status).toBe(413);
  expect(await (await patch(padded(9))).json()).toMatchObject({ msg: expect.stringContaining('真实姓名') });
});

it('refuses an upload with an ended session, and stays usable for further requests', async () => {
  const form = new FormData();
  form.set('file', new Blob([new Uint8Array(15 * 1024 * 1024)]));
  for (let i = 0; i < 3; i += 1) {
    expect(
      (await company.with({ Authorization: 'Bearer old' }).post('/api/v1/auth/app-open', form)).status,
    ).toBe(401);
  }
});

it('accepts field names in snake case and camel case, and prefers camel case', async () => {
  const phone = company.as(PHONE);
  expect((await phone.patch(ME, { real_name: '阿依古丽', realName: '古丽' })).data.real_name).toBe('古丽');
  expect(await phone.patch(ME, { real_name: '阿依' })).toMatchObject({
    status: 403,
    body: { msg: '实名已锁定，无法修改（管理员除外）' },
  });
  expect((await company.as('13900000002').patch(ME, { real_name: '林小燕' })).data.displayName).toBe(
    '林小燕',
  );
});

it('can simulate lost requests, lost answers, error answers and outages for tests', async () => {
  const phone = company.as(PHONE);
  const rename = () => {
    company.db.update('users', PHONE, { real_name: null });
    return phone.patch(ME, { real_name: '热娜' });
  };
  company.faults.refuse('PATCH /api/v1/user', 1);
  await expect(rename()).rejects.toThrow();
  expect(realName()).toBeNull();

  company.faults.dropAnswer('PATCH /api/v1/user', 1);
  await expect(rename()).rejects.toThrow();
  expect(realName()).toBe('热娜');

  company.faults.answer(/user\/me$/, 503, { msg: '忙' }, 1);
  expect(await rename()).toMatchObject({ status: 503, body: { msg: '忙' } });
  expect((await rename()).status).toBe(200);
  expect(company.requests.at(-1)).toMatchObject({
    method: 'PATCH',
    path: ME,
    body: { real_name: '热娜' },
    status: 200,
  });

  await company.offline();
  await expect(rename()).rejects.toThrow();
  await company.online();
  expect((await rename()).status).toBe(200);
});

it('keeps its data across restarts, and sets aside a database of another version', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'company-'));
  const databaseFile = path.join(folder, 'company.sqlite');
  const open = () => createCompany({ databaseFile, uploadFolder: folder, seed: true, env: {} });
  const people = (one: ReturnType<typeof open>) =>
    one.db.one<{ n: number }>('SELECT count(*) AS n FROM users')!.n;

  const first = open();
  const seeded = people(first);
  first.db.run('DELETE FROM users WHERE id = ?', PHONE);
  await first.stop();

  const second = open();
  expect(people(second)).toBe(seeded - 1);
  second.db.sqlite.pragma('user_version = 1');
  await second.stop();

  const third = open();
  expect(people(third)).toBe(seeded);
  await third.stop();
  expect(existsSync(`${databaseFile}.1`)).toBe(true);
  rmSync(folder, { recursive: true });
});

it('refuses to create demo data in production', () => {
  const options = {
    databaseFile: ':memory:',
    uploadFolder: tmpdir(),
    seed: true,
    env: { NODE_ENV: 'production' },
  };
  expect(() => createCompany(options)).toThrow('production');
});
