import { expect, it, vi } from 'vitest';

import { encodeBase64 } from '@/platform/base64';
import { writeBytes } from '@/platform/fileSystem/index.node';
import { jpegOfSize } from '@/platform/images/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import {
  ensurePersistentUri,
  ensurePersistentUris,
  extractBase64FromDataUri,
  extractMimeTypeFromDataUri,
} from '@/records/files/persistentUri';

import {
  getImageUriType,
  getSafeImageSource,
  isLocalFile,
  isValidImageUri,
  requiresNetwork,
} from './imageSources';
import { getAutoShare, getWatermarkSettings, setAutoShare } from './photoSwitches';
import { formatCoords, getCurrentTimeString } from './photoWatermark';

it.each([
  ['https://x/a.jpg', 'https', true, false],
  ['/uploads/a.jpg', 'server', true, false],
  ['content://media/1', 'content', false, true],
  ['data:image/png;base64,AA', 'data', false, false],
  ['data:application/pdf;base64,AA', 'unknown', false, false],
  ['HTTP://x/a.jpg', 'unknown', false, false],
  ['/storage/a.jpg', 'unknown', false, false],
  [undefined, 'unknown', false, false],
])('image address %j is of the kind %s', (uri, kind, isOnNetwork, isFile) => {
  expect(getImageUriType(uri)).toBe(kind);
  expect([requiresNetwork(uri), isLocalFile(uri)]).toEqual([isOnNetwork, isFile]);
  expect(getSafeImageSource(uri)).toEqual(isValidImageUri(uri) ? { uri } : null);
});

it('turns temporary image files into data URIs, and shrinks large ones', async () => {
  const small = jpegOfSize(10, 10);
  await writeBytes('file:///cache/small.png', small);
  await writeBytes('file:///cache/large.png', jpegOfSize(4000, 3000, 500_000));
  const [one, two, remote] = await ensurePersistentUris(
    ['file:///cache/small.png', 'file:///cache/large.png', '/uploads/a.png'],
    'image/png',
  );
  expect(one).toBe(`data:image/png;base64,${encodeBase64(small)}`);
  expect(extractMimeTypeFromDataUri(two!)).toBe('image/jpeg');
  expect(extractBase64FromDataUri(two!).length).toBeLessThan(500_000);
  expect(remote).toBe('/uploads/a.png');
  expect(extractMimeTypeFromDataUri('data:;base64,AA')).toBe('application/octet-stream');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await expect(ensurePersistentUri('file:///cache/gone.jpg')).rejects.toThrow();
});

it('auto-share and watermark settings are on by default, then as stored', async () => {
  expect(await getAutoShare()).toBe(true);
  await setAutoShare(false);
  expect(await getAutoShare()).toBe(false);
  expect(Object.values(await getWatermarkSettings())).toEqual([true, true, true, true, true]);
  storedEntries.set('watermark_settings', '{"enabled":true}');
  expect(await getWatermarkSettings()).toEqual({ enabled: true });
});

it('formats the time and position for a watermark', () => {
  vi.setSystemTime(new Date(2024, 2, 7, 9, 5, 2));
  expect(getCurrentTimeString()).toBe('2024-03-07 09:05:02');
  vi.useRealTimers();
  expect(formatCoords(39.1, 75.98765432)).toBe('39.100000, 75.987654');
  expect(formatCoords(null, 75)).toBe('');
});
