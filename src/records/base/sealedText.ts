import type { Fields } from './fields';
import { isEncrypted, isPiiKeyReady, PERSONAL_NAMES } from './piiCrypto';

/** While the key cannot be read, personal fields are handed out as they are stored. The next start may open them. */

const holdsSealed = (value: unknown): boolean => JSON.stringify(value ?? null).includes('enc:v1:');

export class SealedTextError extends Error {
  constructor() {
    super('加密数据暂时无法读取，请重启应用后再试');
    this.name = 'SealedTextError';
  }
}

/** For what is sent, or joined with other text: there a sealed text would never be opened again. */
export function refuseSealedText(value: unknown): void {
  if (holdsSealed(value)) throw new SealedTextError();
}

/** For files made for people. A field that even the key does not open must not hold up all the others for good. */
export function refuseUnopened(records: readonly Fields[]): void {
  if (!isPiiKeyReady() && records.some(holdsSealed)) throw new SealedTextError();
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
