import { expect, it, vi } from 'vitest';

import { writeBytes } from '@/platform/fileSystem';
import { imageSize } from '@/platform/images';
import { jpegOfSize } from '@/platform/images/index.node';

import { compressImage, compressImageResult, guessImageMime } from './imageCompression';

const LARGE = 2 * 1024 * 1024;

it.each([
  [4000, 3000, { width: 1600, height: 1200 }],
  [3000, 4000, { width: 1200, height: 1600 }],
  [1200, 900, { width: 1200, height: 900 }],
  [1601, 1, { width: 1600, height: 1 }],
])('compresses a large picture of %i × %i to at most 1600 pixels a side', async (width, height, size) => {
  await writeBytes('file:///photos/a.png', jpegOfSize(width, height, LARGE));
  const result = await compressImageResult('file:///photos/a.png');
  expect(result).toEqual({ uri: expect.not.stringContaining('a.png'), changed: true, mime: 'image/jpeg' });
  expect(await imageSize(result.uri)).toEqual(size);
});

it('leaves small pictures, other file types and remote files unchanged', async () => {
  const place = async (uri: string, bytes: number) => {
    await writeBytes(uri, jpegOfSize(4000, 3000, bytes));
    return uri;
  };
  const untouched = [
    await place('file:///photos/small.jpg', 400 * 1024),
    await place('file:///photos/contract.PDF', LARGE),
    'HTTPS://example.com/a.jpg',
    '/uploads/a.jpg',
    'data:image/png;base64,AAAA',
    '',
  ];
  for (const uri of untouched) expect(await compressImage(uri)).toBe(uri);
  const typed = await place('file:///photos/scan', LARGE);
  expect(await compressImageResult(typed, 'application/pdf')).toEqual({
    uri: typed,
    changed: false,
    mime: 'application/pdf',
  });
});

it('returns an unreadable picture unchanged and logs a warning', async () => {
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  await writeBytes('file:///photos/torn.webp', new Uint8Array(LARGE));
  expect(await compressImageResult('file:///photos/torn.webp')).toEqual({
    uri: 'file:///photos/torn.webp',
    changed: false,
    mime: 'image/webp',
  });
  expect(warning).toHaveBeenCalledOnce();
  warning.mockRestore();
});

it('guesses the image type from the file extension and ignores the query', () => {
  expect(guessImageMime('file:///a/B.HEIC?size=png')).toBe('image/heic');
  expect(guessImageMime('file:///a/b')).toBe('image/jpeg');
});
