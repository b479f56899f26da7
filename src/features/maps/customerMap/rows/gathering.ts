import type { Fields } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { isLocalOnlyId, isUnsentId, readAllCustomers, readCustomerList } from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';

import type { MapViewer } from '../../scope/viewer';
import { distinct, notAmong } from './duplicates';
import { idOf } from './pickers';

interface Listed {
  customers: readonly Customer[];
  /** False when the backend hasn't answered: the customers are then cached ones. */
  isWhole: boolean;
}

/** Reads the customers of the current edition. The network edition leaves out those of the offline edition. */
export async function readListed(isOffline: boolean): Promise<Listed> {
  if (isOffline) return { customers: await readAllCustomers(), isWhole: true };
  const { customers, isWhole } = await readCustomerList({ map: '1' });
  // Drafts of the network edition have local IDs, too, but also an account.
  const own = customers.filter(({ id, account }) => !isLocalOnlyId(id) || account);
  return { customers: own, isWhole };
}

/** Makes the viewer the owner of a customer that isn't on the backend yet. */
const withOwner = (row: Fields, { id, name, groupId, teamId }: MapViewer): Fields =>
  isUnsentId(idOf(row)) ? { ...row, ownerUserId: id, ownerName: name, groupId, teamId } : row;

/** Removes duplicates and, in the offline edition, adds customers known only from an older version's list. */
export async function gatherRows(
  listed: readonly Customer[],
  isOffline: boolean,
  viewer: MapViewer,
): Promise<{ customers: Fields[]; older: Fields[] }> {
  const customers = distinct<Fields>(listed);
  if (!isOffline) return { customers: customers.map((row) => withOwner(row, viewer)), older: [] };
  const older = notAmong(customers, await getOfflineCustomers());
  return { customers, older: older.map((row) => ({ ...row, isOffline: true })) };
}
