import { inTurn, sharedRun } from '@/core/lib/async';
import { dividedByAccount, isOfNetworkAccount } from '@/core/session/account';
import { UnreadableEntryError } from '@/core/storage/jsonEntry';
import { parseRows, type Place } from '@/core/storage/jsonRows';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { keyValue } from '@/platform/keyValue';
import { isStorageFull } from '@/platform/shared/storageFull';
import { invalidateVisitsCache, markListsChanged } from '@/records/base/answers/networkListCache';
import {
  decryptList,
  decryptRecord,
  encryptList,
  fieldMemory,
  hasPlainFields,
  isEncrypted,
  openField,
  PERSONAL_NAMES,
  preparePiiKey,
  withoutPersonalData,
} from '@/records/base/piiCrypto';
import { withoutSealed } from '@/records/base/sealedText';
import { PicturesOut } from '@/records/base/pictureFiles';
import type { Customer } from '@/records/base/types';

import { clearCustomerDraft } from './formDraft';
import { customersAmong, type Wanted } from './origin';
import { olderVisits } from './visitStores';

/**
 * The list of customers that live on the phone: all of the offline edition's, and drafts in both. It is one
 * encrypted entry. Changes run one at a time, each on what is stored at that moment.
 */
const KEY = 'local_customers';
const COPY_MS = 60_000;

/** Nobody changes anything in it: it holds as long as the stored text is this one. */
interface StoredList {
  text: string;
  customers: Customer[];
  /** Where the text has those customers that can be written again as they stand there. */
  places: Map<Customer, Place>;
  /** How many have personal data in plain text. */
  plain: number;
}

/** As it was last read or written. */
let known: StoredList | null = null;
/** When it was last sure to be what is stored. */
let knownAt = -Infinity;
let migrated = false;
/** Fields that the first rows on the screen have decrypted: the whole list, which is read next, takes them over. */
const opening = fieldMemory();
/** The stored rows of such a list. */
let parsed: { text: string; rows: ReturnType<typeof parseRows> } | null = null;

export function dropCustomersCopy(): void {
  knownAt = -Infinity;
}

registerMemoryCache(() => {
  known = null;
  parsed = null;
  opening.clear();
  dropCustomersCopy();
});

/** The first read of a run may write, since it moves photos out of the list: all others wait for it. */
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
 * The version before kept site photos in the list itself: with two hundred of them the memory doesn't hold it. They become
 * files, and one write puts all their names into the list, which holds the pictures until then.
 */
async function firstText(): Promise<string> {
  const pictures = new PicturesOut();
  const pieces: string[] = [];
  await keyValue.stretches(KEY, async (stretch) => void pieces.push(await pictures.take(stretch)));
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

/** Fails when the list cannot be read, so that nothing is written over it. */
async function readList(): Promise<StoredList> {
  const text = (await readText()) || '[]';
  if (text === known?.text) return known;
  const list: StoredList = { text, customers: [], places: new Map(), plain: 0 };
  const rows = rowsOf(text);
  const sealed = rows.map(({ row }) => row as Customer);
  list.customers = await decryptList(sealed, opening);
  rows.forEach(({ row, place }, index) => {
    if (hasPlainFields(row)) list.plain++;
    else if (place) list.places.set(list.customers[index]!, place);
  });
  known = list;
  parsed = null;
  opening.clear();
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

/** The list to be written. Of what the known one has too, nothing is encrypted again, and no record put in JSON. */
async function listOf(customers: readonly Customer[]): Promise<StoredList> {
  const { text = '', places = new Map<Customer, Place>() } = known ?? {};
  // A caller may go on changing the record that he has saved. One from an older backup brings its pictures.
  const pictures = new PicturesOut();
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

/** The customer with those fields encrypted that are as they were, as its stored text has them. */
function withSealed(customer: Customer, before: Customer, beforeText: string): Customer {
  const stored = JSON.parse(beforeText) as Customer;
  const same = PERSONAL_NAMES.filter((field) => field in customer && customer[field] === before[field]);
  return { ...customer, ...Object.fromEntries(same.map((field) => [field, stored[field]])) };
}

async function writeList(customers: readonly Customer[]): Promise<void> {
  const list = await listOf(customers);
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

/** Enough to order and narrow the customers by all but their personal data, and to show a few of them whole. */
interface CustomerOutlines {
  /** Without the fields of `PERSONAL_NAMES`: for display only, never to be stored. The caller may change them. */
  outlines: Customer[];
  /** One of them with its personal data. */
  complete(outline: Customer): Customer;
  /** The same for a search: a field is decrypted when it is read, unless it is shorter than `least` bytes. */
  glance(outline: Customer, least?: number): Customer;
}

/** So few are decrypted sooner than the screen is drawn twice. */
const FEW_CUSTOMERS = 100;

/**
 * For the first rows after a start, which should not wait until thousands of customers are decrypted. Null when
 * reading the whole list is as quick. It waits for no turn: whoever has it may be the one who decrypts.
 */
export async function readCustomerOutlines(wanted?: Wanted): Promise<CustomerOutlines | null> {
  if (known) return null;
  const [text] = await Promise.all([readText(), preparePiiKey()]);
  const rows = known ? [] : rowsOf(text || '[]');
  if (rows.length <= FEW_CUSTOMERS) return null;
  const { own } = await dividedByAccount(rows.map(({ row }) => row as Customer));
  const stored = new Map(customersAmong(own, wanted).map((row) => [withoutPersonalData(row), row]));
  return {
    outlines: [...stored.keys()],
    complete(outline) {
      const whole = withoutSealed(decryptRecord(stored.get(outline) ?? outline, opening));
      return { ...outline, ...Object.fromEntries(PERSONAL_NAMES.map((field) => [field, whole[field]])) };
    },
    glance(outline, least) {
      const row = stored.get(outline);
      if (!row) return outline;
      const readable = (field: string) => {
        const value = openField(row, field, opening, least);
        return isEncrypted(value) ? '' : value;
      };
      return new Proxy(outline, {
        get: (clear, field) => clear[field as string] ?? readable(field as string),
      });
    },
  };
}

/** A new list with the drafts of others as they were, whatever it holds under their ids. */
function withOthers(list: readonly Customer[], others: readonly Customer[]): readonly Customer[] {
  if (others.length === 0) return list;
  const taken = new Set(others.map(({ id }) => id));
  return [...list.filter(({ id }) => !taken.has(id)), ...others];
}

/** Drafts of other accounts never leave this module. */
const copiesOf = async (customers: Customer[]) =>
  (await dividedByAccount(customers)).own.map((customer) => ({ ...customer }));

/** The whole list, strictly: what cannot be read is an error. For backups, merges and look-ups among drafts. */
export const readLocalCustomersRaw = (): Promise<Customer[]> =>
  inTurn(KEY, async () => copiesOf((await readList()).customers));

/**
 * The one way to change the list. The work is given the customers as they are stored and answers the new list, or the
 * very list it was given when there is nothing to change. Records are replaced, never changed in place: one that comes
 * back as it was given costs nothing.
 */
export const changeLocalCustomers = (work: (list: Customer[]) => Customer[]): Promise<void> =>
  inTurn(KEY, async () => {
    const { own, others } = await dividedByAccount((await readList()).customers);
    const after = work(own);
    if (after !== own) await writeList(withOthers(after, others));
  });

/** A list without such drafts is not decrypted for this, and a damaged one has none to keep. */
async function draftsOfOthers(): Promise<Customer[]> {
  if (!(await readText())?.includes('"account"')) return [];
  try {
    return (await dividedByAccount((await readList()).customers)).others;
  } catch (error) {
    if (error instanceof UnreadableEntryError) return [];
    throw error;
  }
}

/** As it is stored, with everybody's drafts. */
export const readCustomersText = (): Promise<string | null> => readText();

/** For what is kept beside the customers: whose it must stay when all else is replaced. */
export const idsOfOthersDrafts = async (): Promise<string[]> =>
  (await inTurn(KEY, draftsOfOthers)).map(({ id }) => id);

/** Replaces the whole list, whatever is stored, but for the drafts of other accounts. */
export const writeLocalCustomersRaw = (list: readonly Customer[]): Promise<void> =>
  inTurn(KEY, async () => writeList(withOthers(list, await draftsOfOthers())));

/** Only drafts of other accounts stay. `letGo` hears first of those that are about to go. */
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

/** Encrypts what an older version stored in plain text; answers how many records. Tried once per process. */
async function migrate({ customers, plain }: StoredList): Promise<number> {
  if (migrated) return 0;
  migrated = true;
  if (plain === 0) return 0;
  try {
    const list = await listOf(customers);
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

/** For display, from a copy up to a minute old. Callers may change the records they get. */
export async function readLocalCustomersCopy(): Promise<Customer[]> {
  const isFresh = known !== null && Date.now() - knownAt < COPY_MS;
  return copiesOf(isFresh && known ? known.customers : await load());
}
