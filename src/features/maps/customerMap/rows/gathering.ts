import { isNetworkMode } from '@/core/session/connectionMode';
import type { Fields } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { isLocalOnlyId, isPendingId, readCustomerList, readLocalCustomersRaw } from '@/records/customers';
import { getSealedOfflineCustomers } from '@/records/older/offlineCache';

import type { MapViewer } from '../../scope/viewer';
import { createDedupRegistry, dedupeKeepLatest } from './duplicates';
import { collectNoAddr, type NoAddrRow } from './noAddress';
import { idOf, looksServerUuid, type MapCustomer, pickAddress, pickRegion } from './pickers';
import { Placing } from './Placing';

/** The two stores of customers, as a load has read them. */
export interface Sources {
  /** The edition's list. */
  listed: readonly Customer[];
  /** What is stored on the phone. */
  mirror: readonly Customer[];
  /** False when the edition's list could not be read: it then holds what it held before. */
  isWhole: boolean;
}

export async function readSources(isOffline: boolean, before: readonly Customer[]): Promise<Sources> {
  const mirror = await readLocalCustomersRaw().catch(() => null);
  const list = await readCustomerList({ map: '1' }, before).catch(() => null);
  // Offline the two are one store, and only the mirror's read tells of a failure.
  if (!list || (isOffline && !mirror)) return { listed: before, mirror: mirror ?? [], isWhole: false };
  return { listed: list.customers, mirror: mirror ?? [], isWhole: list.isWhole };
}

/** Ghosts are rows of the phone that the backend's list does not bear out. */
function ghostTest(listed: readonly Fields[]): (row: Fields) => boolean {
  const serverIds = new Set(listed.map(idOf).filter((id) => id && !isLocalOnlyId(id)));
  return (row) => {
    const id = idOf(row);
    return serverIds.size > 0 && !serverIds.has(id) && (isLocalOnlyId(id) || looksServerUuid(id));
  };
}

/** What waits to be made on the backend has no owner there yet: it is the viewer's. */
function withOwner(row: Fields, { id, name, groupId, teamId }: MapViewer): Fields {
  return isPendingId(idOf(row)) ? { ...row, ownerUserId: id, ownerName: name, groupId, teamId } : row;
}

interface Gathered {
  /** Each customer once, before any filter. */
  rows: MapCustomer[];
  withoutAddress: NoAddrRow[];
  /** How many have a detailed address and no place. */
  unplacedCount: number;
}

/** The customers of both stores and of an older version's list, placed. */
export async function gatherRows(sources: Sources, isOffline: boolean, viewer: MapViewer): Promise<Gathered> {
  const { mirror } = sources;
  const listed = sources.listed.map((row) => withOwner(row, viewer));
  const isNetwork = await isNetworkMode();
  const placing = await Placing.begin(!isNetwork);
  const isGhostRow = ghostTest(isOffline ? [] : listed);
  const registry = createDedupRegistry();
  const candidatesOf = (rows: readonly Fields[]) =>
    rows.filter((row) => {
      if (registry.isDuplicate(row) || !(pickAddress(row) || pickRegion(row)) || isGhostRow(row))
        return false;
      registry.add(row);
      return true;
    });

  const candidates = [...candidatesOf(listed), ...candidatesOf(mirror)];
  const placed = await placing.runBatch(candidates);
  let staged: MapCustomer[] = [];
  try {
    staged = await placing.runBatch(candidatesOf(await getSealedOfflineCustomers()), true);
  } catch (error) {
    console.error('Error loading offline customers:', error);
  }
  await placing.saveCache();

  const countAddressed = (rows: readonly Fields[]) => rows.filter(pickAddress).length;
  return {
    rows: dedupeKeepLatest([...placed, ...staged]),
    withoutAddress: collectNoAddr(
      isOffline
        ? [
            { source: '本地库', rows: listed },
            { source: '本机', rows: mirror },
          ]
        : [{ source: '服务端', rows: listed }],
    ),
    unplacedCount: isNetwork ? countAddressed(candidates) - countAddressed(placed) : 0,
  };
}
