import { people } from '../../../server/company/seed/people';
import { expect, picture, test } from '../fixtures';

const MINUTE = 60_000;

test('locks on every return, except from a short permission question or photo picker', async ({
  phone,
  openApp,
  company,
}) => {
  company.setSetting('app_lock_enabled', true);
  company.setSetting('app_lock_require_on_open', true);
  Object.assign(phone.permissions, { camera: 'undetermined', photos: 'undetermined' });
  phone.system.fingerprint = 'accepted';
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  phone.system.fingerprint = 'cancelled';
  const staysOpen = async () => {
    await phone.wait(1_000);
    expect(phone.texts()).not.toContain('已锁定');
  };
  const passes = async () => {
    await phone.sees('已锁定');
    phone.system.fingerprint = 'accepted';
    await phone.press('指纹验证');
    await phone.seesNo('已锁定');
    phone.system.fingerprint = 'cancelled';
  };

  await phone.press('添加');
  for (const source of ['现场拍照', '从相册选择']) {
    phone.pickers.willPick(picture('a.png'));
    await phone.press('添加照片');
    await phone.press(source);
    await staysOpen();
  }
  phone.system.toBackground();
  await phone.wait(1_000);
  phone.system.toForeground();
  await passes();

  phone.pickers.lastingMs = 5 * MINUTE;
  phone.pickers.willPick(picture('b.png'));
  await phone.press('添加照片');
  await phone.press('从相册选择');
  await phone.wait(5 * MINUTE);
  await passes();
  expect(phone.images()).toHaveLength(3);
});

test('the fingerprint prompt can be repeated after it was dropped by leaving the app', async ({
  phone,
  openApp,
  company,
}) => {
  company.setSetting('app_lock_enabled', true);
  phone.system.fingerprint = 'accepted';
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.seesNo('已锁定');

  phone.system.toBackground();
  await phone.wait(5 * MINUTE);
  phone.system.toForeground();
  await phone.wait(100);
  phone.system.toBackground();
  await phone.sees('验证中…');
  phone.system.toForeground();
  await phone.sees('已锁定');
  await phone.press('指纹验证');
  await phone.seesNo('已锁定');
});
