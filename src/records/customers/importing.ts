import { grouped } from '@/core/lib/groups';
import { isRecord } from '@/core/lib/json';
import { getNetUser } from '@/core/session/netToken';
import { mayReviewRequests } from '@/core/session/roles';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import type { Fields } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { isPendingId } from '@/records/queue';

import { compareWithKnown, nameOf } from './knownCustomers';
import { importNetCustomers, type ImportOptions, type ImportOwner } from './networkCustomers';
import { readAllCustomers } from './store/reading';
import { addLocalCustomers } from './store/writing';

/** Another backend may have given the id to somebody else. */
const originOf = ({ id, createdAt }: Fields) => `${id} ${createdAt}`;

/** Among whom the backend looks. */
const isOwnedBy =
  (owner: ImportOwner, userId: unknown) =>
  ({ id, ownerUserId, teamId, groupId }: Customer): boolean => {
    if (owner.type === 'team') return !ownerUserId && !groupId && String(teamId) === owner.teamId;
    if (owner.type === 'group') return !ownerUserId && String(groupId) === owner.groupId;
    if (owner.type === 'user') return String(ownerUserId) === owner.userId;
    return String(ownerUserId) === String(userId) || isPendingId(id);
  };

/**
 * Brings a list or a backup to the backend. That looks for each customer by name alone, and only among those of the new
 * owner: a colleague's, or one renamed since the backup, would be there twice, and of two branches of one name one would
 * get the other's address. So whom it has and would not find stays as they are, and new branches are made one by one.
 */
export async function importToBackend(
  customers: readonly unknown[],
  owner: ImportOwner,
  mode: ImportOptions['mode'] = 'skip',
): ReturnType<typeof importNetCustomers> {
  const rows = customers.filter(isRecord);
  const [present, user] = [await readAllCustomers(), await getNetUser()];
  const isOwners = isOwnedBy(owner, user?.id);
  const own = present.filter(isOwners);
  const byOrigin = new Map(present.map((customer) => [originOf(customer), customer]));
  const [ownByName, rowsByName] = [grouped(own, nameOf), grouped(rows, nameOf)];
  // A team or group can't be given a single customer, and a colleague only by who manages them.
  const isGivenOne = owner.type === 'self' || (owner.type === 'user' && mayReviewRequests(user?.role));
  const branches: { row: Fields }[] = [];
  const found = rows.filter((row) => {
    const there = byOrigin.get(originOf(row));
    if (mode === 'overwrite') return !there || isOwners(there);
    const name = nameOf(row);
    const alike = ownByName.get(name) ?? [];
    if (there) return alike.length === 1 && alike[0] === there;
    const isOnlyOne = alike.length <= 1 && rowsByName.get(name)!.length === 1;
    if (isOnlyOne || !name || !isGivenOne) return true;
    branches.push({ row });
    return false;
  });

  const { added } = compareWithKnown(branches, own);
  const result =
    found.length > 0
      ? await importNetCustomers(found, owner, { mode }).finally(clearNetCustomersCache)
      : { imported: 0, skipped: 0, failed: [] };
  const ownerUserId = owner.type === 'user' ? owner.userId : user?.id;
  await addLocalCustomers(added.map(({ row }) => ({ ...withoutSealed(row), ownerUserId })));
  return {
    ...result,
    imported: result.imported + added.length,
    skipped: result.skipped + rows.length - found.length - added.length,
  };
}
