import { expect, it } from 'vitest';

import { cacheFolder, readText } from '@/platform/fileSystem';
import { shareSheet } from '@/platform/share/index.node';

import { shareNewFile } from './newFile';

it('keeps Chinese characters in a file name, but no path', async () => {
  await shareNewFile({ name: '../../名单:1#.csv', content: '甲', type: 'text/csv', title: '名单' });
  expect(shareSheet.shared).toEqual([{ uri: `${cacheFolder}名单_1_.csv`, type: 'text/csv', title: '名单' }]);
});

it('keeps the file when the phone has no share sheet', async () => {
  shareSheet.available = false;
  const { uri, isShared } = await shareNewFile({ name: '名单.csv', content: '甲' });
  expect([isShared, await readText(uri)]).toEqual([false, '甲']);
});
