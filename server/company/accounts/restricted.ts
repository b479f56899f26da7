import type { Fields } from '../base/values';
import { type Scope, scopeOf } from './scope';
import type { User } from './users';

/**
 * Who a record belongs to: its owner, and the owner's current team and group. A record without an owner has a
 * team and group of its own.
 */
interface Belonging {
  ownerUserId?: unknown;
  teamId?: unknown;
  groupId?: unknown;
}

/** Applies the rule of `inScope` to a record that has already been read. */
export function isInScope(user: User, record: Belonging, scope: Scope = scopeOf(user)): boolean {
  if (scope === 'all' || record.ownerUserId === user.id) return true;
  if (scope === 'team') return user.teamId !== null && record.teamId === user.teamId;
  return scope === 'own_group' && user.groupId !== null && record.groupId === user.groupId;
}

/** Fields that a map may show of records outside the caller's scope. They contain no contact details. */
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
