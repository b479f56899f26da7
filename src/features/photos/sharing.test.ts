import { expect, it, vi } from 'vitest';

import { companyForTests } from '@/core/testing';
import { encodeBase64 } from '@/platform/base64';
import { fileInfo, readBytes, writeBytes } from '@/platform/fileSystem/index.node';
import { galleryItems } from '@/platform/gallery/index.node';
import { permissionStates } from '@/platform/permissions/index.node';
import { shareSheet } from '@/platform/share/index.node';

import { fileNameFrom, openDocument, saveToGallery, type Shareable, shareDocument } from './sharing';

const company = await companyForTests();
const JPEG = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46]);
const data = (type: string) => `data:image/${type};base64,${encodeBase64(JPEG)}`;
const image = (uri: string, name?: string): Shareable => ({ uri, type: 'image', name });

it.each<[Shareable, string]>([
  [image(data('png'), '照片-1'), '照片-1.png'],
  [image('https://x/uploads/2026/a.JPG?w=1'), 'a.JPG'],
  [{ uri: 'https://x/b', type: 'pdf', name: '../合同: 甲/乙?.pdf' }, '乙_.pdf'],
  [{ uri: data('jpeg'), type: 'pdf', name: '..' }, 'pdf.pdf'],
  [image(data('jpeg')), 'image.jpg'],
])('%j is shared under the file name %s', (document, name) => expect(fileNameFrom(document)).toBe(name));

it('shares local files as they are, and everything else as a temporary file', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const url = company.files.save(Buffer.from(JPEG), 'jpg').url;
  await writeBytes('file:///documents/a.pdf', JPEG);
  expect(await shareDocument({ uri: 'file:///documents/a.pdf', type: 'pdf' }, '合同')).toBe(true);
  expect(await shareDocument(image(data('png'), '照片-1'))).toBe(true);
  expect(await openDocument(image(url, '门头.jpg'))).toBe(true);
  const [file, picture, remote] = shareSheet.shared;
  expect(file).toEqual({ uri: 'file:///documents/a.pdf', type: 'application/pdf', title: '合同' });
  expect(picture).toMatchObject({ uri: expect.stringMatching(/\/share_\d+\.png$/), type: 'image/png' });
  expect(remote!.uri).toMatch(/\/门头\.jpg$/);
  expect(await readBytes(remote!.uri)).toEqual(JPEG);
  vi.runAllTimers();
  vi.useRealTimers();
  await vi.waitFor(async () => expect((await fileInfo(remote!.uri)).exists).toBe(false));
  expect((await fileInfo(file!.uri)).exists).toBe(true);
  await expect(openDocument(image('/uploads/gone.jpg'))).rejects.toThrow('404');
  shareSheet.available = false;
  expect(await shareDocument(image(url))).toBe(false);
});

it('a PDF opens in the phone’s reader, and goes to the share sheet only without one', async () => {
  const contract: Shareable = { uri: 'file:///documents/a.pdf', type: 'pdf' };
  await writeBytes(contract.uri, JPEG);
  expect(await openDocument(contract)).toBe(true);
  expect([shareSheet.opened, shareSheet.shared]).toEqual([[contract.uri], []]);
  shareSheet.readers = [];
  expect(await openDocument(contract)).toBe(true);
  expect(shareSheet.shared).toEqual([{ uri: contract.uri }]);
  shareSheet.available = false;
  expect(await openDocument(contract)).toBe(false);
});

it('puts a picture into the gallery only when the user allows it', async () => {
  expect(await saveToGallery(data('jpeg'), '照片-1')).toBe(true);
  permissionStates.set('photos', 'blocked');
  expect(await saveToGallery(data('jpeg'))).toBe(false);
  expect(galleryItems.map(({ filename }) => filename)).toEqual(['照片-1.jpg']);
});
