import { makeId } from '@/core/lib/ids';
import { cacheFolder, removeFile } from '@/platform/fileSystem';
import { downloadFile } from '@/platform/transfer';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import type { CustomerFile } from '@/records/base/types';
import { readCustomerFiles, saveCustomerBills, saveCustomerContracts } from '@/records/files/customerFiles';
import { listOnPhone } from '@/records/files/fileLists';
import { presentId } from '@/records/queue';

const LISTS = { bill: saveCustomerBills, contract: saveCustomerContracts } as const;

/** The backend gives a file no other owner: it comes to the phone and is uploaded again. */
async function download(address: string): Promise<string> {
  const copy = `${cacheFolder}${makeId('merged')}`;
  const answer = await downloadFile(address, copy).result;
  if (!answer || answer.status < 200 || answer.status > 299) throw new Error(`附件下载失败：${address}`);
  return copy;
}

/** The backend answers a file that has moved under another address. */
const isSame = (one: CustomerFile, other: CustomerFile): boolean =>
  one.file_uri === other.file_uri ||
  (one.file_size > 0 && one.file_size === other.file_size && one.file_name === other.file_name);

/**
 * Hands the bills and contracts of one customer to another, in both editions. Fails when one could not be moved; a
 * second try leaves out what has arrived.
 */
export async function moveCustomerFiles(fromId: string, toId: string): Promise<void> {
  for (const [kind, save] of Object.entries(LISTS) as [keyof typeof LISTS, typeof saveCustomerBills][]) {
    const own = await readCustomerFiles(toId, kind);
    const others = await readCustomerFiles(fromId, kind);
    const missing = others.filter((file) => !own.some((known) => isSame(known, file)));
    const copies: string[] = [];
    try {
      const moving: CustomerFile[] = [];
      for (const file of missing) {
        const isRemote = isRemoteAddress(file.file_uri);
        const file_uri = isRemote ? await download(file.file_uri) : file.file_uri;
        if (isRemote) copies.push(file_uri);
        moving.push({ ...file, file_uri, customer_id: toId });
      }
      // Of the others the backend has some, and the queue sends those that wait.
      const onPhone = await listOnPhone(presentId(toId), kind).readStrict();
      if (moving.length > 0) await save(toId, [...onPhone, ...moving]);
    } finally {
      for (const copy of copies) await removeFile(copy).catch(() => undefined);
    }
  }
}
