import { listFamily } from '@/core/storage/listFamily';
import { type Fields, firstTruthy, trimmedText } from '@/records/base/fields';
import type { CustomerFile } from '@/records/base/types';
import { idsOfOthersDrafts } from '@/records/customers';

/** The lists of bills and contracts that the phone keeps, one of each kind for a customer. */

const LISTS = {
  bill: listFamily<CustomerFile>('customer_bills_'),
  contract: listFamily<CustomerFile>('customer_contracts_'),
};
export type ListKind = keyof typeof LISTS;
export const LIST_KINDS = Object.keys(LISTS) as ListKind[];

export const listOnPhone = (customerId: string, kind: ListKind) => LISTS[kind].of(customerId);

/** Older lists have the camel-case names. */
const textOf = (file: object, ...names: string[]) => trimmedText(firstTruthy(file as Fields, ...names));
export const addressOf = (file: object): string => textOf(file, 'file_uri', 'fileUri');
export const nameOf = (file: object): string => textOf(file, 'file_name', 'fileName');
export const typeOf = (file: object): string => textOf(file, 'file_type', 'fileType');

type FileList = { customerId: string; kind: ListKind; files: CustomerFile[] };

/** Reads all lists that aren't empty, of the customers that pass the test. */
export async function readFileLists(
  isWanted: (customerId: string) => boolean,
  { isStrict = true } = {},
): Promise<FileList[]> {
  const found: FileList[] = [];
  for (const kind of LIST_KINDS) {
    const lists = await LISTS[kind].read((await LISTS[kind].ids()).filter(isWanted), { isStrict });
    for (const [customerId, files] of lists) if (files.length > 0) found.push({ customerId, kind, files });
  }
  return found;
}

/** Writes lists. Each one replaces its customer's list of the same kind. */
export async function writeFileLists(lists: readonly FileList[]): Promise<void> {
  for (const kind of LIST_KINDS) {
    const ofKind = lists.filter((list) => list.kind === kind);
    await LISTS[kind].write(new Map(ofKind.map(({ customerId, files }) => [customerId, files])));
  }
}

/** Writes lists and removes all others, except for those of other accounts' drafts. */
export async function replaceFileLists(lists: readonly FileList[]): Promise<void> {
  await writeFileLists(lists);
  const ofOthers = await idsOfOthersDrafts();
  for (const kind of LIST_KINDS) {
    const written = lists.filter((list) => list.kind === kind).map(({ customerId }) => customerId);
    await LISTS[kind].removeAll({ but: new Set([...written, ...ofOthers]) });
  }
}

/**
 * Removes the lists of these customers. The next start deletes the files themselves if nothing else refers to
 * them.
 */
export async function removeFileListsOf(customerIds: readonly string[]): Promise<void> {
  for (const kind of LIST_KINDS) await LISTS[kind].remove(customerIds);
}
