import { people } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';

import { DEFAULT_WARNING_CONFIG, loadWarningConfig, saveWarningConfig } from './warningConfig';

const company = await companyForTests();

it('loads saved warning days on another phone, and keeps them locally when the backend fails', async () => {
  await signInOnPhone(company, people.wangLei);
  await saveWarningConfig({ ...DEFAULT_WARNING_CONFIG, renewalDays: 7 });
  storedEntries.delete('contract_warning_config');
  expect((await loadWarningConfig()).renewalDays).toBe(7);

  company.faults.answer(/contract-warnings/, 502);
  await expect(saveWarningConfig({ ...DEFAULT_WARNING_CONFIG, renewalDays: 90 })).rejects.toThrow(
    '保存预警配置失败（HTTP 502）',
  );
  expect((await loadWarningConfig()).renewalDays).toBe(90);
});

it("reads the backend's settings in camel case and in snake case", async () => {
  await signInOnPhone(company, people.wangLei);
  const data = { renewal_days: '45', contractEnabled: false, contract_enabled: true, contractDays: null };
  company.faults.answer(/contract-warnings/, 200, { code: 200, data });
  expect(await loadWarningConfig()).toEqual({
    ...DEFAULT_WARNING_CONFIG,
    renewalDays: 45,
    contractEnabled: false,
  });
});
