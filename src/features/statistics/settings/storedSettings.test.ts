import { expect, it } from 'vitest';

import { keyValue } from '@/platform/keyValue';

import { DEFAULT_EXPORT_SETTINGS, readExportSettings } from './exportSettings';
import { readShareSettings, loadShareSettings } from './shareSettings';

it.each([
  [null, { showCompetitorInfo: true, showAddress: false }, { showCompetitorInfo: false, showAddress: false }],
  [
    { footerText: '', own: 1 },
    { showAddress: false, footerText: '', own: 1 },
    { showAddress: true, footerText: 'Kelvane · 客户管理' },
  ],
  [{ compactShowRemark: false }, { compactShowRemark: true, schemaVersion: 2 }, { compactShowRemark: false }],
  [
    { compactShowRemark: false, schemaVersion: 2 },
    { compactShowRemark: false },
    { compactShowRemark: false },
  ],
  [
    { title: null, fontSize: '9', compactMode: 'true', showPhone: 0 },
    { title: '工作统计', fontSize: 14 },
    { compactMode: false, showPhone: true },
  ],
])('the share settings %j on the screen and on the tab', async (stored, onScreen, onTab) => {
  await keyValue.set('@share_settings', stored ? JSON.stringify(stored) : '');
  expect(await readShareSettings()).toMatchObject(onScreen);
  expect(await loadShareSettings()).toMatchObject(onTab);
});

it.each(['{', '[]', 'null'])('%s is no record', async (text) => {
  await keyValue.set('@share_settings', text);
  await expect(readShareSettings()).rejects.toThrow();
});

it('an unknown theme is the default one', async () => {
  await keyValue.set('export_settings', '{"template":"constructor","showPhone":false,"showTitle":null}');
  expect(await readExportSettings()).toEqual({ ...DEFAULT_EXPORT_SETTINGS, showPhone: false });
});
