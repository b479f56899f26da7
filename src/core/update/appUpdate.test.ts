import { expect, it } from 'vitest';

import { BASE } from '@/core/backend/apiClient';
import { companyForTests } from '@/core/testing';
import { phone } from '@/platform/deviceInfo/index.node';

import {
  checkAppUpdate,
  compareVersionNames,
  getLocalVersionCode,
  resolveApkUrl,
  versionNameToCode,
} from './appUpdate';

const company = await companyForTests({ seed: false });

it.each([
  ['1.10.0', 1100],
  ['1.9.9', 199],
  ['1.2', 120],
  [' 1.2.3-beta', 123],
  ['v1.2.3', 0],
])('converts the version name "%s" to the code %d', (name, code) =>
  expect(versionNameToCode(name)).toBe(code),
);

it('compares version names numerically, not alphabetically', () => {
  expect(compareVersionNames('1.10.0', '1.9.9')).toBeGreaterThan(0);
  expect(compareVersionNames('1.2', '1.2.0')).toBe(0);
  expect(compareVersionNames('beta', '0.0.1')).toBeLessThan(0);
});

it.each([
  ['57', 57],
  ['0', 118],
  ['57a', 118],
])('for the build number "%s", uses the version code %d', (buildNumber, code) => {
  Object.assign(phone, { buildNumber, versionName: '1.1.8' });
  expect(getLocalVersionCode()).toBe(code);
});

it('resolves the download address of a package', () => {
  const addresses = ['', 'HTTPS://x.cn/a.apk', '/uploads/a.apk', 'uploads/a.apk'];
  const onBackend = `${BASE}/uploads/a.apk`;
  expect(addresses.map(resolveApkUrl)).toEqual(['', 'HTTPS://x.cn/a.apk', onBackend, onBackend]);
});

const offer = { updateAvailable: true, force: true };
it.each([
  ['a newer version', { ...offer, latestVersionCode: 58, latestVersion: '1.2.0' }, true],
  ['the same version code', { ...offer, latestVersionCode: 57, latestVersion: '' }, false],
  ['the same version name', { ...offer, latestVersionCode: 58, latestVersion: '1.1.8' }, false],
  ['no version, only the flag', { ...offer, latestVersionCode: 0, latestVersion: '' }, true],
  ['flags that are not booleans', { updateAvailable: 1, force: 'yes', latestVersionCode: 58 }, false],
  ['an empty answer', undefined, false],
])('offers an update only if it is newer than the app: %s', async (_, data, isNew) => {
  Object.assign(phone, { buildNumber: '57', versionName: '1.1.8' });
  company.faults.answer('GET /api/v1/app/check-update', 200, { data });
  expect(await checkAppUpdate()).toMatchObject({
    ok: true,
    networkError: false,
    updateAvailable: isNew,
    force: isNew,
  });
});

it('offers no update when the backend answers with an error', async () => {
  company.faults.answer('GET /api/v1/app/check-update', 500, { data: { ...offer, latestVersion: '9.0.0' } });
  expect(await checkAppUpdate()).toEqual({
    ok: false,
    networkError: true,
    updateAvailable: false,
    force: false,
    localVersionCode: 1,
    latestVersion: '',
    notes: '',
    apkUrl: '',
    enabled: false,
    browserDownload: false,
    fileSize: 0,
  });
});
