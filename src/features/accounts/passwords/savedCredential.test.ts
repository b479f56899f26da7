import { expect, it } from 'vitest';

import { sensor } from '@/platform/biometrics/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';

import {
  hasSavedCredential,
  readCredentialUnlocked,
  saveCredential,
  setSavePasswordEnabled,
} from './savedCredential';

it('returns the saved password only after a successful biometric check', async () => {
  await saveCredential(' 13900000005 ', ' Dianli2026x ');
  await saveCredential('13900000005', '');
  expect(storedEntries.size).toBe(0);
  sensor.passes = false;
  expect(await readCredentialUnlocked()).toBeNull();
  expect(await hasSavedCredential()).toBe(true);
  sensor.passes = true;
  expect(await readCredentialUnlocked()).toMatchObject({ phone: '13900000005', password: ' Dianli2026x ' });
  expect(sensor.prompts[0]).toMatchObject({
    promptMessage: '验证身份以自动填充密码',
    disableDeviceFallback: false,
  });
});

it('stores no password while the user has switched saving off', async () => {
  await saveCredential('13900000005', 'Dianli2026x');
  await setSavePasswordEnabled(false);
  await saveCredential('13900000005', 'Dianli2026x');
  expect(await hasSavedCredential()).toBe(false);
  await setSavePasswordEnabled(true);
  expect(await hasSavedCredential()).toBe(false);
  secureEntries.set('net_saved_credential_v1', '{"phone":"13900000005","password":""}');
  expect(await hasSavedCredential()).toBe(false);
  expect(await readCredentialUnlocked()).toBeNull();
});
