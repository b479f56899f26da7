import { makeFolder } from '@/platform/fileSystem';
import { downloadFile } from '@/platform/transfer';
import { KEPT_FILES_FOLDER, newKeptAddress } from '@/records/base/pictureFiles';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import type { Customer, CustomerFile } from '@/records/base/types';
import { asFileOf, changeCustomerFiles, readCustomerFiles } from '@/records/files/customerFiles';
import { LIST_KINDS } from '@/records/files/fileLists';

/**
 * Downloads a file to the phone, which keeps it until it is uploaded again: the backend can't assign it to
 * another customer.
 */
async function download(address: string): Promise<string> {
  const copy = newKeptAddress(address);
  await makeFolder(KEPT_FILES_FOLDER);
  const answer = await downloadFile(address, copy).result;
  if (!answer || answer.status < 200 || answer.status > 299) throw new Error(`附件下载失败：${address}`);
  return copy;
}

/**
 * Tells whether two entries are the same file. A file that was uploaded again has another address on the
 * backend, so size and name count as well.
 */
const isSame = (one: CustomerFile, other: CustomerFile): boolean =>
  one.file_uri === other.file_uri ||
  (one.file_size > 0 && one.file_size === other.file_size && one.file_name === other.file_name);

/**
 * Adds the bills and contracts of one customer to another, in both editions. Throws when one couldn't be moved;
 * calling it again skips those that were.
 */
export async function moveCustomerFiles(from: Customer, toId: string): Promise<void> {
  for (const kind of LIST_KINDS) {
    const own = await readCustomerFiles(toId, kind);
    // A draft contains its own files.
    const others = [...(await readCustomerFiles(from.id, kind)), ...(from[`draft_${kind}s`] ?? [])];
    const added: CustomerFile[] = [];
    for (const file of others.filter((other) => !own.some((known) => isSame(known, other)))) {
      const file_uri = isRemoteAddress(file.file_uri) ? await download(file.file_uri) : file.file_uri;
      added.push(asFileOf(toId, { ...file, file_uri }));
    }
    await changeCustomerFiles(toId, kind, { added });
  }
}
