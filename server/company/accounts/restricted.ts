import type { Fields } from '../base/values';
import { type Scope, scopeOf } from './scope';
import type { User } from './users';

/** Whose a record is: its owner, and the team and group the owner is in now (or its own, when it has no owner). */
interface Belonging {
  ownerUserId?: unknown;
  teamId?: unknown;
  groupId?: unknown;
}

/** The rule of `inScope` for a record that has been read already. */
export function isInScope(user: User, record: Belonging, scope: Scope = scopeOf(user)): boolean {
  if (scope === 'all' || record.ownerUserId === user.id) return true;
  if (scope === 'team') return user.teamId !== null && record.teamId === user.teamId;
  return scope === 'own_group' && user.groupId !== null && record.groupId === user.groupId;
}

/** What a map may show of somebody else's customer or lead: where it is and whose, nothing to reach it by. */
const SHOWN = [
  'id',
  'shopSignName',
  'companyName',
  'customerName',
  'customerStatus',
  'entryStatus',
  'businessType',
  'region',
  'lat',
  'lng',
  'ownerUserId',
  'groupId',
  'teamId',
  'teamName',
  'groupName',
  'updatedAt',
];

export const stripped = (record: Fields): Fields => ({
  ...Object.fromEntries(SHOWN.filter((field) => field in record).map((field) => [field, record[field]])),
  restricted: true,
});
