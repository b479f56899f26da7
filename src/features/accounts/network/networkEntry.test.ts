import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { resolveEffectiveLockAtOnce } from '@/core/lock/appLock';
import { clearNetSession, getNetRefreshToken, getNetUser, isNetLoggedIn } from '@/core/session/netToken';
import { companyForTests, eventually } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries, secureFaults } from '@/platform/secureStore/index.node';
import { registerDialogListener } from '@/ui/dialogs';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { captchaPayload, HumanCheck } from '../humanCheck/humanCheck';
import { onLogin, onRegister, sendSms, submitForgot } from './networkEntry';
import { applySession } from './networkSession';

const company = await companyForTests();

const PHONE = '13900000005';
const NEW_PHONE = '13712345678';
const form = { phone: ` ${PHONE} `, password: 'Dianli2026x', confirm: '', realName: '' };
const drag = (distance = 300, durationMs = 400) => ({
  distance,
  durationMs,
  trackWidth: 300,
  track: [
    { x: 0, t: 0 },
    { x: distance, t: durationMs },
  ],
});

let said: string[][] = [];
const say = (kind: string) => async (title: string, text?: string) => {
  said.push([kind, title, text ?? '']);
  return true;
};
const alert = {
  showSuccess: say('success'),
  showError: say('error'),
  showWarning: say('warning'),
} as unknown as AlertOperations;

let check: HumanCheck;
const consent = { isTicked: false, tick: vi.fn(), openAgreement: vi.fn() };
const screen = () => ({ alert, check, consent });
const solve = async (answer = drag()) => {
  await check.loadCaptcha();
  check.markLocalOk(answer);
};
const sent = (path: string) =>
  company.requests.filter((seen) => seen.path === `/api/v1/auth/${path}`).map(({ body }) => body);

beforeEach(() => {
  said = [];
  check = new HumanCheck();
  vi.clearAllMocks();
  storedEntries.set('agreed_network', 'true');
  company.requests.length = 0;
  company.setSetting('captcha', { enabled: true, slider: true, puzzle: false, sms: false });
  company.setSetting('register_review', false);
});
// Signing in ends the previous session, including its requests in flight.
afterEach(() => clearNetSession());

describe('signing in', () => {
  it('remembers the forced app lock for a start without network', async () => {
    await solve();
    await onLogin(form, screen(), false);
    company.faults.refuse(/./);
    expect(await resolveEffectiveLockAtOnce()).toMatchObject({ active: true, forced: true });
  });

  it('stores the session, the user and the credential', async () => {
    await solve();
    expect(await onLogin(form, screen(), false)).toEqual({ route: '/network' });
    expect(said).toEqual([]);
    expect(sent('captcha')).toHaveLength(1);
    expect(sent('login')[0]).toMatchObject({ phone: PHONE, password: 'Dianli2026x', with_refresh: true });
    expect(Object.fromEntries(storedEntries)).toMatchObject({
      offline_username: '王磊',
      userRole: 'user',
      userPhone: PHONE,
      isOfflineMode: 'false',
      app_mode: 'network',
    });
    expect(JSON.parse(storedEntries.get('currentUser')!)).toMatchObject({
      phone: PHONE,
      real_name: '王磊',
      avatar_url: null,
      team_name: '喀什团队',
    });
    expect(await getNetUser()).toMatchObject({ nickname: '王磊', view_scope: 'group', can_export: true });
    expect(secureEntries.get('net_saved_credential_v1')).toContain('Dianli2026x');
  });

  it('reports missing input one item at a time and keeps a solved captcha for the next attempt', async () => {
    storedEntries.delete('agreed_network');
    await check.loadCaptcha();
    await onLogin(form, { ...screen(), consent: { ...consent, isTicked: true } }, true);
    expect(consent.openAgreement).toHaveBeenCalledOnce();
    storedEntries.set('agreed_network', 'true');
    await onLogin({ ...form, phone: ' ' }, screen(), true);
    await onLogin(form, screen(), true);
    expect(said).toEqual([
      ['warning', '请先同意协议', '请阅读并勾选《用户协议与隐私政策》后再登录'],
      ['warning', '提示', '请输入手机号和密码'],
      ['warning', '提示', '请先完成图形验证'],
    ]);
    check.markLocalOk(drag());
    await onLogin({ ...form, password: '' }, screen(), true);
    expect(sent('login')).toEqual([]);

    const solved = captchaPayload(check.current())!;
    expect(await onLogin(form, screen(), true)).toEqual({ route: '/network' });
    const { captchaId, captchaTicket } = sent('login')[0] as Record<string, string>;
    expect(captchaId).toBe(solved.captchaId);
    // Pressing the button loads a new check. The old answer is sent with the new ticket.
    expect(captchaTicket).toBe(check.current().ticket);
    expect(captchaTicket).not.toBe(solved.captchaTicket);
  });

  it.each([
    ['a wrong password', () => undefined, { password: 'wrong' }, '登录失败', '手机号或密码错误'],
    [
      'an account bound to another phone',
      () => undefined,
      { phone: '13900000014' },
      '设备锁定',
      '当前账号已绑定其它设备。如需更换设备，请联系管理员在后台「登录锁定」页同意解绑后重试。',
    ],
    [
      'an unusual place',
      () => company.faults.answer('POST /api/v1/auth/login', 400, { code: 'CITY_LIMIT' }),
      {},
      '安全拦截',
      '检测到异常登录地点，请联系管理员处理后再试。',
    ],
  ])(
    'refuses %s with a specific message and asks for a new captcha',
    async (_, prepare, changes, title, text) => {
      prepare();
      await solve();
      expect(await onLogin({ ...form, ...changes }, screen(), false)).toBe('stays');
      expect(said).toEqual([['error', title, text]]);
      expect(check.current()).toMatchObject({ drag: null, graphic: 'slider' });
      expect(await isNetLoggedIn()).toBe(false);
    },
  );

  it("keeps the solved captcha when the backend doesn't answer", async () => {
    await solve();
    company.faults.refuse('POST /api/v1/auth/login');
    await onLogin(form, screen(), false);
    expect(said).toEqual([['error', '登录失败', '网络请求失败，请检查后端服务是否已启动']]);
    expect(captchaPayload(check.current())).not.toBeNull();
  });

  it("doesn't sign in while a mandatory update is pending", async () => {
    let demanded = '';
    registerDialogListener(({ title = '', buttons }) => {
      demanded = title;
      buttons?.[0]?.onPress?.();
    });
    company.publishVersion({ version: '9.0.0', code: 900, force: true, apk: Buffer.from('apk') });
    await solve();
    expect(await onLogin(form, screen(), false)).toBe('stays');
    company.db.run('DELETE FROM app_versions');
    registerDialogListener(null);
    expect(demanded).toBe('发现新版本（强制更新）');
    expect(sent('login')).toEqual([]);
  });

  it.each([
    ['with a one-time password', '13900000012', '/network/change-password'],
    ['without a real name', '13900000011', '/network/realname'],
    ['as an administrator', '13900000002', '/network'],
  ])('opens the right screen after sign-in %s', async (_, phone, route) => {
    await solve();
    expect(await onLogin({ ...form, phone }, screen(), false)).toEqual({ route });
  });
});

describe('a session', () => {
  const user = { id: '1', phone: PHONE, nickname: '', role: 'admin' };

  it('requires a phone number and a token that can be stored', async () => {
    await expect(applySession({ data: user })).rejects.toThrow('请稍后重试');
    await expect(applySession({ data: { token: 'a', id: '1' } })).rejects.toThrow('请稍后重试');
    secureFaults.fail = () => true;
    await expect(applySession({ data: { ...user, token: 'a' } })).rejects.toThrow('请稍后重试');
    expect(storedEntries.has('currentUser')).toBe(false);
  });

  it('takes over nothing from the previous session', async () => {
    // The backend doesn't know these tokens.
    company.faults.refuse('GET /settings');
    await applySession({
      data: { ...user, token: 'a', refresh_token: 'b', session_expires_at: '2030-01-01' },
    });
    const answer = { token: 'c', user: { ...user, realName: null, displayName: '' } };
    expect(await applySession(answer as object)).toBe('/network');
    expect(await getNetRefreshToken()).toBe('');
    expect(storedEntries.has('net_session_expires_at')).toBe(false);
    expect(storedEntries.get('offline_username')).toBe('');
  });
});

describe('the captcha', () => {
  it.each([
    ['a slider that stopped short', drag(200)],
    ['a drag that took no time', drag(300, 0)],
  ])('fails with %s', async (_, answer) => {
    await solve(answer);
    await onLogin(form, screen(), false);
    expect(said).toEqual([['error', '登录失败', '图形验证未通过，请重试']]);
  });

  it('fails when an answer is sent again', async () => {
    await solve();
    const used = check.current();
    await onLogin(form, screen(), false);
    const replay = await company.with().post('/api/v1/auth/login', {
      phone: PHONE,
      password: form.password,
      ...captchaPayload(used),
    });
    expect(replay).toMatchObject({ status: 400, body: { code: 'CAPTCHA' } });
  });

  it('with SMS checks on, sends one code after the slider is solved and accepts it', async () => {
    company.setSetting('captcha', { sms: true });
    await check.loadCaptcha();
    await sendSms({ phone: '1390000' }, screen());
    await sendSms(form, screen());
    expect(said).toEqual([
      ['error', '手机号有误', '请先填写正确的手机号'],
      ['warning', '请先完成图形验证', '为防止验证码被滥用，需要先通过图形验证'],
    ]);
    await onLogin(form, screen(), true);
    expect(said.at(-1)?.[2]).toBe('请先完成图形验证并获取短信验证码');

    check.markLocalOk(drag());
    await Promise.all([sendSms(form, screen()), sendSms(form, screen())]);
    expect(sent('sms-code')).toHaveLength(1);
    expect(check.current()).toMatchObject({ smsSent: true, smsCountdown: 60 });
    check.typeSmsCode(` ${company.smsCode(PHONE)}`);
    expect(await onLogin(form, screen(), true)).toEqual({ route: '/network' });

    await solve();
    await sendSms(form, screen());
    expect(said.at(-1)).toEqual(['error', '获取验证码失败', '验证码发送过于频繁，请稍后再试']);
  });

  describe('on a page that stays open', () => {
    beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
    afterEach(() => void vi.useRealTimers());
    const MINUTE = 60_000;
    const pass = async (ms: number) => {
      vi.setSystemTime(Date.now() + ms);
      await check.renewWhenOld();
    };

    it('is renewed before it expires, but never during a drag', async () => {
      await check.loadCaptcha();
      await pass(4 * MINUTE);
      check.setDragged(true);
      await pass(MINUTE);
      expect(sent('captcha')).toHaveLength(1);
      check.setDragged(false);
      await pass(MINUTE);
      expect(sent('captcha')).toHaveLength(2);
      check.markLocalOk(drag());
      expect(await onLogin(form, screen(), false)).toEqual({ route: '/network' });
    });

    it('gives each requested SMS code its own five minutes', async () => {
      company.setSetting('captcha', { sms: true });
      await check.loadCaptcha();
      await pass(MINUTE);
      check.markLocalOk(drag());
      await pass(3 * MINUTE);
      await sendSms(form, screen());
      await pass(3 * MINUTE);
      await sendSms(form, screen());
      check.typeSmsCode(company.smsCode(PHONE)!);
      await pass(4 * MINUTE);
      expect(await onLogin(form, screen(), true)).toEqual({ route: '/network' });
      expect(said).toEqual([]);
    });
  });

  it('fails after three attempts to load, and recovers on a retry', async () => {
    company.faults.answer('GET /api/v1/auth/captcha', 500);
    await check.loadCaptcha();
    expect(sent('captcha')).toHaveLength(3);
    expect(check.current()).toMatchObject({ isLoading: false, failed: true, graphic: null, sms: false });
    await onLogin(form, screen(), true);
    expect(said[0]?.[2]).toBe('验证码加载失败，请先点上方「验证码加载失败，点此重试」');
    company.faults.clear();
    await check.loadCaptcha();
    expect(check.current()).toMatchObject({ failed: false, graphic: 'slider' });
  });

  it.each([
    [{}, { enabled: true, graphic: 'slider', sms: false }],
    [{ puzzle: true, slider: true }, { graphic: 'puzzle' }],
    [
      { slider: false, sms: true },
      { graphic: null, sms: true },
    ],
    [
      { enabled: false, slider: true, sms: true },
      { enabled: false, graphic: null, sms: false },
    ],
  ])('reads the configuration %j', (configuration, state) => {
    expect(check.applyCaptchaConfig(configuration)).toBe(true);
    expect(check.current()).toMatchObject(state);
  });
});

describe('registering', () => {
  const account = { phone: NEW_PHONE, password: 'Kunlun2026', confirm: 'Kunlun2026', realName: ' 赵云 ' };

  it('reports missing or invalid input one item at a time', async () => {
    storedEntries.delete('agreed_network');
    await check.loadCaptcha();
    for (const changes of [
      { password: '' },
      { password: 'Kunlun345678' },
      { confirm: 'x' },
      { realName: ' ' },
      {},
    ]) {
      await onRegister({ ...account, ...changes }, screen());
    }
    storedEntries.set('agreed_network', 'true');
    await onRegister(account, screen());
    expect(said.map(([, title, text]) => `${title}：${text}`)).toEqual([
      '提示：请输入手机号和密码',
      '密码不符合要求：密码不能包含本人手机号',
      '提示：两次输入的密码不一致',
      '提示：请输入真实姓名（用户名）',
      '请先同意协议：请阅读并勾选《用户协议与隐私政策》后再注册',
      '提示：请先完成图形验证',
    ]);
    expect(sent('register')).toEqual([]);
  });

  it('signs the new user in, unless an administrator has to approve them first', async () => {
    await solve();
    expect(await onRegister(account, screen())).toEqual({ route: '/network' });
    expect(said).toEqual([['success', '注册成功', '已自动登录，正在进入系统']]);
    expect(storedEntries.get('offline_username')).toBe('赵云');
    expect(secureEntries.has('net_saved_credential_v1')).toBe(false);

    company.setSetting('register_review', true);
    await solve();
    expect(await onRegister({ ...account, phone: '13712345679' }, screen())).toBe('review');
    expect(said.at(-1)).toEqual(['success', '注册成功', '注册成功，请等待管理员审核通过后再登录']);

    await solve();
    expect(await onRegister(account, screen())).toBe('stays');
    expect(said.at(-1)).toEqual(['error', '注册失败', '该手机号已注册']);
    expect(check.current().drag).toBeNull();
  });
});

it('forwards a forgotten-password request to the administrators', async () => {
  await check.loadCaptcha();
  const ask = (phone: string, realName: string) => submitForgot({ phone, realName }, screen());
  expect(await ask('1390000000', '王')).toBe(false);
  expect(await ask(PHONE, '王')).toBe(false);
  expect(await ask(PHONE, '王磊')).toBe(false);
  check.markLocalOk(drag());
  expect(await ask(PHONE, '王磊')).toBe(true);
  expect(said.map(([, title]) => title)).toEqual([
    '手机号有误',
    '请填写真实姓名',
    '请先完成图形验证',
    '已提交',
  ]);

  await solve(drag(1));
  expect(await ask(PHONE, '王磊')).toBe(false);
  expect(said.at(-1)).toEqual(['error', '提交失败', '图形验证未通过，请重试']);
  await eventually(() => expect(check.current().drag).toBeNull());

  company.setSetting('captcha', { enabled: false });
  await check.loadCaptcha();
  expect(await ask(PHONE, '王磊')).toBe(true);
  expect(sent('forgot-password').at(-1)).toEqual({ phone: PHONE, realName: '王磊', captchaTicket: '' });
});
