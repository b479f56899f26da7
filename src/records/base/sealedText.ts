import type { Fields } from './fields';
import { ENCRYPTED, isEncrypted, isPiiKeyReady, PERSONAL_NAMES } from './piiCrypto';

/**
 * Encrypted values that can't be decrypted stay stored as they are. If the key can't be read, the next start
 * may decrypt them; if it is the wrong key, only a backup can restore them.
 */

const holdsSealed = (value: unknown): boolean => JSON.stringify(value ?? null).includes(ENCRYPTED);

export class SealedTextError extends Error {
  /** True if a restart won't help either. */
  readonly isFinal = isPiiKeyReady();

  constructor() {
    super(isPiiKeyReady() ? '加密内容已无法读取，请重新填写' : '加密数据暂时无法读取，请重启应用后再试');
    this.name = 'SealedTextError';
  }
}

/**
 * Returns a record for display, with undecryptable fields left empty. Returns the same object if there are
 * none.
 */
export function withoutSealed<Item extends object>(record: Item): Item {
  let shown = record;
  for (const field in record) {
    if (!isEncrypted(record[field])) continue;
    if (shown === record) shown = { ...record };
    shown[field] = '' as never;
  }
  return shown;
}

/**
 * Throws if a value contains undecrypted text. Use it before data is sent or combined with other text, since it
 * could never be decrypted afterwards.
 */
export function refuseSealedText(value: unknown): void {
  if (holdsSealed(value)) throw new SealedTextError();
}

/** Prepares records for files that people read. Throws if a restart may make the missing values readable. */
export function forSpreadsheet<Item extends object>(records: readonly Item[]): Item[] {
  if (!isPiiKeyReady() && records.some(holdsSealed)) throw new SealedTextError();
  return records.map(withoutSealed);
}

/**
 * Throws if changes would edit a field that can't be decrypted. Writing the same encrypted value back is
 * allowed, also under another of the field's names; so is replacing a value that the present key can't decrypt.
 */
export function refuseSealedChanges(record: Fields, changes: Fields): void {
  const own = PERSONAL_NAMES.map((field) => record[field]);
  for (const field of PERSONAL_NAMES) {
    const value = changes[field];
    if (!isEncrypted(record[field]) || value === undefined || (value && own.includes(value))) continue;
    if (!isPiiKeyReady() || holdsSealed(value)) throw new SealedTextError();
  }
}
