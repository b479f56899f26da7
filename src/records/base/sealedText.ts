import type { Fields } from './fields';
import { ENCRYPTED, isEncrypted, isPiiKeyReady, PERSONAL_NAMES } from './piiCrypto';

/**
 * What cannot be opened stays stored as it is. While the key cannot be read the next start may open it; with a key that
 * does not fit, nothing but a backup brings it back.
 */

const holdsSealed = (value: unknown): boolean => JSON.stringify(value ?? null).includes(ENCRYPTED);

export class SealedTextError extends Error {
  /** No later start will open it either. */
  readonly isFinal = isPiiKeyReady();

  constructor() {
    super(isPiiKeyReady() ? '加密内容已无法读取，请重新填写' : '加密数据暂时无法读取，请重启应用后再试');
    this.name = 'SealedTextError';
  }
}

/** A record as people see it: what cannot be opened is empty. Without such a value it is the very same record. */
export function withoutSealed<Item extends object>(record: Item): Item {
  let shown = record;
  for (const field in record) {
    if (!isEncrypted(record[field])) continue;
    if (shown === record) shown = { ...record };
    shown[field] = '' as never;
  }
  return shown;
}

/** For what is sent, or joined with other text: there a sealed text would never be opened again. */
export function refuseSealedText(value: unknown): void {
  if (holdsSealed(value)) throw new SealedTextError();
}

/** For files made for people: worth a restart, when that may fill them. */
export function forSpreadsheet<Item extends object>(records: readonly Item[]): Item[] {
  if (!isPiiKeyReady() && records.some(holdsSealed)) throw new SealedTextError();
  return records.map(withoutSealed);
}

/**
 * Fails when changes would edit a sealed field of the record. One that is written again as it is, also under its other
 * name, stays whole; one that even the key does not open may be replaced.
 */
export function refuseSealedChanges(record: Fields, changes: Fields): void {
  const own = PERSONAL_NAMES.map((field) => record[field]);
  for (const field of PERSONAL_NAMES) {
    const value = changes[field];
    if (!isEncrypted(record[field]) || value === undefined || (value && own.includes(value))) continue;
    if (!isPiiKeyReady() || holdsSealed(value)) throw new SealedTextError();
  }
}
