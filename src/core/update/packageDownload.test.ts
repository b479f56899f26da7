import { beforeEach, expect, it } from 'vitest';

import { BASE } from '@/core/backend/apiClient';
import { companyForTests, eventually } from '@/core/testing';
import { installAppUpdater, packageInstaller } from '@/platform/appUpdater/index.node';
import { documentFolder, fileInfo, listFolder, writeText } from '@/platform/fileSystem/index.node';

import { checkAppUpdate } from './appUpdate';
import {
  apkFilePath,
  clearCachedApk,
  downloadAndInstallApk,
  getCachedApkMeta,
  installCachedApk,
  startInAppUpdate,
  urlHash,
} from './packageDownload';
import { getUpdateProgress } from './updateProgress';

const company = await companyForTests({ seed: false });
const PACKAGE = 'GET /uploads/';
const downloads = () => company.requests.filter(({ path }) => path.startsWith('/uploads/')).length;

let apkUrl: string;
const SIZE = 300_000;

beforeEach(async () => {
  company.publishVersion({ version: '2.0.0', code: 200, apk: Buffer.alloc(SIZE, 7) });
  ({ apkUrl } = await checkAppUpdate());
  company.requests.length = 0;
});

const contentUri = () => apkFilePath('2.0.0', BASE + apkUrl).replace('file:///', 'content://files/');

it('builds a safe file name from version and address', () => {
  expect(urlHash('abc')).toBe('22ci');
  expect(apkFilePath('../1.2/β-3', 'abc')).toBe(`${documentFolder}update_..1.2-3_22ci.apk`);
});

it('downloads an update, opens the installer, and reuses the package next time', async () => {
  const update = startInAppUpdate('2.0.0', apkUrl, SIZE);
  await eventually(() => expect(getUpdateProgress()).toMatchObject({ visible: true, phase: 'installing' }));
  expect(getUpdateProgress()).toMatchObject({ version: '2.0.0', percent: 100, writtenBytes: SIZE });
  expect(await update).toBe('done');
  expect(getUpdateProgress().visible).toBe(false);
  expect(await getCachedApkMeta()).toMatchObject({ version: '2.0.0', size: SIZE, apkUrl });

  expect(await startInAppUpdate('2.0.0', apkUrl, SIZE)).toBe('done');
  expect(await installCachedApk('2.1.0')).toBe(false);
  expect(downloads()).toBe(1);
  expect(packageInstaller.installed).toEqual([contentUri(), contentUri()]);

  await clearCachedApk();
  expect([await listFolder(documentFolder), await getCachedApkMeta()]).toEqual([[], null]);
});

it('replaces an incomplete package, and reuses a complete one', async () => {
  const uri = apkFilePath('2.0.0', BASE + apkUrl);
  await writeText(uri, 'half');
  const control = { cancelled: false };
  await downloadAndInstallApk(apkUrl, () => undefined, control, '2.0.0', SIZE);
  expect((await fileInfo(uri)).size).toBe(SIZE);
  const reports: number[] = [];
  await downloadAndInstallApk(apkUrl, ({ percent }) => reports.push(percent), control, '2.0.0', SIZE);
  expect([reports, downloads()]).toEqual([[100], 1]);
});

it('discards a cancelled download, and can start again at once', async () => {
  const release = company.faults.hold(PACKAGE);
  const first = startInAppUpdate('2.0.0', apkUrl, SIZE);
  await eventually(() => expect(downloads()).toBe(1));
  getUpdateProgress().onCancel?.();
  expect(getUpdateProgress().visible).toBe(false);
  const second = startInAppUpdate('2.0.0', apkUrl, SIZE);
  expect(await first).toBe('cancelled');
  release();
  company.faults.clear();
  await eventually(() => expect(getUpdateProgress()).toMatchObject({ visible: true, phase: 'installing' }));
  expect(await second).toBe('done');
  expect(packageInstaller.installed).toEqual([contentUri()]);
});

it.each<[string, () => string | void]>([
  ['without an address', () => ''],
  ['for an address without HTTPS', () => 'http://example.cn/app.apk'],
  ['when the download is refused', () => company.faults.answer(PACKAGE, 404)],
  ['when the connection breaks', () => company.faults.refuse(PACKAGE)],
  ['on a phone that has no installer', () => installAppUpdater(false)],
  ["when the installer doesn't open", () => void (packageInstaller.failure = 'refused')],
])('falls back to the browser %s', async (_, prepare) => {
  const address = prepare() ?? apkUrl;
  expect(await startInAppUpdate('2.0.0', address, SIZE)).toBe('fallback');
  expect(getUpdateProgress().visible).toBe(false);
  expect(packageInstaller.installed).toEqual([]);
});
