import { delay, sharedRun } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { aesGcmEncrypt, aesGcmTextOpener, randomBytes, toHex } from '@/platform/crypto';

import { customerFields, namesOf } from './customerFields';
import type { Fields } from './fields';
import { findPiiKey } from './piiKey';

/**
 * Personal data of business contacts is encrypted field by field before a record is written to the key-value store,
 * under one random key of this installation. Callers never fail for it: without a key the values are written and read
 * as they are.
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

/** Those, every other name under which a customer's personal fields are known, and what a draft holds of them. */
export const PERSONAL_NAMES: readonly string[] = [
  ...new Set([
    ...PII_FIELDS,
    ...customerFields.flatMap(([name, { isPersonal }]) => (isPersonal ? namesOf(name) : [])),
    'draft_form',
  ]),
];

/** In the queues of what waits for the network also who it is about, and what was noted. */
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

/** Begins an encrypted value, and with it is found in any stored text. */
export const ENCRYPTED = 'enc:v1:';

/** A personal field as it is stored: the prefix, the nonce and the sealed bytes, both in hexadecimal. */
type EncryptedField = `${typeof ENCRYPTED}${string}`;

const NONCE_BYTES = 12;

const encoder = new TextEncoder();

let key: { bytes: Uint8Array; openText: ReturnType<typeof aesGcmTextOpener> } | null = null;
let failed = false;
let warned = false;

/** One warning per process, whatever its cause: it would come with every field. */
function warnOnce(message: string, error: unknown): void {
  if (warned) return;
  warned = true;
  console.warn(`[piiCrypto] ${message}${messageOf(error)}`);
}

/** Makes the key ready; tells whether it is. */
export async function preparePiiKey(): Promise<boolean> {
  if (!key && !failed) await loadKey();
  return isPiiKeyReady();
}

export const isPiiKeyReady = (): boolean => key !== null;

const loadKey = sharedRun(async () => {
  try {
    const bytes = await findPiiKey();
    key = { bytes, openText: aesGcmTextOpener(bytes) };
  } catch (error) {
    failed = true;
    warnOnce('设备安全存储不可用，PII 暂以明文存储（降级）：', error);
  }
});

export const isEncrypted = (value: unknown): value is EncryptedField =>
  typeof value === 'string' && value.startsWith(ENCRYPTED);

/** Whether the record has personal data that is to be encrypted yet. */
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
 * What the fields of a list's records were when it was last read or written, by record id. With it, reading or
 * writing the list again costs only the fields that have changed.
 */
type FieldMemory = Map<string, KnownFields>;
type KnownFields = Partial<Record<string, { plain: string; sealed: string }>>;

export const fieldMemory = (): FieldMemory => new Map();

const TAG_BYTES = 16;
const lengthOf = (sealed: EncryptedField): number =>
  (sealed.length - ENCRYPTED.length - 1) / 2 - NONCE_BYTES - TAG_BYTES;

let askedAt = -Infinity;

/**
 * One field of a stored record, where the others are not needed. A text of fewer than `least` bytes cannot hold what is
 * looked for, and is empty. Whole lists rest while somebody asks for such fields.
 */
export function openField(record: Fields, field: string, memory: FieldMemory, least = 0): unknown {
  const sealed = record[field];
  if (!isEncrypted(sealed)) return sealed;
  if (lengthOf(sealed) < least) return '';
  askedAt = Date.now();
  const known = knownFields(memory, String(record.id));
  if (known[field]?.sealed !== sealed) known[field] = { plain: decryptField(sealed), sealed };
  return known[field].plain;
}

/** The very same record when there is nothing to change in it. */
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

/** The key must have been prepared. The record given stays as it is; without a change it is answered itself. */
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
 * In all parts of an entry, and whatever else was sealed there. Of each part that has nothing to change the very same object
 * is answered.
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

/** A queue's entry, or a part of one, as it is to be stored. The key must have been prepared. */
export const encryptWaiting = <Item>(item: Item): Item => turnParts(item, encryptField);

/** Queues are read with every list: a stored object is decrypted once. Nobody may change what is answered. */
const opened = new WeakMap<object, unknown>();

export function decryptWaiting<Item>(item: Item): Item {
  if (!key || item === null || typeof item !== 'object') return item;
  const known = opened.get(item) ?? turnParts(item, decryptField);
  opened.set(item, known);
  return known as Item;
}

/** What can be known of a stored record at no cost. Fields that it lacks are not added: that takes engines long. */
export function withoutPersonalData<Item extends Fields>(record: Item): Item {
  const rest: Record<string, unknown> = { ...record };
  for (const field of PERSONAL_NAMES) if (rest[field] !== undefined) rest[field] = undefined;
  return rest as Item;
}

/** A phone needs seconds for thousands of records: the screen gets its turn before a finger feels the wait. */
const LONGEST_STRETCH_MS = 25;
/** Longer than whoever asks for single fields lets the screen have its turn. */
const REST_MS = 50;
/** The clock is asked after so many: a short list never waits for a timer. */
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
