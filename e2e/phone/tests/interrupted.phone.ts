import { customerId } from '../../../server/company/seed/customers';
import { people } from '../../../server/company/seed/people';
import { expect, picture, test } from '../fixtures';

test('restores an unsaved visit and an unsaved customer after Android ends the app', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  const openVisit = () => phone.open('/customer-followup', { id: customerId(0) });
  await openVisit();
  await phone.type(/^请输入拜访内容/, '看了配电房');
  phone.pickers.lastingMs = 60_000;
  phone.pickers.willPick(picture('电表.png'));
  await phone.press('拍照或从相册选择');
  await phone.press('拍照');
  await phone.wait(40_000);
  await phone.start();
  phone.pickers.lastingMs = 0;
  await openVisit();
  await phone.sees('看了配电房');
  expect(phone.images()).toEqual([expect.stringMatching(/^data:image/)]);
  await phone.press('明天');
  await phone.press('保存');
  await phone.sees('拜访记录已保存');

  await phone.open('/customer-create');
  await phone.type('门头对外名称', '昆仑饭店');
  phone.pickers.willPick(picture('门头.png'));
  await phone.press('添加照片');
  await phone.press('从相册选择');
  await phone.until(() => phone.images().length === 1);
  phone.system.toBackground();
  await phone.wait(5_000);
  await phone.start();
  await phone.open('/customer-create');
  await phone.sees('昆仑饭店');
  // Waits until the clean-up of unused files has run.
  await phone.wait(60_000);
  expect(phone.images().map((uri) => phone.disk.isFile(uri))).toEqual([true]);
});

test("restores a visit interrupted in the camera without another customer's photo", async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  const openVisit = (index: number) => phone.open('/customer-followup', { id: customerId(index) });
  const openCamera = async () => {
    await phone.press('拍照或从相册选择');
    await phone.press('拍照');
  };
  await openVisit(0);
  await phone.type(/^请输入拜访内容/, '看了配电房');
  phone.pickers.lastingMs = 60_000;
  await openCamera();
  await phone.wait(40_000);
  await phone.start();

  phone.pickers.lastingMs = 1_000;
  await openVisit(1);
  phone.pickers.willPick(picture('电表.png'));
  await openCamera();
  await phone.until(() => phone.images().length === 1);
  await phone.start();

  await openVisit(0);
  await phone.sees('看了配电房');
  await phone.wait(5_000);
  expect(phone.images()).toEqual([]);
});
