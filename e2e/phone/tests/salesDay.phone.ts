import { DEFAULT_PASSWORD, people } from '../../../server/company/seed/people';
import { expect, pdf, type Phone, picture, test } from '../fixtures';

const HOTEL = '天山国际大酒店';
const CONTRACT = pdf('购售电合同.pdf');

async function signIn(phone: Phone, edition: 'offline' | 'network') {
  await phone.type('请输入手机号', people.wangLei);
  if (edition === 'offline') {
    await phone.press('登录');
    await phone.type('请输入真实姓名（如：张三）', '王磊');
    await phone.press('确认');
  } else {
    await phone.type('请输入密码', DEFAULT_PASSWORD);
    await phone.drag('slider-handle', { x: 400 });
  }
  await phone.sees('客户列表');
}

async function saveHotel(phone: Phone) {
  await phone.press('添加客户');
  await phone.type('门头对外名称', HOTEL);
  await phone.choose('经营类型', '酒店');
  await phone.type('详细地址', '喀什地区疏勒县人民东路12号');
  await phone.choose('拜访类型', '实地拜访');
  await phone.type('月预估用电量（万度）', '12.5');
  await phone.press('后天');
  await phone.press('领导不在，改天再过来');
  phone.pickers.willPick(picture('门头.png'));
  await phone.press('添加照片');
  await phone.press('从相册选择');
  phone.pickers.willPick(CONTRACT);
  await phone.press('添加');
  await phone.press('从文件管理选择');
  await phone.press('保存');
  await phone.confirms('客户已保存，并同步到系统日历');
}

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: keeps a customer with a photo, a PDF and a visit after a restart`, async ({
    phone,
    openApp,
    company,
  }) => {
    await openApp({ edition });
    await signIn(phone, edition);
    await saveHotel(phone);

    await phone.press(HOTEL);
    await phone.press('拜访');
    await phone.press('明天');
    await phone.type(/^请输入拜访内容/, '看了配电房');
    await phone.press('保存');
    await phone.sees('看了配电房');
    // The event was moved to the new day instead of being added again, because its id had been stored.
    expect([...phone.calendar.values()]).toMatchObject([{ title: expect.stringContaining(HOTEL) }]);

    await phone.start();
    await phone.press(HOTEL);
    await phone.sees(CONTRACT.name);
    await phone.sees('看了配电房');
    const [photo = ''] = phone.images();
    if (edition === 'offline') {
      expect(phone.disk.isFile(photo)).toBe(true);
    } else {
      const { data } = await company
        .as(people.wangLei)
        .get(`/api/v1/customers?keyword=${encodeURIComponent(HOTEL)}`);
      expect(data.list).toMatchObject([{ sitePhotos: [expect.stringContaining('/uploads/')] }]);
      expect((await fetch(photo)).status).toBe(200);
    }

    await phone.press(CONTRACT.name);
    await phone.press('打开 PDF');
    await phone.until(() => phone.links.opened.some((link) => /^content:.*\.pdf$/.test(link)));
    expect(phone.shared.files).toEqual([]);
    phone.links.hasReader = false;
    await phone.press('打开 PDF');
    await phone.until(() => phone.shared.files.length === 1);
    expect(phone.shared.files).toMatchObject([{ buffer: CONTRACT.buffer }]);
  });
}

test('offline: changes the phone number on a phone without stored files', async ({ phone, openApp }) => {
  await openApp({ edition: 'offline', customers: [{ id: 'local_1', shop_sign_name: HOTEL }] });
  await phone.press('更换手机号');
  await phone.press('确认更换');
  await phone.confirms('数据已清空');
  await signIn(phone, 'offline');
  await phone.sees('暂无客户数据');
});
