import { isOfflineMode } from '@/core/session/connectionMode';
import { keyValue } from '@/platform/keyValue';
import { ENCRYPTED, isEncrypted, preparePiiKey } from '@/records/base/piiCrypto';
import { quietAboutLoss } from '@/records/base/piiKey';
import { readLocalCustomersRaw } from '@/records/customers';

/**
 * What the phone's key does not open at this start: `forNow` anything encrypted, since the key itself could not be read;
 * `forGood` values of the offline edition's customers, which were encrypted with a lost one.
 */
export async function unreadableData(): Promise<'forNow' | 'forGood' | null> {
  if (!(await preparePiiKey())) return (await isAnythingEncrypted()) ? 'forNow' : null;
  if (!(await isOfflineMode()) || (await quietAboutLoss.read())) return null;
  const customers = await readLocalCustomersRaw();
  return customers.some((customer) => Object.values(customer).some(isEncrypted)) ? 'forGood' : null;
}

async function isAnythingEncrypted(): Promise<boolean> {
  for (const key of await keyValue.keys()) if ((await keyValue.get(key))?.includes(ENCRYPTED)) return true;
  return false;
}
