import type { Locator, Page } from '@playwright/test';

import { DEFAULT_PASSWORD, people } from '../server/company/seed/people';
import { expect, expectMessage, press, test, touchDown } from './fixtures';

const NEW_PASSWORD = 'Kunlun2026';

const phoneField = (page: Page) => page.getByPlaceholder('请输入手机号');
const passwordField = (page: Page) => page.getByPlaceholder('请输入密码');
const tabs = (page: Page) => page.getByRole('tab');

/** Drags the handle at the left end of a view, at the speed of a human. */
async function drag(page: Page, view: Locator, distance: number, durationMs = 400) {
  const { x, y, height } = (await view.boundingBox())!;
  const [from, level] = [x + 20, y + height / 2];
  const finger = await touchDown(page, { x: from, y: level });
  await finger.moveTo({ x: from + distance / 2, y: level });
  await page.waitForTimeout(durationMs);
  await finger.moveTo({ x: from + distance, y: level });
  await finger.lift();
}

const slide = (page: Page) => drag(page, page.getByTestId('slider-handle'), 400, 0);

async function type(page: Page, phone: string, password: string) {
  await phoneField(page).fill(phone);
  await passwordField(page).fill(password);
}

test('signs in with the slider, and next time fills in the password by fingerprint', async ({
  page,
  openApp,
  shot,
}) => {
  await openApp({ at: '/network-login' });
  await type(page, people.wangLei, 'wrong-password');
  await shot('sign-in');
  await slide(page);
  await shot('sign-in-refused');
  await expectMessage(page, '手机号或密码错误');
  await passwordField(page).fill(DEFAULT_PASSWORD);
  await slide(page);
  await expect(tabs(page)).toHaveCount(3);

  await openApp({ at: '/network-login' });
  await expect(phoneField(page)).toHaveValue(people.wangLei);
  await page.evaluate(() => globalThis.__device.biometrics.answer('cancel'));
  await page.getByText('指纹/锁屏解锁').tap();
  await expectMessage(page, '未能通过身份验证，密码未填充，请手动输入。');
  await page.evaluate(() => globalThis.__device.biometrics.answer('pass'));
  await phoneField(page).fill(people.liNa);
  await page.getByText('指纹/锁屏解锁').tap();
  await expectMessage(page, `已填入本机保存的账号 ${people.wangLei}`);
  await expect(passwordField(page)).toHaveValue(DEFAULT_PASSWORD);
  await shot('sign-in-filled');
  await press(page, '登 录');
  await expectMessage(page, '请先完成图形验证');
  await slide(page);
  await expect(tabs(page)).toHaveCount(3);
});

test('signs in with the puzzle, but not after a drag that is too fast or misses the gap', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  company.setSetting('captcha', { puzzle: true });
  await openApp({ at: '/network-login' });
  await type(page, people.wangLei, DEFAULT_PASSWORD);
  const puzzle = page.getByTestId('puzzle');
  await expect(puzzle).toBeVisible();
  await shot('sign-in-puzzle');
  const gap = async () => {
    const { width } = (await puzzle.boundingBox())!;
    const check = company.db.one<{ gap: number }>('SELECT gap FROM human_checks ORDER BY rowid DESC')!;
    return (check.gap * width) / 320;
  };
  // However slow the machine is, this drag takes no time.
  await page.evaluate(() => {
    const [clock, moment] = [Date.now, Date.now()];
    Date.now = () => moment;
    addEventListener('touchend', () => setTimeout(() => (Date.now = clock)), { once: true });
  });
  await drag(page, puzzle, await gap(), 0);
  await expectMessage(page, '拖动太快');
  await drag(page, puzzle, (await gap()) - 30);
  await expectMessage(page, '图形验证未通过，请重试');
  await drag(page, puzzle, await gap());
  await expect(tabs(page)).toHaveCount(3);
});

test('signs in with an SMS code', async ({ page, openApp, company, shot }) => {
  company.setSetting('captcha', { sms: true });
  await openApp({ at: '/network-login' });
  await type(page, people.wangLei, DEFAULT_PASSWORD);
  await expect(page.getByRole('button', { name: '获取验证码' })).toBeDisabled();
  await slide(page);
  await expectMessage(page, '可直接登录，或获取短信验证码');
  await press(page, '获取验证码');
  await expect(page.getByRole('button', { name: /^5\ds$/ })).toBeDisabled();
  await page.getByPlaceholder('请输入短信验证码').fill(company.smsCode(people.wangLei)!);
  await shot('sign-in-sms');
  await press(page, '登 录');
  await expect(tabs(page)).toHaveCount(3);
});

test('a newly registered account signs in once it is approved', async ({ page, openApp, company, shot }) => {
  const phone = '13712345678';
  company.setSetting('register_review', true);
  await openApp({ at: '/network-login' });
  // The links move down when the slider comes.
  await expect(page.getByTestId('slider-handle')).toBeVisible();
  await page.getByText('去注册').tap();
  await type(page, phone, 'Kunlun');
  await expect(page.getByText('密码至少 8 位（当前 6 位）')).toBeVisible();
  await passwordField(page).fill(NEW_PASSWORD);
  await page.getByPlaceholder('请再次输入密码').fill(NEW_PASSWORD);
  await page.getByPlaceholder('请输入真实姓名').fill('赵云');
  await shot('register');
  await page.evaluate(() => globalThis.__device.keyboard.show(300));
  await shot('register-keyboard');
  await page.evaluate(() => globalThis.__device.keyboard.hide());
  await slide(page);
  await expectMessage(page, '请等待管理员审核通过后再登录');
  await expect(page.getByText('忘记密码？')).toBeVisible();

  company.reviewAccount(phone, true);
  await slide(page);
  await expect(tabs(page)).toHaveCount(3);
});

test('resets a forgotten password, then asks for a new one and the real name', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  await openApp({ at: '/network-login' });
  await phoneField(page).fill(people.newcomer);
  await page.getByText('忘记密码？').tap();
  const dialog = page.getByRole('dialog', { name: '忘记密码' });
  await expect(dialog.getByPlaceholder('请输入手机号')).toHaveValue(people.newcomer);
  await dialog.getByPlaceholder('请输入本人真实姓名').fill('周杰');
  await drag(page, dialog.getByTestId('slider-handle'), 400, 0);
  await expectMessage(page, '请填写手机号与真实姓名后提交申请');
  await shot('forgot-password');
  await press(page, '提交申请');
  await expectMessage(page, '已收到申请');
  await expect(dialog).toHaveCount(0);

  const oneTime = await company.resetPassword(people.newcomer);
  await passwordField(page).fill(oneTime);
  await press(page, '登 录');
  await expect(page.getByText('请先修改密码')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.getByPlaceholder('请输入原密码').fill(oneTime);
  await page.getByPlaceholder('请输入新密码').fill(NEW_PASSWORD);
  await shot('change-password-forced');
  await press(page, '确认修改');
  await expect(page.getByText('两次输入的新密码不一致')).toBeVisible();
  await page.getByPlaceholder('请再次输入新密码').fill(NEW_PASSWORD);
  // A button ignores a second press right after the first.
  await page.waitForTimeout(200);
  await press(page, '确认修改');

  await expect(page.getByText('实名认证')).toBeVisible();
  await page.getByPlaceholder('请输入您的真实姓名').fill('周');
  await press(page, '提交并进入');
  await expectMessage(page, '请输入真实姓名（至少 2 个字）');
  await page.getByPlaceholder('请输入您的真实姓名').fill('周杰');
  await shot('real-name');
  await press(page, '提交并进入');
  await expectMessage(page, '实名信息已保存');
  await expect(page).toHaveURL(/\/network\/profile/);
  await expect(tabs(page)).toHaveCount(3);
});

test('signs in to the offline edition, and stays signed in when switching editions', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  await openApp({ at: '/network-login' });
  await page.getByText('使用离线版本 →').tap();
  const agree = page.getByRole('button', { name: '同意并继续' });
  await expect(page.getByRole('button', { name: '请阅读至底部' })).toBeDisabled();
  await shot('agreement-dialog');
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, 20_000);
  await agree.tap();
  await phoneField(page).fill('13800000001');
  await shot('offline-sign-in');
  await press(page, '登录');
  await page.getByPlaceholder('请输入真实姓名（如：张三）').fill('张三');
  await shot('offline-real-name');
  await press(page, '确认');
  await expect(tabs(page)).toHaveCount(3);
  await expect
    .poll(() => company.db.one('SELECT username, result FROM offline_sign_ins ORDER BY received_at DESC'))
    .toEqual({ username: '13800000001', result: 'success' });

  await page.goto('/offline-login');
  await page.getByText('使用网络版本 →').tap();
  await expect(page.getByText('网络版本 · 数据云端同步')).toBeVisible();
  await page.getByText('使用离线版本 →').tap();
  await expect(tabs(page)).toHaveCount(3);
});

test('the sign-in screen announces a newer version and opens its download', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  company.publishVersion({
    version: '9.0.0',
    code: 900,
    notes: '地图更快，列表更清楚',
    apk: Buffer.alloc(1000),
  });
  await openApp({ at: '/network-login' });
  await expect(page.getByText('（发现新版本 9.0.0）')).toBeVisible();
  await shot('update-tip');
  await page.getByRole('button', { name: '🔄 发现新版本 9.0.0：地图更快，列表更清楚 去下载 ›' }).tap();
  await expect
    .poll(() => page.evaluate(() => globalThis.__device.linking.opened))
    .toEqual([expect.stringContaining(`${company.url}/uploads/`)]);
});

test('changing the phone number wipes the offline data', async ({ page, openApp, shot }) => {
  await openApp({
    edition: 'offline',
    signedInAs: '13800000001',
    entries: { local_customers: '[{"id":"local_1","shop_sign_name":"昆仑酒店"}]', pending_lead_ops: '[]' },
    at: '/offline-login',
  });
  await press(page, '更换手机号');
  await expect(page.getByText('清空提醒、预约和消息')).toBeVisible();
  await shot('change-phone');
  await press(page, '确认更换');
  await expectMessage(page, '数据已清空，请使用新手机号登录');
  const stored = (key: string) => page.evaluate((name) => globalThis.__device.session.read(name), key);
  expect(await stored('local_customers')).toBe('[]');
  expect(await stored('pending_lead_ops')).toBe('[]');
  for (const key of ['isLoggedIn', 'userPhone', 'offline_username']) expect(await stored(key)).toBeNull();

  await phoneField(page).fill('13800000002');
  await press(page, '登录');
  await expect(page.getByText('设置实名')).toBeVisible();
});
