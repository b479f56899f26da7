import { isOfflineMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';
import { ENCRYPTED, isEncrypted, preparePiiKey } from '@/records/base/piiCrypto';
import { quietAboutLoss } from '@/records/base/piiKey';
import { readLocalCustomersRaw } from '@/records/customers';

/**
 * Tells whether there is data that can't be decrypted. `forNow`: the key can't be read at this start, so
 * nothing can be decrypted. `forGood`: customers of the offline edition were encrypted with a key that is lost.
 */
export async function unreadableData(): Promise<'forNow' | 'forGood' | null> {
  if (!(await preparePiiKey())) return (await keyValue.keysWith(ENCRYPTED)).length > 0 ? 'forNow' : null;
  if (!(await isOfflineMode()) || (await quietAboutLoss.read())) return null;
  const customers = await readLocalCustomersRaw();
  return customers.some((customer) => Object.values(customer).some(isEncrypted)) ? 'forGood' : null;
}
