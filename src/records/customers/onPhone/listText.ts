import { makeId } from '@/core/lib/ids';
import { isRecord } from '@/core/lib/json';
import type { Customer } from '@/records/base/types';

import { changeLocalCustomers, readLocalCustomersRaw } from './storedList';

/** The phone's list as JSON text, and back. Offered to features; none calls it. */

export const exportLocalCustomers = async (): Promise<string> =>
  JSON.stringify(await readLocalCustomersRaw(), null, 2);

function readList(text: string): object[] {
  let list: unknown;
  try {
    list = JSON.parse(text);
  } catch {
    // Reported below, like any other value that isn't a list.
  }
  if (!Array.isArray(list) || !list.every(isRecord)) throw new Error('导入数据格式错误');
  return list;
}

/** Adds all customers as new ones, even if they exist already. Returns how many. */
export async function importLocalCustomers(text: string): Promise<number> {
  const added = readList(text).map((record): Customer => ({ ...record, id: makeId('local', 9) }));
  await changeLocalCustomers((list) => [...list, ...added]);
  return added.length;
}
