import { type Fields, lookUp } from '@/records/base/fields';
import { isUnsentId } from '@/records/customers';

import { phoneOf, signNameOf, textOf } from '../../fields';
import type { MemberGroups } from '../../scope/directory';
import type { MapViewer } from '../../scope/viewer';
import { groupOf, idOf, isDraftRow, isRestrictedRow, ownerOf, pickAddress } from './pickers';

/** A customer without a detailed address. */
export interface NoAddrRow {
  id: string;
  name: string;
  phone: string;
  region: string;
  /** Where the customer is stored: offline edition, backend, or this phone until it is sent. */
  source: '本地库' | '服务端' | '本机';
  isDraft: boolean;
  groupId: string;
  ownerUserId: string;
}

/** Returns the customers without an address, except restricted ones: theirs is only hidden. */
export const collectNoAddr = (rows: readonly Fields[], isOffline: boolean): NoAddrRow[] =>
  rows
    .filter((row) => !pickAddress(row) && !isRestrictedRow(row))
    .map((row) => ({
      id: idOf(row),
      name: signNameOf(row) || '（未命名）',
      phone: phoneOf(row),
      region: textOf(row, 'route', 'region'),
      source: isOffline ? '本地库' : isUnsentId(idOf(row)) ? '本机' : '服务端',
      isDraft: isDraftRow(row),
      groupId: groupOf(row),
      ownerUserId: ownerOf(row),
    }));

/** Returns whether the viewer can add the address: the customer is their own, their group's, or nobody's. */
export function _keepNoAddrRow(
  { ownerUserId, groupId }: NoAddrRow,
  viewer: MapViewer,
  members: MemberGroups,
): boolean {
  if (!viewer.id || ownerUserId === viewer.id) return true;
  if (!ownerUserId) return !groupId;
  return viewer.groupId !== '' && (lookUp(members, ownerUserId) || groupId) === viewer.groupId;
}
