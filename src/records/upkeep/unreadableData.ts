import { isOfflineMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';
import { ENCRYPTED, isEncrypted, preparePiiKey } from '@/records/base/piiCrypto';
import { quietAboutLoss } from '@/records/base/piiKey';
import { readLocalCustomersRaw } from '@/records/customers';

/**
 * Data that the phone's key does not open at this start: `forNow` anything encrypted, since the key could not be read;
 * `forGood` values of the offline edition's customers, which were encrypted with a lost one.
 */
export async function unreadableData(): Promise<'forNow' | 'forGood' | null> {
  if (!(await preparePiiKey())) return (await keyValue.keysWith(ENCRYPTED)).length > 0 ? 'forNow' : null;
  if (!(await isOfflineMode()) || (await quietAboutLoss.read())) return null;
  const customers = await readLocalCustomersRaw();
  return customers.some((customer) => Object.values(customer).some(isEncrypted)) ? 'forGood' : null;
}
