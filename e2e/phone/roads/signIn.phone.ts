import { DEFAULT_PASSWORD, people } from '../../../server/company/seed/people';
import { type Phone, test } from '../fixtures';

const MINUTE = 60_000;

async function fillIn(phone: Phone) {
  await phone.type('请输入手机号', people.wangLei);
  await phone.type('请输入密码', DEFAULT_PASSWORD);
}

test('a slider drawn after six minutes signs in', async ({ phone, openApp }) => {
  await openApp({ edition: 'network' });
  await fillIn(phone);
  await phone.wait(6 * MINUTE);
  await phone.drag('slider-handle', { x: 400 });
  await phone.sees('客户列表');
});

test('an SMS code asked for after four minutes counts for its own five', async ({
  phone,
  openApp,
  company,
}) => {
  company.setSetting('captcha', { sms: true });
  await openApp({ edition: 'network' });
  await fillIn(phone);
  await phone.wait(4 * MINUTE);
  await phone.drag('slider-handle', { x: 400 });
  await phone.confirms('可直接登录，或获取短信验证码');
  await phone.press('获取验证码');
  await phone.wait(4 * MINUTE);
  await phone.type('请输入短信验证码', company.smsCode(people.wangLei)!);
  await phone.press('登 录');
  await phone.sees('客户列表');
});
