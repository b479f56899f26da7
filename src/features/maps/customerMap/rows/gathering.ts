import type { Fields } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { isLocalOnlyId, isUnsentId, readAllCustomers, readCustomerList } from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';

import type { MapViewer } from '../../scope/viewer';
import { distinct, notAmong } from './duplicates';
import { idOf } from './pickers';

interface Listed {
  customers: readonly Customer[];
  /** False while the backend has not answered: then they are those that it has answered before. */
  isWhole: boolean;
}

/** The edition's customers. In the network edition nothing of the offline edition's is among them. */
export async function readListed(isOffline: boolean): Promise<Listed> {
  if (isOffline) return { customers: await readAllCustomers(), isWhole: true };
  const { customers, isWhole } = await readCustomerList({ map: '1' });
  // A draft of the network edition names its account.
  const own = customers.filter(({ id, account }) => !isLocalOnlyId(id) || account);
  return { customers: own, isWhole };
}

/** What is not on the backend yet has no owner there: it is the viewer's. */
const withOwner = (row: Fields, { id, name, groupId, teamId }: MapViewer): Fields =>
  isUnsentId(idOf(row)) ? { ...row, ownerUserId: id, ownerName: name, groupId, teamId } : row;

/** Each customer once, and apart from them what the offline edition still has in an older version's list. */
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
