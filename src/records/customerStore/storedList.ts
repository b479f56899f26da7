import { inTurn, sharedRun } from '@/core/async';
import { UnreadableEntryError } from '@/core/jsonEntry';
import { registerMemoryCache } from '@/core/memoryCaches';
import { keyValue } from '@/platform/keyValue';

import { markListsChanged } from '../networkListCache';
import { decryptList, encryptList, encryptRecord, fieldMemory, preparePiiKey } from '../piiCrypto';
import { isStorageFull } from '../storageFull';
import type { Customer } from '../types';
import { invalidateVisitsCache } from '../visits/cache';
import { clearCustomerDraft } from './formDraft';

/**
 * The list of customers that live on the phone: all of the offline edition's, and drafts in both. It is one
 * encrypted entry. Changes run one at a time, each on what is stored at that moment.
 */
const KEY = 'local_customers';
const OLD_VISITS_KEY = 'local_all_visits';
const COPY_MS = 60_000;

let copy: { list: Customer[]; at: number } | null = null;
let migrated = false;
const memory = fieldMemory();

export function dropCustomersCopy(): void {
  copy = null;
}

registerMemoryCache(() => {
  dropCustomersCopy();
  memory.clear();
});

/** The rows as they are stored. Fails when they cannot be read, so that nothing is written over them. */
async function readRows(): Promise<Customer[]> {
  const text = await keyValue.get(KEY);
  if (text === null || text === '') return [];
  let rows: unknown;
  try {
    rows = JSON.parse(text);
  } catch {
    throw new UnreadableEntryError(KEY);
  }
  if (!Array.isArray(rows)) throw new UnreadableEntryError(KEY);
  return rows as Customer[];
}

async function writeList(list: Customer[]): Promise<void> {
  const rows = await encryptList(list, memory);
  try {
    await writeRows(rows);
  } catch (error) {
    dropCustomersCopy();
    throw error;
  }
  copy = { list, at: Date.now() };
  if (memory.size > list.length) {
    const ids = new Set(list.map(({ id }) => String(id)));
    for (const id of memory.keys()) if (!ids.has(id)) memory.delete(id);
  }
  markListsChanged();
}

async function writeRows(rows: Customer[]): Promise<void> {
  const text = JSON.stringify(rows);
  try {
    await keyValue.set(KEY, text);
  } catch (error) {
    console.error('保存本地客户失败:', error);
    if (!isStorageFull(error)) throw error;
    console.warn('[localCustomer] 存储空间不足，尝试清理旧数据...');
    try {
      await keyValue.remove(OLD_VISITS_KEY);
      invalidateVisitsCache();
      await clearCustomerDraft();
      await keyValue.set(KEY, text);
    } catch (second) {
      console.error('[localCustomer] 清理后仍然无法保存:', second);
      throw new Error('存储空间不足，请导出数据后清理浏览器缓存');
    }
  }
}

/** The whole list, strictly: what cannot be read is an error. For backups, merges and look-ups among drafts. */
export const readLocalCustomersRaw = (): Promise<Customer[]> =>
  inTurn(KEY, async () => decryptList(await readRows(), memory));

/**
 * The one way to change the list. The work is given the customers as they are stored and answers the new list, or the
 * very list it was given when there is nothing to change. Records are replaced, never changed in place.
 */
export const changeLocalCustomers = (work: (list: Customer[]) => Customer[]): Promise<void> =>
  inTurn(KEY, async () => {
    const before = await decryptList(await readRows(), memory);
    const after = work(before);
    if (after !== before) await writeList(after);
  });

/** Replaces the whole list, whatever is stored. */
export const writeLocalCustomersRaw = (list: readonly Customer[]): Promise<void> =>
  inTurn(KEY, () => writeList(list.map((customer) => ({ ...customer }))));

/** Encrypts what an older version stored in plain text. Answers the rows as they are stored then. */
async function migrate(rows: Customer[]): Promise<{ rows: Customer[]; count: number }> {
  if (migrated) return { rows, count: 0 };
  migrated = true;
  try {
    if (!(await preparePiiKey())) return { rows, count: 0 };
    const sealed = rows.map((row) => encryptRecord(row));
    const count = sealed.filter((row, index) => row !== rows[index]).length;
    if (count > 0) await keyValue.set(KEY, JSON.stringify(sealed));
    return { rows: sealed, count };
  } catch (error) {
    console.warn('[localCustomer] PII 迁移失败（保持原状）:', error);
    return { rows, count: 0 };
  }
}

/** Done once per process, before the list is first shown; answers how many records were encrypted. */
export const migrateLocalCustomersPII = (): Promise<number> =>
  inTurn(KEY, async () => {
    if (migrated) return 0;
    return (await migrate(await readRows().catch(() => []))).count;
  });

const load = sharedRun(() =>
  inTurn(KEY, async () => {
    const at = Date.now();
    const { rows } = await migrate(await readRows());
    const list = await decryptList(rows, memory);
    copy = { list, at };
    return list;
  }),
);

/** For display, from a copy up to a minute old. Callers may change the records they get. */
export async function readLocalCustomersCopy(): Promise<Customer[]> {
  const isFresh = copy !== null && Date.now() - copy.at < COPY_MS;
  const list = isFresh && copy ? copy.list : await load();
  return list.map((customer) => ({ ...customer }));
}
