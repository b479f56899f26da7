import { isAdministrator } from '@/core/session/roles';
import { type Fields, firstNonNull, lookUp, trimmedText } from '@/records/base/fields';

import { textOf } from '../../fields';
import type { MapData } from '../rows/MapRows';
import { groupOf, isRestrictedRow, ownerOf } from '../rows/pickers';

/** The signed-in user and the groups of colleagues, which decide what a card offers. */
export type MapUser = Pick<MapData, 'isOffline' | 'viewer' | 'memberGroupRef'>;

const OWNER_IDS = ['ownerUserId', 'owner_user_id', 'ownerId', 'owner_id', 'createdBy', 'created_by'];
const TEAM_MANAGERS = ['team_owner', 'team_admin'];

export const ownerNameOf = (row: Fields): string =>
  textOf(row, 'ownerName', 'owner_name', 'ownerUserName', 'owner_user_name').trim();

const areSame = (one: string, other: string) => one !== '' && one === other;

export function isMyCustomer(row: Fields, { viewer }: MapUser): boolean {
  const owner = trimmedText(firstNonNull(row, ...OWNER_IDS)).toLowerCase();
  return areSame(owner, viewer.id.toLowerCase()) || areSame(ownerNameOf(row), viewer.name);
}

/**
 * Tells whether the card offers its actions. The offline edition has one user, and every customer is theirs.
 */
export function canFollowCustomer(row: Fields, user: MapUser): boolean {
  const { isOffline, viewer, memberGroupRef } = user;
  if (isOffline) return true;
  if (!viewer.id) return false;
  if (isMyCustomer(row, user) || isAdministrator(viewer.role) || TEAM_MANAGERS.includes(viewer.role))
    return true;
  const owner = ownerOf(row);
  if (isRestrictedRow(row) || !owner || !viewer.groupId) return false;
  return [groupOf(row), lookUp(memberGroupRef, owner)].includes(viewer.groupId);
}

export const showsLockNote = (row: Fields, user: MapUser): boolean =>
  !user.isOffline && (isRestrictedRow(row) || !(canFollowCustomer(row, user) || isMyCustomer(row, user)));
