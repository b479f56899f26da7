import { delay, sharedRun } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { aesGcmEncrypt, aesGcmTextDecryptor, randomBytes, toHex } from '@/platform/crypto';

import { customerFields, namesOf } from './customerFields';
import type { Fields } from './fields';
import { findPiiKey } from './piiKey';

/**
 * Encrypts the personal data of business contacts, field by field, before a record is written to the key-value
 * store. Each installation has its own random key. Without a key, nothing fails: values are stored and read
 * unencrypted.
 */
export const PII_FIELDS = [
  'phone',
  'contactPhone',
  'contact_phone',
  'contactPerson',
  'contact_person',
  'contact_name',
  'legal_person_phone',
  'legal_person_name',
  'address',
  'shop_address',
  'notes',
  'remark',
  'last_followup_note',
] as const;

/** These fields, all other names of a customer's personal fields, and the form data of a draft. */
export const PERSONAL_NAMES: readonly string[] = [
  ...new Set([
    ...PII_FIELDS,
    ...customerFields.flatMap(([name, { isPersonal }]) => (isPersonal ? namesOf(name) : [])),
    'draft_form',
  ]),
];

/** Fields encrypted in the queues of unsent changes: also those that identify the customer, and notes. */
const WAITING_NAMES = new Set([
  ...PERSONAL_NAMES,
  ...namesOf('shop_sign_name'),
  ...namesOf('company_name'),
  ...namesOf('unified_social_credit_code'),
  ...namesOf('wechat'),
  ...namesOf('account_number'),
  ...namesOf('registration_address'),
  'customer_name',
  'customerName',
  'meter_number',
  'content',
  'last_note',
  'followup_notes',
]);

/** Prefix of every encrypted value. It also serves to find encrypted values in any stored text. */
export const ENCRYPTED = 'enc:v1:';

/**
 * An encrypted field as stored: the prefix, then the nonce and the encrypted bytes in hexadecimal, separated by
 * a colon.
 */
type EncryptedField = `${typeof ENCRYPTED}${string}`;

const NONCE_BYTES = 12;

const encoder = new TextEncoder();

let key: { bytes: Uint8Array; openText: ReturnType<typeof aesGcmTextDecryptor> } | null = null;
let failed = false;
let warned = false;

/** Warns only once per process, since the same problem would be reported for every field. */
function warnOnce(message: string, error: unknown): void {
  if (warned) return;
  warned = true;
  console.warn(`[piiCrypto] ${message}${messageOf(error)}`);
}

/** Loads the key. Returns whether it is available. */
export async function preparePiiKey(): Promise<boolean> {
  if (!key && !failed) await loadKey();
  return isPiiKeyReady();
}

export const isPiiKeyReady = (): boolean => key !== null;

const loadKey = sharedRun(async () => {
  try {
    const bytes = await findPiiKey();
    key = { bytes, openText: aesGcmTextDecryptor(bytes) };
  } catch (error) {
    failed = true;
    warnOnce('设备安全存储不可用，PII 暂以明文存储（降级）：', error);
  }
});

export const isEncrypted = (value: unknown): value is EncryptedField =>
  typeof value === 'string' && value.startsWith(ENCRYPTED);

/** Tells whether a record has personal data that still needs to be encrypted. */
export const hasPlainFields = (record: unknown): boolean =>
  key !== null &&
  PERSONAL_NAMES.some((field) => {
    const value = (record as Record<string, unknown> | null)?.[field];
    return typeof value === 'string' && value !== '' && !isEncrypted(value);
  });

export function encryptField(value: string): string {
  if (!value || !key || isEncrypted(value)) return value;
  try {
    const nonce = randomBytes(NONCE_BYTES);
    const sealed = aesGcmEncrypt(key.bytes, nonce, encoder.encode(value));
    return `${ENCRYPTED}${toHex(nonce)}:${toHex(sealed)}`;
  } catch (error) {
    warnOnce('字段加密失败，保留明文：', error);
    return value;
  }
}

export function decryptField(value: string): string {
  if (!key || !isEncrypted(value)) return value;
  const colon = value.indexOf(':', ENCRYPTED.length);
  if (colon < 0) return value;
  try {
    return key.openText(value.slice(ENCRYPTED.length, colon), value.slice(colon + 1));
  } catch (error) {
    warnOnce('字段解密失败（密钥不符或数据损坏），原样返回：', error);
    return value;
  }
}

/**
 * The plain and encrypted values of a list's fields, by record id, from when it was last read or written. With
 * this cache, reading or writing the list again only processes fields that have changed.
 */
type FieldMemory = Map<string, KnownFields>;
type KnownFields = Partial<Record<string, { plain: string; sealed: string }>>;

export const fieldMemory = (): FieldMemory => new Map();

const TAG_BYTES = 16;
const lengthOf = (sealed: EncryptedField): number =>
  (sealed.length - ENCRYPTED.length - 1) / 2 - NONCE_BYTES - TAG_BYTES;

let askedAt = -Infinity;

/**
 * Decrypts a single field of a stored record. Returns '' without decrypting if the text is shorter than `least`
 * bytes and so can't contain what is searched for. Decryption of whole lists pauses while single fields are
 * requested.
 */
export function decryptRecordField(record: Fields, field: string, memory: FieldMemory, least = 0): unknown {
  const sealed = record[field];
  if (!isEncrypted(sealed)) return sealed;
  if (lengthOf(sealed) < least) return '';
  askedAt = Date.now();
  const known = knownFields(memory, String(record.id));
  if (known[field]?.sealed !== sealed) known[field] = { plain: decryptField(sealed), sealed };
  return known[field].plain;
}

/** Encrypts or decrypts a record's personal fields. Returns the same object if nothing changes. */
function turnRecord<Item>(record: Item, to: 'plain' | 'sealed', memory?: FieldMemory): Item {
  if (record === null || typeof record !== 'object') return record;
  const from = to === 'plain' ? 'sealed' : 'plain';
  const source = record as Record<string, unknown>;
  const known = memory && source.id != null ? knownFields(memory, String(source.id)) : {};
  let turned: Record<string, unknown> | null = null;
  for (const field of PERSONAL_NAMES) {
    const value = source[field];
    if (typeof value !== 'string' || !value || isEncrypted(value) !== (from === 'sealed')) continue;
    let pair = known[field];
    if (pair?.[from] !== value) {
      const result = to === 'plain' ? decryptField(value) : encryptField(value);
      if (result === value) continue;
      pair = to === 'plain' ? { plain: result, sealed: value } : { plain: value, sealed: result };
      known[field] = pair;
    }
    turned ??= { ...source };
    turned[field] = pair[to];
  }
  return (turned ?? record) as Item;
}

function knownFields(memory: FieldMemory, id: string): KnownFields {
  let known = memory.get(id);
  if (!known) memory.set(id, (known = {}));
  return known;
}

/** Encrypts a copy of the record; returns the record itself if nothing changes. Call `preparePiiKey` first. */
export const encryptRecord = <Item>(record: Item, memory?: FieldMemory): Item =>
  key ? turnRecord(record, 'sealed', memory) : record;

export const decryptRecord = <Item>(record: Item, memory?: FieldMemory): Item =>
  turnRecord(record, 'plain', memory);

export async function encryptList<Item>(list: Item[], memory?: FieldMemory): Promise<Item[]> {
  return turnList(list, (record) => encryptRecord(record, memory));
}

export async function decryptList<Item>(list: Item[], memory?: FieldMemory): Promise<Item[]> {
  return turnList(list, (record) => decryptRecord(record, memory));
}

/**
 * Encrypts or decrypts the fields of a queue entry at every depth, including any other field that is already
 * encrypted. Parts without a change are returned as the same object.
 */
function turnParts<Part>(part: Part, turn: (text: string) => string): Part {
  if (part === null || typeof part !== 'object') return part;
  let turned: Record<string, unknown> | null = null;
  for (const [name, value] of Object.entries(part) as [string, unknown][]) {
    const isText = typeof value === 'string';
    const isMeant = isText && (WAITING_NAMES.has(name) || isEncrypted(value));
    const next = isMeant ? turn(value) : turnParts(value, turn);
    if (next === value) continue;
    turned ??= (Array.isArray(part) ? [...(part as unknown[])] : { ...part }) as Record<string, unknown>;
    turned[name] = next;
  }
  return (turned ?? part) as Part;
}

/** Encrypts a queue entry, or a part of one, for storage. Call `preparePiiKey` first. */
export const encryptWaiting = <Item>(item: Item): Item => turnParts(item, encryptField);

/**
 * Decrypted queue entries by stored object, because the queues are read with every list. The results are
 * shared: don't modify them.
 */
const opened = new WeakMap<object, unknown>();

export function decryptWaiting<Item>(item: Item): Item {
  if (!key || item === null || typeof item !== 'object') return item;
  const known = opened.get(item) ?? turnParts(item, decryptField);
  opened.set(item, known);
  return known as Item;
}

/**
 * Leaves out the personal fields, so that a record can be shown without decrypting it. Missing fields aren't
 * added, since that is slow in some JavaScript engines.
 */
export function withoutPersonalData<Item extends Fields>(record: Item): Item {
  const rest: Record<string, unknown> = { ...record };
  for (const field of PERSONAL_NAMES) if (rest[field] !== undefined) rest[field] = undefined;
  return rest as Item;
}

/**
 * Longest time that a list is processed without a pause for the screen: thousands of records take seconds on a
 * phone.
 */
const LONGEST_STRETCH_MS = 25;
/**
 * Whole lists wait until no single field was requested for this long. It has to be longer than the pauses for
 * the screen between such requests.
 */
const REST_MS = 50;
/** The time is checked only after this many records, so that short lists never wait for a timer. */
const RECORDS_A_STEP = 10;

async function turnList<Item>(list: Item[], turn: (record: Item) => Item): Promise<Item[]> {
  if (!Array.isArray(list) || !(await preparePiiKey())) return list;
  const result: Item[] = [];
  let began = Date.now();
  for (const record of list) {
    result.push(turn(record));
    if (result.length % RECORDS_A_STEP === 0 && Date.now() - began > LONGEST_STRETCH_MS) {
      do await delay(0);
      while (Math.abs(Date.now() - askedAt) < REST_MS);
      began = Date.now();
    }
  }
  return result;
}
