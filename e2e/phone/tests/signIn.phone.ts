import { DEFAULT_PASSWORD, people } from '../../../server/company/seed/people';
import { expect, type Phone, test } from '../fixtures';

const MINUTE = 60_000;

async function fillIn(phone: Phone) {
  await phone.type('请输入手机号', people.wangLei);
  await phone.type('请输入密码', DEFAULT_PASSWORD);
}

test('signs in with the slider after the screen was open for six minutes', async ({ phone, openApp }) => {
  await openApp({ edition: 'network' });
  await fillIn(phone);
  await phone.wait(6 * MINUTE);
  await phone.drag('slider-handle', { x: 400 });
  await phone.sees('客户列表');
});

test("an SMS code's validity starts when it is requested, not when the screen was opened", async ({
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

test('signing out announces pending uploads, which continue after the next sign-in', async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.sees('客户列表');
  company.faults.refuse(/./);
  phone.network.set(false);
  phone.allowInLog(/./);
  await phone.open('/camera');
  await phone.press('快门');
  await phone.sees('照片预览');
  await phone.open('/customer-create');
  await phone.type('门头对外名称', '昆仑饭店');
  await phone.choose('经营类型', '酒店');
  await phone.type('详细地址', '喀什地区疏勒县人民东路12号');
  await phone.choose('拜访类型', '实地拜访');
  await phone.type('月预估用电量（万度）', '12.5');
  await phone.press('后天');
  await phone.press('领导不在，改天再过来');
  await phone.press('保存');
  await phone.confirms('已保存在手机上，稍后自动上传');

  const line = '还有 2 项内容未上传，会保留在这部手机上，下次您在这里登录后继续上传。';
  await phone.open('/network/account');
  await phone.press('退出登录');
  await phone.sees(line);
  await phone.press('取消');
  await phone.open('/network/profile');
  await phone.press('退出登录');
  await phone.sees(line);
  await phone.press('确认退出');
  await phone.sees('请按住滑块拖动到最右侧验证');
  // A link from another app.
  await phone.open('/customer');
  await phone.seesNo('昆仑饭店');
  company.faults.clear();
  phone.network.set(true);
  await phone.start();
  await fillIn(phone);
  await phone.drag('slider-handle', { x: 400 });
  await phone.sees('客户列表');
  await phone.wait(60_000);
  const caller = company.as(people.wangLei);
  expect(
    (await caller.get(`/api/v1/customers?keyword=${encodeURIComponent('昆仑饭店')}`)).data.list,
  ).toHaveLength(1);
});
