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
])(
  'reads the stored share settings %j for the settings screen and the statistics tab',
  async (stored, onScreen, onTab) => {
    await keyValue.set('@share_settings', stored ? JSON.stringify(stored) : '');
    expect(await readShareSettings()).toMatchObject(onScreen);
    expect(await loadShareSettings()).toMatchObject(onTab);
  },
);

it.each(['{', '[]', 'null'])('rejects %s as share settings', async (text) => {
  await keyValue.set('@share_settings', text);
  await expect(readShareSettings()).rejects.toThrow();
});

it('replaces an unknown export theme with the default one', async () => {
  await keyValue.set('export_settings', '{"template":"constructor","showPhone":false,"showTitle":null}');
  expect(await readExportSettings()).toEqual({ ...DEFAULT_EXPORT_SETTINGS, showPhone: false });
});
