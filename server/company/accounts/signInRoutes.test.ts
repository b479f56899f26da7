import { afterAll, beforeEach, describe, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import type { Fields } from '../base/values';

const PHONE = '13900000005';
const PASSWORD = 'Dianli2026x';
const NEW_PHONE = '13712345678';

const drag = {
  distance: 300,
  durationMs: 400,
  trackWidth: 300,
  track: [
    { x: 0, t: 0 },
    { x: 300, t: 400 },
  ],
};
const RIGHT = JSON.stringify(drag);

let company: TestCompany;
beforeEach(async () => {
  await company?.stop();
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
});
afterAll(() => company.stop());

const post = (path: string, body: Fields, headers?: Record<string, string>) =>
  company.with(headers).post(`/api/v1/auth/${path}`, body);
const loadCheck = async (): Promise<Fields> => (await company.with().get('/api/v1/auth/captcha')).data;

/** Returns the captcha fields that the app sends after a drag. */
async function solved(captchaCode = RIGHT) {
  const { id, ticket } = await loadCheck();
  return { captchaId: id, captchaCode, captchaTicket: ticket };
}
const signIn = async (more: Fields = {}, headers?: Record<string, string>) =>
  post('login', { phone: PHONE, password: PASSWORD, ...(await solved()), ...more }, headers);

const code = ({ status, body }: { status: number; body: Fields }) => [status, body.code];
const account = (fields: Fields) => company.db.update('users', PHONE, fields);

describe('signing in', () => {
  it('returns the user and a working session', async () => {
    const { status, data } = await signIn({ with_refresh: true });
    expect(status).toBe(200);
    expect(data).toMatchObject({
      id: PHONE,
      real_name: '王磊',
      teamName: '喀什团队',
      must_change_password: false,
    });
    expect(data.session_expires_at).toBe('2026-04-05T10:00:00+08:00');
    const me = await company.with({ Authorization: `Bearer ${data.token}` }).get('/api/v1/auth/me');
    expect(me.data.phone).toBe(PHONE);
  });

  it('reports the first reason that blocks the sign-in', async () => {
    company.setSetting('maintenance', true);
    account({
      pending_review: true,
      status: 'disabled',
      must_change_password: true,
      temp_password_used: true,
      bound_device: 'd1',
      allowed_area: { lng: 75.99, lat: 39.47, radiusKm: 30 },
    });
    const far = { gpsLng: 80.26, gpsLat: 41.17 };
    const mine = { 'x-device-token': 'd1' };

    expect(code(await signIn({ captchaCode: '', password: 'wrong' }))).toEqual([400, 'CAPTCHA']);
    expect(code(await signIn({ password: 'wrong' }))).toEqual([400, 'BAD_CREDENTIALS']);
    expect(code(await signIn({ phone: NEW_PHONE }))).toEqual([400, 'BAD_CREDENTIALS']);
    expect(code(await signIn(far))).toEqual([400, 'PENDING_REVIEW']);
    account({ pending_review: false });
    expect(code(await signIn(far))).toEqual([400, 'ACCOUNT_DISABLED']);
    account({ status: 'enabled' });
    expect(code(await signIn(far))).toEqual([400, 'TEMP_PASSWORD_USED']);
    account({ must_change_password: false });
    expect(code(await signIn(far))).toEqual([400, 'DEVICE_LOCKED']);
    expect(code(await signIn(far, mine))).toEqual([400, 'CITY_LIMIT']);
    expect(code(await signIn({}, mine))).toEqual([403, 'MAINTENANCE']);
    company.setSetting('maintenance', false);
    expect((await signIn({ gpsLng: 76, gpsLat: 39.5 }, mine)).status).toBe(200);
  });

  it('accepts a one-time password only once, and requires a new password', async () => {
    const old = company.signIn(PHONE);
    const password = await company.resetPassword(PHONE);
    const first = await signIn({ password });
    expect(first.data.must_change_password).toBe(true);
    expect(code(await signIn({ password }))).toEqual([400, 'TEMP_PASSWORD_USED']);

    const headers = { Authorization: `Bearer ${first.data.token}` };
    const changed = await post(
      'change-password',
      { oldPassword: password, newPassword: 'Xinjiang88' },
      headers,
    );
    expect(changed.status).toBe(200);
    expect((await signIn({ password: 'Xinjiang88' })).data.must_change_password).toBe(false);
    expect(code(await post('refresh', { refresh_token: old.refreshToken }))).toEqual([
      401,
      'SESSION_REVOKED',
    ]);
  });
});

describe('captcha', () => {
  it.each([
    ['refuses a slider that stopped short', { distance: 294 }, false],
    ['accepts a slider within the tolerance', { distance: 295 }, true],
    ['refuses a slider that never moved', { track: [{ x: 0, t: 0 }] }, false],
    ['refuses a slider that took no time', { durationMs: 0 }, false],
    ['refuses an answer without measurements', { distance: 0, trackWidth: 0 }, false],
  ])('%s', async (_, change, passes) => {
    const answer = await signIn(await solved(JSON.stringify({ ...drag, ...change })));
    expect(answer.status).toBe(passes ? 200 : 400);
  });

  it.each([
    ['accepts a puzzle piece on the gap', 0, 320, true],
    ['accepts a puzzle piece at the edge of the tolerance', 8, 320, true],
    ['refuses a puzzle piece beside the gap', 9, 320, false],
    ['refuses a puzzle piece moved too fast for a hand', 0, 319, false],
  ])('%s', async (_, beside, durationMs, passes) => {
    company.setSetting('captcha', { puzzle: true });
    const check = await loadCheck();
    expect(check).toMatchObject({ puzzle: true, width: 320, pieceSize: 48, pieceY: expect.any(Number) });
    expect(check.bg).toMatch(/^data:image\/png;base64,/);
    const { gap } = company.db.one<{ gap: number }>('SELECT gap FROM human_checks WHERE id = ?', check.id)!;
    const captchaCode = JSON.stringify({ ...drag, distance: gap + beside, durationMs });
    const answer = await signIn({ captchaId: check.id, captchaTicket: check.ticket, captchaCode });
    expect(answer.status).toBe(passes ? 200 : 400);
  });

  it('accepts each answer once, with the ticket of any load in the last five minutes', async () => {
    const fields = await solved();
    const newer = await loadCheck();
    expect((await signIn({ ...fields, captchaTicket: newer.ticket })).status).toBe(200);
    expect(code(await signIn(fields))).toEqual([400, 'CAPTCHA']);

    const wrong = await solved('{}');
    expect(code(await signIn(wrong))).toEqual([400, 'CAPTCHA']);
    expect(code(await signIn({ ...wrong, captchaCode: RIGHT }))).toEqual([400, 'CAPTCHA']);

    const old = await solved();
    company.clock.advance(5 * 60_000);
    expect(code(await signIn(old))).toEqual([400, 'CAPTCHA']);
    expect(code(await signIn({ ...(await solved()), captchaTicket: 'made-up' }))).toEqual([400, 'CAPTCHA']);
  });

  it('sends an SMS code after the slider, then accepts either the code or the slider', async () => {
    company.setSetting('captcha', { sms: true });
    const missing = await post('sms-code', { phone: PHONE, captchaTicket: (await loadCheck()).ticket });
    expect(missing).toMatchObject({
      status: 400,
      body: { code: 'SLIDER_REQUIRED', error: '请先完成图形验证' },
    });

    const first = await solved();
    const { data } = await post('sms-code', { phone: PHONE, ...first });
    expect((await post('sms-code', { phone: PHONE, ...first })).status).toBe(429);
    const sms = { ...first, captchaId: data.id, captchaCode: company.smsCode(PHONE) };
    expect(JSON.stringify(data)).not.toContain(sms.captchaCode);
    expect((await signIn(sms)).status).toBe(200);
    expect(code(await signIn(first))).toEqual([400, 'CAPTCHA']); // one drag is valid for one sign-in

    company.clock.advance(60_000);
    const second = await solved();
    const again = await post('sms-code', { phone: PHONE, ...second });
    expect((await signIn({ ...second, captchaId: again.data.id })).status).toBe(200);
  });

  it('takes an SMS code only for the phone it was sent to', async () => {
    company.setSetting('captcha', { slider: false, sms: true });
    const { ticket: captchaTicket } = await loadCheck();
    const { data } = await post('sms-code', { phone: '13900000006', captchaTicket });
    const fields = { captchaId: data.id, captchaCode: company.smsCode('13900000006'), captchaTicket };
    expect(code(await signIn(fields))).toEqual([400, 'CAPTCHA']);
  });

  it('asks for nothing when switched off', async () => {
    company.setSetting('captcha', { enabled: false });
    expect((await loadCheck()).enabled).toBe(false);
    expect((await post('login', { phone: PHONE, password: PASSWORD })).status).toBe(200);
  });
});

describe('registration', () => {
  const register = async (more: Fields = {}) =>
    post('register', {
      phone: NEW_PHONE,
      password: 'Kunlun2026',
      nickname: '赵云',
      real_name: '赵云',
      ...(await solved()),
      ...more,
    });

  it('signs the new user in, and refuses a second registration', async () => {
    const { data } = await register();
    expect(data).toMatchObject({ id: NEW_PHONE, role: 'user', realName: '赵云', team_id: null });
    expect(data.token).toBeTruthy();
    expect(await register()).toMatchObject({ status: 409, body: { msg: '该手机号已注册' } });
  });

  it.each([
    ['Ab1', '密码至少 8 位'],
    ['Kunlun 2026', '密码不能包含空格'],
    ['kunlunshan', '密码必须同时包含字母和数字'],
    ['昆仑山脉昆仑山脉2026', '密码必须同时包含字母和数字'],
    ['myPassWord99', '密码过于简单，请换一个（不要用常见弱密码）'],
    ['Kunlun345678', '密码不能包含本人手机号'],
  ])('refuses the password %s', async (password, msg) => {
    expect(await register({ password })).toMatchObject({ status: 400, body: { msg } });
  });

  it('holds new accounts for review if required, and notifies the administrators', async () => {
    company.setSetting('register_review', true);
    expect(code(await register())).toEqual([400, 'PENDING_REVIEW']);
    const login = { phone: NEW_PHONE, password: 'Kunlun2026' };
    expect(code(await signIn(login))).toEqual([400, 'PENDING_REVIEW']);
    const told = company.db.all<{ user_id: string }>(
      "SELECT user_id FROM messages WHERE content LIKE '%赵云%'",
    );
    expect(told.map(({ user_id }) => user_id).sort()).toEqual(['13900000001', '13900000002']);
    company.reviewAccount(NEW_PHONE, true);
    expect((await signIn(login)).status).toBe(200);
  });

  it('needs no captcha when only SMS codes are enabled', async () => {
    company.setSetting('captcha', { slider: false, sms: true });
    const none = { captchaId: undefined, captchaCode: undefined, captchaTicket: undefined };
    expect((await register(none)).status).toBe(200);
    const { id, ticket } = await loadCheck();
    const forgot = { phone: PHONE, realName: '王磊', captchaId: id, captchaCode: '', captchaTicket: ticket };
    expect((await post('forgot-password', forgot)).status).toBe(200);
  });
});

it('answers every forgotten-password request alike, but notifies administrators only of a match', async () => {
  const messages = () => company.db.one<{ n: number }>('SELECT count(*) AS n FROM messages')!.n;
  const before = messages();
  const answers = [
    await post('forgot-password', { phone: NEW_PHONE, realName: '王磊', ...(await solved()) }),
    await post('forgot-password', { phone: PHONE, realName: '李雷', ...(await solved()) }),
  ];
  expect(messages()).toBe(before);
  answers.push(await post('forgot-password', { phone: PHONE, realName: '王磊', ...(await solved()) }));
  expect(messages()).toBe(before + 2);
  expect(new Set(answers.map((answer) => JSON.stringify(answer))).size).toBe(1);
});

describe('changing the password', () => {
  const change = (token: string, oldPassword: string, newPassword: string) =>
    post('change-password', { oldPassword, newPassword }, { Authorization: `Bearer ${token}` });

  it('refuses the last three passwords and ends the other sessions', async () => {
    const { token } = company.signIn(PHONE);
    const other = company.signIn(PHONE);
    expect(await change(token, 'wrong', 'Kunlun2026')).toMatchObject({
      status: 400,
      body: { msg: '原密码不正确' },
    });
    const passwords = [PASSWORD, 'Kunlun2026', 'Tianshan27', 'Pamir2028x'];
    for (const [i, next] of passwords.slice(1).entries()) {
      expect((await change(token, passwords[i]!, next)).status).toBe(200);
    }
    for (const known of passwords.slice(1)) {
      expect((await change(token, 'Pamir2028x', known)).body.msg).toBe('不能与最近 3 次使用过的密码相同');
    }
    expect((await change(token, 'Pamir2028x', PASSWORD)).status).toBe(200);
    const ended = await company
      .with({ Authorization: `Bearer ${other.token}` })
      .get('/api/v1/auth/check-status');
    expect(code(ended)).toEqual([401, 'SESSION_REVOKED']);
  });
});

it('ends the session when the phone is outside its allowed area', async () => {
  const phone = company.as('13900000015');
  const beat = (gpsLng: number, gpsLat: number) =>
    phone.post('/api/v1/auth/location-heartbeat', { gpsLng, gpsLat });
  expect(await beat(76.0, 39.5)).toMatchObject({ data: { ok: true }, body: { forceRelogin: false } });
  const outside = await beat(80.26, 41.17);
  expect(outside).toMatchObject({
    status: 200,
    body: { code: 'FORCE_RELOGIN', forceRelogin: true, msg: '检测到异常登录，请重新登录。' },
  });
  expect(code(await phone.get('/api/v1/auth/check-status'))).toEqual([401, 'SESSION_REVOKED']);
});
