import { jsonList } from '@/core/storage/jsonEntry';
import { keyValue } from '@/platform/keyValue';
import type { CustomerFile } from '@/records/base/types';

import { recordsWithFiles, removeKeptFiles } from './keptFiles';

/** The lists of bills and contracts that the phone keeps, one of each kind for a customer. */

const KINDS = ['bill', 'contract'] as const;
export type ListKind = (typeof KINDS)[number];

const keyOf = (customerId: string, kind: ListKind) => `customer_${kind}s_${customerId}`;

export const listOnPhone = (customerId: string, kind: ListKind) =>
  jsonList<CustomerFile>(keyOf(customerId, kind));

/** With their files, but for those that another record names too, as after a merge. */
export async function removeFileListsOf(customerIds: readonly string[]): Promise<void> {
  const going = new Set(customerIds.flatMap((id) => KINDS.map((kind) => keyOf(id, kind))));
  const all = (await keyValue.keys()).filter((key) => KINDS.some((kind) => key.startsWith(keyOf('', kind))));
  const theirs = all.filter((key) => going.has(key));
  if (theirs.length === 0) return;
  const read = (keys: string[]) => Promise.all(keys.map((key) => keyValue.get(key)));
  const removed = await read(theirs);
  await keyValue.removeMany(theirs);
  const staying = [...(await read(all.filter((key) => !going.has(key)))), ...(await recordsWithFiles())];
  const isIn = (records: (string | null)[], name: string) => records.some((text) => text?.includes(name));
  await removeKeptFiles((name) => isIn(removed, name) && !isIn(staying, name));
}
