import { people } from '../../../server/company/seed/people';
import { expect, type Phone, test } from '../fixtures';
import { CACHE, SECOND_CACHE } from '../native/Disk';
import { jpeg, sizeOf } from '../native/pictures';

const CAMERA_VIEW = 'ViewManagerAdapter_ExpoCamera';

async function takePhoto(phone: Phone) {
  await phone.sees('详细地址: ');
  expect(phone.countNative(CAMERA_VIEW)).toBe(1);
  await phone.press('快门');
  await phone.sees('照片预览');
  expect(phone.countNative(CAMERA_VIEW)).toBe(0);
}

test('offline: opens the camera automatically, watermarks photos and links one to a customer', async ({
  phone,
  openApp,
}) => {
  const customers = [{ id: 'local_1', shop_sign_name: '天山超市' }];
  await openApp({
    edition: 'offline',
    signedInAs: people.wangLei,
    customers,
    entries: { camera_auto_open: 'true' },
  });
  await takePhoto(phone);
  expect(phone.pictures.captured).toMatchObject([
    { text: expect.stringMatching(/所属地区.*详细地址.*时间/s) },
  ]);
  await phone.until(() => phone.shared.files.length === 1);
  expect(sizeOf(phone.shared.files[0]!.buffer)).toEqual({ width: 1080, height: 1440 });
  const made = [`${CACHE}Camera`, `${SECOND_CACHE}ViewShot`, CACHE];
  expect(made.flatMap((folder) => phone.disk.list(folder)).filter((uri) => phone.disk.isFile(uri))).toEqual(
    [],
  );

  await phone.press('继续拍照');
  await takePhoto(phone);
  await phone.press('查看记录');
  await phone.sees('拍照记录 (2)');
  expect(phone.images().filter((uri) => uri.endsWith('_wm.jpg') && phone.disk.isFile(uri))).toHaveLength(2);
  await phone.press('绑定客户');
  await phone.press('天山超市');
  await phone.confirms('确定将这张照片绑定到「天山超市」吗？');
  await phone.confirms('已按拍摄日补一条拜访记录');

  await phone.press('查看照片');
  await phone.back();
  await phone.pressLong('查看照片');
  await phone.press('保存到手机相册');
  await phone.confirms('照片已保存到相册');
  await phone.press('已绑定：天山超市');
  await phone.sees('现场照片（拍照记录绑定）');
});

test('network: retries a failed photo upload automatically, exactly once', async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.sees('客户列表');
  await phone.open('/camera');
  phone.allowInLog(/photoStorage/);
  company.faults.refuse('POST /api/v1/upload/image');
  await takePhoto(phone);
  await phone.press('查看记录');
  await phone.press('查看 / 重试');
  await phone.sees('失败原因：');

  phone.network.set(false);
  await phone.wait(70_000);
  company.faults.clear();
  const uploads = () => company.requests.filter(({ path }) => path === '/api/v1/upload/image').length;
  const before = uploads();
  phone.network.set(true);
  await phone.sees('成功上传 1 张');
  await phone.wait(600_000);
  expect(uploads()).toBe(before + 1);
  await phone.back();
  await phone.seesNo('上传失败');
});

test('network: deletes an unsent photo offline, and its backend record after a restart', async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.sees('客户列表');
  await phone.open('/camera');
  phone.allowInLog(/photoStorage|pendingCustomerSync|网络/);
  company.db.run('DELETE FROM photo_records');
  const records = () => company.db.count('photo_records', { sql: '1', values: [] });
  company.faults.refuse('POST /api/v1/upload/image');
  await takePhoto(phone);
  await phone.press('查看记录');
  await phone.sees('拍照记录 (1)');
  await phone.until(() => records() === 1);
  phone.network.set(false);
  await phone.press('删除');
  await phone.confirms('确定要删除这条拍照记录吗？');
  await phone.sees('拍照记录 (0)');
  await phone.seesNo('删除失败');
  await phone.start();
  phone.network.set(true);
  await phone.until(() => records() === 0);
});

test("shows an error at the shutter when the camera can't start", async ({ phone, openApp }) => {
  phone.camera.isBroken = true;
  phone.allowInLog(/could not be started/);
  await openApp({ edition: 'offline', signedInAs: people.wangLei, entries: { camera_auto_open: 'true' } });
  await phone.press('快门');
  await phone.confirms('未能获取照片');
});

test('reports a full phone when taking a photo, and works again once there is room', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei, entries: { camera_auto_open: 'true' } });
  await phone.sees('详细地址: ');
  phone.allowInLog(/./);
  phone.disk.room = 0;
  await phone.press('快门');
  await phone.confirms('手机存储空间不足，请清理后重拍');
  phone.disk.room = Infinity;
  await takePhoto(phone);
});

test('uploads a large photo in its original size when there is no room to shrink it', async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei, at: '/customer-create' });
  await phone.type('门头对外名称', '昆仑饭店');
  await phone.choose('经营类型', '酒店');
  await phone.choose('拜访类型', '实地拜访');
  await phone.type('月预估用电量（万度）', '12.5');
  await phone.press('后天');
  await phone.press('领导不在，改天再过来');
  const buffer = Buffer.concat([jpeg({ width: 3000, height: 4000 }), Buffer.alloc(500_000)]);
  phone.pickers.willPick({ name: 'a.jpg', mimeType: 'image/jpeg', buffer });
  await phone.press('添加照片');
  await phone.press('从相册选择');
  phone.allowInLog(/./);
  phone.disk.room = 2_000;
  await phone.press('保存');
  await phone.confirms('客户已保存');
  const { data } = await company
    .as(people.wangLei)
    .get(`/api/v1/customers?keyword=${encodeURIComponent('昆仑饭店')}`);
  const sent = await fetch(new URL(data.list[0].sitePhotos[0], company.url));
  expect((await sent.arrayBuffer()).byteLength).toBe(buffer.length);
});
