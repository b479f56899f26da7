import { inTurn, sharedRun } from '@/core/lib/async';
import { isOfNetworkAccount, splitByAccount } from '@/core/session/account';
import { UnreadableEntryError } from '@/core/storage/jsonEntry';
import { parseRows, type Place } from '@/core/storage/jsonRows';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { keyValue } from '@/platform/keyValue';
import { isStorageFull } from '@/platform/shared/storageFull';
import { invalidateVisitsCache, markListsChanged } from '@/records/base/answers/networkListCache';
import {
  decryptList,
  decryptRecord,
  decryptRecordField,
  encryptList,
  fieldMemory,
  hasPlainFields,
  isEncrypted,
  PERSONAL_NAMES,
  preparePiiKey,
  withoutPersonalData,
} from '@/records/base/piiCrypto';
import { withoutSealed } from '@/records/base/sealedText';
import { PictureExtractor } from '@/records/base/pictureFiles';
import type { Customer } from '@/records/base/types';

import { clearCustomerDraft } from './formDraft';
import { customersAmong, type Wanted } from './origin';
import { olderVisits } from './visitStores';

/**
 * The list of customers stored on the phone: all customers of the offline edition, and drafts of both. It is
 * one encrypted entry. Changes run one at a time, each on the latest stored list.
 */
const KEY = 'local_customers';
const COPY_MS = 60_000;

/** The decrypted list. It is never modified, and is valid as long as the stored text is the same. */
interface StoredList {
  text: string;
  customers: Customer[];
  /** Positions in the text of customers that can be written again unchanged. */
  places: Map<Customer, Place>;
  /** Number of customers with unencrypted personal data. */
  plain: number;
}

/** The list as last read or written. */
let known: StoredList | null = null;
/** When `known` was last certain to match what is stored. */
let knownAt = -Infinity;
let migrated = false;
/**
 * Fields that were decrypted for the first rows on the screen. Reading the whole list afterwards uses them
 * again.
 */
const firstRowsMemory = fieldMemory();
/** The parsed text of a list that isn't decrypted yet. */
let parsed: { text: string; rows: ReturnType<typeof parseRows> } | null = null;

export function dropCustomersCopy(): void {
  knownAt = -Infinity;
}

registerMemoryCache(() => {
  known = null;
  parsed = null;
  firstRowsMemory.clear();
  dropCustomersCopy();
});

/**
 * The first read after a start may also write, because it moves photos out of the list. All other reads wait
 * for it.
 */
let firstRead: Promise<void> | null = null;

function readText(): Promise<string | null> {
  if (firstRead) return firstRead.then(() => keyValue.get(KEY));
  const first = firstText();
  firstRead = first.then(
    () => undefined,
    () => undefined,
  );
  return first;
}

/**
 * Reads the stored text. The previous version kept site photos in the list itself, and with two hundred of them
 * it doesn't fit into memory. So the photos are moved to files. The list keeps them until one write replaces
 * them all by the names of the files.
 */
async function firstText(): Promise<string> {
  const pictures = new PictureExtractor();
  const pieces: string[] = [];
  await keyValue.readChunks(KEY, async (piece) => void pieces.push(await pictures.take(piece)));
  const text = [...pieces, pictures.rest()].join('');
  if (pictures.count === 0) return text;
  try {
    await keyValue.set(KEY, text);
    return text;
  } catch (error) {
    console.info('[localCustomer] 早先的现场照片仍在客户记录中:', error);
    const stored = (await keyValue.get(KEY)) ?? '';
    if (stored !== text) await pictures.remove();
    return stored;
  }
}

/** Reads the list. Fails if it can't be read, so that nothing overwrites it. */
async function readList(): Promise<StoredList> {
  const text = (await readText()) || '[]';
  if (text === known?.text) return known;
  const list: StoredList = { text, customers: [], places: new Map(), plain: 0 };
  const rows = rowsOf(text);
  const sealed = rows.map(({ row }) => row as Customer);
  list.customers = await decryptList(sealed, firstRowsMemory);
  rows.forEach(({ row, place }, index) => {
    if (hasPlainFields(row)) list.plain++;
    else if (place) list.places.set(list.customers[index]!, place);
  });
  known = list;
  parsed = null;
  firstRowsMemory.clear();
  return list;
}

function rowsOf(text: string): ReturnType<typeof parseRows> {
  try {
    if (parsed?.text !== text) parsed = { text, rows: parseRows(text) };
    return parsed.rows;
  } catch {
    throw new UnreadableEntryError(KEY);
  }
}

/**
 * Prepares a list for writing. Customers that haven't changed are neither encrypted nor converted to JSON
 * again.
 */
async function encodedList(customers: readonly Customer[]): Promise<StoredList> {
  const { text = '', places = new Map<Customer, Place>() } = known ?? {};
  // Copied, since the caller may go on modifying the record. One from an older backup may contain pictures.
  const pictures = new PictureExtractor();
  const copies: Customer[] = [];
  for (const customer of customers) {
    if (places.has(customer)) continue;
    const copy = (await pictures.take(JSON.stringify(customer))) + pictures.rest();
    copies.push(JSON.parse(copy) as Customer);
  }
  const changed = await decryptList(copies);
  const earlier = new Map([...places.keys()].map((customer) => [customer.id, customer]));
  const sealed = await encryptList(
    changed.map((customer) => {
      const before = earlier.get(customer.id);
      return before ? withSealed(customer, before, text.slice(...places.get(before)!)) : customer;
    }),
  );

  const list: StoredList = { text: '', customers: [], places: new Map(), plain: 0 };
  const texts: string[] = [];
  let done = 0;
  let start = 1;
  for (const customer of customers) {
    const place = places.get(customer);
    const rowText = place ? text.slice(...place) : JSON.stringify(sealed[done]);
    const kept = place ? customer : changed[done++]!;
    texts.push(rowText);
    list.customers.push(kept);
    list.places.set(kept, [start, start + rowText.length]);
    start += rowText.length + 1;
  }
  list.text = `[${texts.join(',')}]`;
  return list;
}

/** Replaces unchanged personal fields by their stored, encrypted values. */
function withSealed(customer: Customer, before: Customer, beforeText: string): Customer {
  const stored = JSON.parse(beforeText) as Customer;
  const same = PERSONAL_NAMES.filter((field) => field in customer && customer[field] === before[field]);
  return { ...customer, ...Object.fromEntries(same.map((field) => [field, stored[field]])) };
}

async function writeList(customers: readonly Customer[]): Promise<void> {
  const list = await encodedList(customers);
  try {
    await writeText(list.text);
  } catch (error) {
    dropCustomersCopy();
    throw error;
  }
  known = list;
  knownAt = Date.now();
  markListsChanged();
}

async function writeText(text: string): Promise<void> {
  try {
    await keyValue.set(KEY, text);
  } catch (error) {
    console.error('保存本地客户失败:', error);
    if (!isStorageFull(error)) throw error;
    console.warn('[localCustomer] 存储空间不足，尝试清理旧数据...');
    try {
      await olderVisits.remove();
      invalidateVisitsCache();
      await clearCustomerDraft();
      await keyValue.set(KEY, text);
    } catch (second) {
      console.error('[localCustomer] 清理后仍然无法保存:', second);
      throw new Error('存储空间不足，请导出数据后清理浏览器缓存');
    }
  }
}

/**
 * Customers without their personal data. That is enough to sort and filter them, and to show a few of them
 * completely.
 */
interface CustomerOutlines {
  /**
   * Customers without the fields in `PERSONAL_NAMES`. They are for display only: don't store them. Callers may
   * modify them.
   */
  outlines: Customer[];
  /** Returns an outline with its personal data. */
  decrypt(outline: Customer): Customer;
  /**
   * Works like `decrypt`, for searches: a field is only decrypted when it is read, and only if it has at least
   * `least` bytes.
   */
  decryptForSearch(outline: Customer, least?: number): Customer;
}

/** Decrypting so few customers takes less time than drawing the screen twice. */
const FEW_CUSTOMERS = 100;

/**
 * Reads customers for the first rows after a start, so that these don't wait until thousands of customers are
 * decrypted. Returns null if reading the whole list is just as fast. Doesn't wait for its turn, because the
 * call in progress may be the one that decrypts.
 */
export async function readCustomerOutlines(wanted?: Wanted): Promise<CustomerOutlines | null> {
  if (known) return null;
  const [text] = await Promise.all([readText(), preparePiiKey()]);
  const rows = known ? [] : rowsOf(text || '[]');
  if (rows.length <= FEW_CUSTOMERS) return null;
  const { own } = await splitByAccount(rows.map(({ row }) => row as Customer));
  const stored = new Map(customersAmong(own, wanted).map((row) => [withoutPersonalData(row), row]));
  return {
    outlines: [...stored.keys()],
    decrypt(outline) {
      const whole = withoutSealed(decryptRecord(stored.get(outline) ?? outline, firstRowsMemory));
      return { ...outline, ...Object.fromEntries(PERSONAL_NAMES.map((field) => [field, whole[field]])) };
    },
    decryptForSearch(outline, least) {
      const row = stored.get(outline);
      if (!row) return outline;
      const readable = (field: string) => {
        const value = decryptRecordField(row, field, firstRowsMemory, least);
        return isEncrypted(value) ? '' : value;
      };
      return new Proxy(outline, {
        get: (clear, field) => clear[field as string] ?? readable(field as string),
      });
    },
  };
}

/** Adds the drafts of other accounts to a new list. They replace any customers with the same id. */
function withOthers(list: readonly Customer[], others: readonly Customer[]): readonly Customer[] {
  if (others.length === 0) return list;
  const taken = new Set(others.map(({ id }) => id));
  return [...list.filter(({ id }) => !taken.has(id)), ...others];
}

/** Copies the account's own customers. Drafts of other accounts never leave this module. */
const copiesOf = async (customers: Customer[]) =>
  (await splitByAccount(customers)).own.map((customer) => ({ ...customer }));

/** Reads the whole list, for backups, merges and searches among drafts. Fails if it can't be read. */
export const readLocalCustomersRaw = (): Promise<Customer[]> =>
  inTurn(KEY, async () => copiesOf((await readList()).customers));

/**
 * Changes the list. `work` gets the customers as stored, and returns the new list, or the same array if nothing
 * changes. Replace records instead of modifying them; those returned as they were aren't encrypted again.
 */
export const changeLocalCustomers = (work: (list: Customer[]) => Customer[]): Promise<void> =>
  inTurn(KEY, async () => {
    const { own, others } = await splitByAccount((await readList()).customers);
    const after = work(own);
    if (after !== own) await writeList(withOthers(after, others));
  });

/**
 * Returns the drafts of other accounts. If there are none, the list isn't decrypted for this. A damaged list
 * counts as having none.
 */
async function draftsOfOthers(): Promise<Customer[]> {
  if (!(await readText())?.includes('"account"')) return [];
  try {
    return (await splitByAccount((await readList()).customers)).others;
  } catch (error) {
    if (error instanceof UnreadableEntryError) return [];
    throw error;
  }
}

/** Returns the list as stored, with the drafts of all accounts. */
export const readCustomersText = (): Promise<string | null> => readText();

/**
 * Returns the ids of other accounts' drafts. What is stored elsewhere for these must stay when everything else
 * is replaced.
 */
export const idsOfOthersDrafts = async (): Promise<string[]> =>
  (await inTurn(KEY, draftsOfOthers)).map(({ id }) => id);

/** Replaces the whole list, except for the drafts of other accounts. */
export const writeLocalCustomersRaw = (list: readonly Customer[]): Promise<void> =>
  inTurn(KEY, async () => writeList(withOthers(list, await draftsOfOthers())));

/**
 * Removes all customers except for the drafts of other accounts. `letGo` is called first, with the customers to
 * be removed.
 */
export const clearLocalCustomers = (
  letGo?: (customers: readonly Customer[]) => Promise<void>,
): Promise<void> =>
  inTurn(KEY, async () => {
    const staying = (await draftsOfOthers()).filter(isOfNetworkAccount);
    const before = await readList().then(
      ({ customers }) => customers,
      () => [],
    );
    await letGo?.(before.filter((customer) => !staying.includes(customer)));
    await writeList(staying);
  });

/**
 * Encrypts personal data that an older version stored unencrypted. Returns the number of records. Runs once per
 * process.
 */
async function migrate({ customers, plain }: StoredList): Promise<number> {
  if (migrated) return 0;
  migrated = true;
  if (plain === 0) return 0;
  try {
    const list = await encodedList(customers);
    await keyValue.set(KEY, list.text);
    known = list;
    return plain;
  } catch (error) {
    console.warn('[localCustomer] PII 迁移失败（保持原状）:', error);
    return 0;
  }
}

/** Offered to features; none calls it. */
export const migrateLocalCustomersPII = (): Promise<number> =>
  inTurn(KEY, async () => (migrated ? 0 : readList().then(migrate, () => 0)));

const load = sharedRun(() =>
  inTurn(KEY, async () => {
    const at = Date.now();
    const list = await readList();
    await migrate(list);
    knownAt = at;
    return list.customers;
  }),
);

/** Reads the list for display, from a copy up to a minute old. Callers may modify the records. */
export async function readLocalCustomersCopy(): Promise<Customer[]> {
  const isFresh = known !== null && Date.now() - knownAt < COPY_MS;
  return copiesOf(isFresh && known ? known.customers : await load());
}
