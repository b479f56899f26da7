import { type Fields, lookUp } from '@/records/base/fields';

import { phoneOf, signNameOf, textOf } from '../../fields';
import type { MemberGroups } from '../../scope/directory';
import type { MapViewer } from '../../scope/viewer';
import { groupOf, idOf, isRestrictedRow, ownerOf, pickAddress } from './pickers';

/** A customer without a detailed address. */
export interface NoAddrRow {
  id: string;
  name: string;
  phone: string;
  region: string;
  /** Where it was first seen. */
  source: '本地库' | '服务端' | '本机';
  groupId: string;
  ownerUserId: string;
}

export interface NoAddrSource {
  source: NoAddrRow['source'];
  rows: readonly Fields[];
}

const nameOf = (row: Fields) => signNameOf(row) || textOf(row, 'company_name');
const noAddrKeyOf = (row: Fields) => idOf(row) || `${nameOf(row)}__${phoneOf(row)}`;

/** Those that have none in any source, each once. A restricted row only hides its address. */
export function collectNoAddr(sources: readonly NoAddrSource[]): NoAddrRow[] {
  const lacking = new Map<string, NoAddrRow>();
  const hasAddr = new Set<string>();
  for (const { source, rows } of sources) {
    for (const row of rows) {
      const key = noAddrKeyOf(row);
      if (hasAddr.has(key)) continue;
      if (pickAddress(row) || isRestrictedRow(row)) {
        hasAddr.add(key);
        lacking.delete(key);
      } else if (!lacking.has(key)) {
        lacking.set(key, {
          id: idOf(row),
          name: nameOf(row) || '（未命名）',
          phone: phoneOf(row),
          region: textOf(row, 'route', 'region'),
          source,
          groupId: groupOf(row),
          ownerUserId: ownerOf(row),
        });
      }
    }
  }
  return [...lacking.values()];
}

/** Whether it is the viewer's to complete: their own, their group's, or nobody's. */
export function _keepNoAddrRow(
  { ownerUserId, groupId }: NoAddrRow,
  viewer: MapViewer,
  members: MemberGroups,
): boolean {
  if (!viewer.id || ownerUserId === viewer.id) return true;
  if (!ownerUserId) return !groupId;
  return viewer.groupId !== '' && (lookUp(members, ownerUserId) || groupId) === viewer.groupId;
}
