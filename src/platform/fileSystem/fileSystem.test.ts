import { expect, it } from 'vitest';

import {
  cacheFolder,
  copyFile,
  documentFolder,
  fileFaults,
  fileInfo,
  listFolder,
  moveFile,
  openWriter,
  readBase64,
  readBytes,
  readText,
  removeFile,
  writeText,
} from './index.node';

const photo = `${documentFolder}photos/照片 1.jpg`;

it('copies over existing files, moves and removes, and creates folders as needed', async () => {
  await writeText(photo, 'new');
  await writeText(`${cacheFolder}copy.jpg`, 'a much longer old text');
  await copyFile(photo, `${cacheFolder}copy.jpg`);
  expect(await readText(`${cacheFolder}copy.jpg`)).toBe('new');

  await moveFile(`${cacheFolder}copy.jpg`, `${documentFolder}photos/b.jpg`);
  expect(await listFolder(`${documentFolder}photos`)).toEqual(['照片 1.jpg', 'b.jpg']);
  expect(await fileInfo(`${documentFolder}photos/`)).toMatchObject({ exists: true, isFolder: true });

  await removeFile(`${documentFolder}photos`);
  await removeFile(`${documentFolder}photos`);
  expect((await fileInfo(photo)).exists).toBe(false);
  await expect(readText(photo)).rejects.toThrow('照片 1.jpg');
});

it.each(['100% 你好?.txt', 'a#b.txt', '合同[1]|2.txt'])(
  'finds the file %s by its plain and by its URL-encoded name',
  async (name) => {
    await writeText(documentFolder + name, 'here');
    expect(await readText(documentFolder + encodeURIComponent(name))).toBe('here');
    expect(await listFolder(documentFolder)).toEqual([name]);
  },
);

it('writes pieces at their positions in place of the old content', async () => {
  await writeText(photo, 'something longer than the new content');
  const writer = await openWriter(photo);
  await writer.write(0, new Uint8Array([1, 2, 3]));
  await writer.write(3, new Uint8Array([4]));
  await writer.close();
  expect(await readBytes(photo)).toEqual(new Uint8Array([1, 2, 3, 4]));
  expect(await readBase64(photo)).toBe('AQIDBA==');
});

it('leaves the old content when writing fails', async () => {
  await writeText(photo, 'old');
  fileFaults.fail = (operation) => operation === 'write';
  await expect(writeText(photo, 'new')).rejects.toThrow();
  expect(await readText(photo)).toBe('old');
});
