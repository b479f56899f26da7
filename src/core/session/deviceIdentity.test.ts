import { expect, it, vi } from 'vitest';

import { phone } from '@/platform/deviceInfo/index.node';
import { keyValueFaults } from '@/platform/keyValue/index.node';

import { getDeviceId, getDeviceModel, getDeviceType } from './deviceIdentity';

it('keeps one device id, even for simultaneous requests, unless storage fails', async () => {
  const [one, other] = await Promise.all([getDeviceId(), getDeviceId()]);
  expect(one).toMatch(/^DEV-\d{13}-[0-9a-z]{8}$/);
  expect([other, await getDeviceId()]).toEqual([one, one]);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  keyValueFaults.fail = () => true;
  expect(await getDeviceId()).not.toBe(await getDeviceId());
});

it.each([
  ['Acme', 'One', 'Acme One'],
  ['acme', 'ACME One ', 'ACME One'],
  ['', 'One', 'One'],
  [' Acme ', '', 'Acme'],
])('brand "%s" and model "%s" are named "%s"', (brand, model, name) => {
  Object.assign(phone.info, { brand, model });
  expect(getDeviceModel()).toBe(name);
});

it.each([
  [{ width: 1080, height: 2400, pixelRatio: 3 }, 'acme', 'mobile'],
  [{ width: 2000, height: 1200, pixelRatio: 2 }, 'acme', 'tablet'],
  [{ width: 2000, height: 1200, pixelRatio: 2 }, 'generic/x86', 'emulator'],
])('a device with the screen %j and the fingerprint "%s" has the type %s', (screen, fingerprint, type) => {
  phone.screen = screen;
  phone.info.fingerprint = fingerprint;
  expect(getDeviceType()).toBe(type);
});
