import { DEFAULT_PASSWORD, people } from '../../../server/company/seed/people';
import { ENTRANCES, ROUTES, TOURS } from '../../routes';
import { expect, type Phone, picture, test } from '../fixtures';

/**
 * Several users share one phone, one after another. Whatever a user enters contains a word that is only theirs,
 * so that the test can search for it later.
 */

const MINUTE = 60_000;
const OWNER = '13800000001';
/**
 * The words of the offline edition's user and of two accounts; the last marks what the first account enters
 * without a network.
 */
const [ALTAI, BOGDA, TIANCHI, PAMIR] = ['阿尔泰', '博格达', '天池', '帕米尔'];

async function addPhoto(phone: Phone) {
  phone.pickers.willPick(picture('门头.png'));
  await phone.press('添加照片');
  await phone.press('从相册选择');
}

async function addCustomer(phone: Phone, name: string) {
  await phone.open('/customer-create');
  await phone.type('门头对外名称', name);
  await phone.choose('经营类型', '酒店');
  await phone.type('详细地址', '喀什地区疏勒县人民东路12号');
  await phone.choose('拜访类型', '实地拜访');
  await phone.type('月预估用电量（万度）', '12.5');
  await phone.press('明天');
  await phone.press('领导不在，改天再过来');
  await addPhoto(phone);
  await phone.press('保存');
  await phone.confirms('客户已保存');
}

async function addDraft(phone: Phone, name: string) {
  await phone.open('/customer-create');
  await phone.type('门头对外名称', name);
  await addPhoto(phone);
  await phone.press('暂存');
  await phone.seesNo('新建客户');
}

async function addLead(phone: Phone, name: string) {
  await phone.open('/outcall-list');
  await phone.press('新建');
  await phone.type('客户名称', name);
  await phone.type('手机号', '13700137000');
  await phone.press('保存');
  await phone.confirms('线索客户已创建');
  await phone.press(name);
  await phone.press('添加跟进记录');
  await phone.press('已打电话联系');
  await phone.type('跟进内容', `${name}年底到期`);
  await phone.press('保存');
  await phone.confirms('跟进记录已添加');
}

async function addReminder(phone: Phone, text: string, customer: string) {
  await phone.open('/reminders');
  await phone.press('新建');
  await phone.type('提醒内容', text);
  // The app suggests a time one hour from now. Late in the evening that is just after midnight, which would
  // soon have passed even on the next day.
  phone.pickers.willPickMoment(new Date(phone.now + 48 * 60 * MINUTE));
  await phone.press(/^预约日期 /);
  await phone.press('点击选择客户');
  await phone.press(customer);
  await phone.press('保存');
  await phone.seesNo('新建预约提醒');
}

async function addTrip(phone: Phone, driver: string) {
  await phone.open('/fuel-cost');
  await phone.press('添加行车记录');
  await phone.press('添加驾驶员');
  await phone.type('驾驶员姓名', driver);
  await phone.press('添加驾驶员');
  await phone.seesNo('驾驶员姓名');
  await phone.type('行驶里程 (km)', '300');
  await phone.press('添加记录');
  await phone.confirms('记录已保存');
}

async function takePhoto(phone: Phone) {
  await phone.open('/camera');
  await phone.press('快门');
  await phone.sees('照片预览');
}

async function work(phone: Phone, word: string) {
  await addCustomer(phone, `${word}酒店`);
  await addLead(phone, `${word}汽修厂`);
  await addDraft(phone, `${word}茶馆`);
  await addReminder(phone, `${word}报价单`, `${word}酒店`);
  await addTrip(phone, word);
  await takePhoto(phone);
}

async function signIn(phone: Phone, account: string) {
  await phone.type('请输入手机号', account);
  await phone.type('请输入密码', DEFAULT_PASSWORD);
  await phone.drag('slider-handle', { x: 400 });
  await phone.sees('客户列表');
}

async function signOut(phone: Phone) {
  await phone.open('/network/profile');
  await phone.press('退出登录');
  await phone.press('确认退出');
  await phone.sees('请按住滑块拖动到最右侧验证');
}

/** Returns all texts on the edition's screens and in scheduled notifications with one of these words. */
async function findWords(phone: Phone, edition: 'offline' | 'network', words: string[]): Promise<string[]> {
  const holdsOne = (text: string) => words.some((word) => text.includes(word));
  const found = [...phone.notifications.scheduled.values()]
    .map(({ title, body }) => title + body)
    .filter(holdsOne);
  const { has } = TOURS.find((tour) => tour.edition === edition)!;
  for (const route of ROUTES.filter((one) => has(one) && !ENTRANCES.includes(one))) {
    await phone.open(route);
    await phone.wait(1_500);
    found.push(...phone.texts().flatMap((text) => (holdsOne(text) ? `${route}: ${text}` : [])));
    await phone.back();
  }
  return found;
}

test("keeps one user's data, reminders and uploads apart from the next user's", async ({
  phone,
  openApp,
  company,
}) => {
  for (const table of [
    'photo_records',
    'customer_timeline',
    'customer_files',
    'reminders',
    'leads',
    'customers',
  ])
    company.db.run(`DELETE FROM ${table}`);
  await openApp({
    edition: 'offline',
    signedInAs: OWNER,
    entries: { agreed_network: 'true', offline_realname_map: JSON.stringify({ [OWNER]: '王磊' }) },
  });
  await work(phone, ALTAI);

  await phone.open('/offline-login');
  await phone.press('使用网络版本 →');
  // The account's own reminders can't be loaded, so the scheduled notifications can't be matched with them.
  company.faults.refuse('GET /api/v1/reminders');
  phone.allowInLog(/./);
  await signIn(phone, people.wangLei);
  expect(await findWords(phone, 'network', [ALTAI])).toEqual([]);
  company.faults.clear();
  await work(phone, BOGDA);
  company.faults.refuse(/./);
  phone.network.set(false);
  await addCustomer(phone, `${PAMIR}酒店`);
  await addLead(phone, `${PAMIR}汽修厂`);
  await takePhoto(phone);
  await signOut(phone);
  company.faults.clear();
  phone.network.set(true);

  const before = company.requests.length;
  await signIn(phone, people.sunTao);
  expect(await findWords(phone, 'network', [ALTAI, BOGDA, PAMIR])).toEqual([]);
  await phone.open('/photo-records');
  await phone.sees('拍照记录 (0)');
  await phone.start();
  await phone.wait(15 * MINUTE);
  const isOfOthers = ({ path, body }: { path: string; body: unknown }) =>
    path.includes('upload') || [ALTAI, BOGDA, PAMIR].some((word) => JSON.stringify(body).includes(word));
  expect(company.requests.slice(before).filter(isOfOthers)).toEqual([]);
  await addDraft(phone, `${TIANCHI}茶馆`);
  await signOut(phone);

  await phone.press('使用离线版本 →');
  await phone.type('请输入手机号', OWNER);
  await phone.press('登录');
  await phone.sees(`${ALTAI}酒店`);
  await phone.sees(`${ALTAI}茶馆`);
  expect(await findWords(phone, 'offline', [BOGDA, TIANCHI, PAMIR])).toEqual([]);
  expect([...phone.notifications.scheduled.values()]).toMatchObject([{ title: `预约提醒: ${ALTAI}酒店` }]);
  await phone.open('/offline-login');
  await phone.press('更换手机号');
  await phone.press('确认更换');
  await phone.confirms('数据已清空');
  await phone.press('使用网络版本 →');

  await signIn(phone, people.wangLei);
  await phone.wait(5 * MINUTE);
  await phone.press(`${BOGDA}茶馆`);
  await phone.until(() => phone.images().some((uri) => phone.disk.isFile(uri)));
  const caller = company.as(people.wangLei);
  const onBackend = async (path: string) => (await caller.get(`/api/v1/${path}`)).data.list;
  expect(await onBackend('customers')).toMatchObject(
    [PAMIR, BOGDA].map((word) => ({ shopSignName: `${word}酒店`, sitePhotos: [expect.any(String)] })),
  );
  expect(await onBackend('leads')).toMatchObject(
    [PAMIR, BOGDA].map((word) => ({ lastNote: `${word}汽修厂年底到期` })),
  );
  expect(company.db.all('SELECT user_id FROM photo_records')).toEqual(
    Array(2).fill({ user_id: people.wangLei }),
  );
});
