import type { Visit, VisitFields } from '@/records/base/types';

import { isOffline } from '../store/origin';
import { cachedVisits, visitsReadLast } from './cache';
import {
  addVisitOnBackend,
  deleteVisitOnBackend,
  moveVisitsOnBackend,
  readAllVisitsOnBackend,
  readVisitsOnBackend,
  readWaitingVisits,
  updateVisitOnBackend,
} from './onBackend';
import {
  addVisitOnPhone,
  deleteVisitOnPhone,
  moveVisitsOnPhone,
  replaceVisitsOnPhone,
  updateVisitOnPhone,
} from './onPhone';
import { withPlaces } from './restoring';
import { countRowImages, readVisitList, readVisitRows } from './stores';

/** Contacts with customers (visits on site, calls, recorded changes), in both editions. */

export { invalidateVisitsCache } from './cache';
export { prepareRestoredVisits, readVisitsOnPhone } from './restoring';
export { removeAllVisitLists } from './stores';

/** One customer's visits. Offline an unreadable list is an error; in the network edition it reads as empty. */
export const getLocalVisits = async (customerId: string): Promise<Visit[]> =>
  (await isOffline()) ? readVisitList(customerId) : readVisitsOnBackend(customerId);

/** One customer's visits, strictly: what cannot be read is an error in either edition. */
export const readCustomerVisits = async (customerId: string): Promise<Visit[]> =>
  (await isOffline()) ? readVisitList(customerId) : readVisitsOnBackend(customerId, { isStrict: true });

/** Answers the new visit's id. */
export const addLocalVisit = async (customerId: string, visit: VisitFields): Promise<string> =>
  (await isOffline()) ? addVisitOnPhone(customerId, visit) : addVisitOnBackend(customerId, visit);

/** False when there is no such visit. */
export const updateLocalVisit = async (visitId: string, changes: VisitFields): Promise<boolean> =>
  (await isOffline()) ? updateVisitOnPhone(visitId, changes) : updateVisitOnBackend(visitId, changes);

export const deleteLocalVisit = async (customerId: string, visitId: string): Promise<void> =>
  (await isOffline()) ? deleteVisitOnPhone(customerId, visitId) : deleteVisitOnBackend(visitId);

/** Hands all visits of one customer to another, for merges. Fails when some could not be moved. */
export const moveLocalVisits = async (fromId: string, toId: string): Promise<void> =>
  (await isOffline()) ? moveVisitsOnPhone(fromId, toId) : moveVisitsOnBackend(fromId, toId);

/** All visits of all customers, strictly: what cannot be read is an error. For backups and merges. */
export const readLocalVisits = async (): Promise<Visit[]> =>
  (await isOffline()) ? readVisitRows({ withImages: true }) : readAllVisitsOnBackend();

/** The same for a backup: those of the phone with where they took place. */
export const readVisitsWithPlaces = async (): Promise<Visit[]> =>
  (await isOffline()) ? withPlaces(await readLocalVisits()) : readLocalVisits();

const emptyWithNote = (error: unknown): Visit[] => {
  console.error('[getAllLocalVisits] Error:', error);
  return [];
};

/** For display: empty when they cannot be read. */
export const getAllLocalVisits = (): Promise<Visit[]> => readLocalVisits().catch(emptyWithNote);

const visitsInShort = (isOnPhone: boolean, force: boolean) =>
  cachedVisits(() => (isOnPhone ? readVisitRows({ withImages: false }) : readAllVisitsOnBackend()), force);

/** As `getAllLocalVisitsCached`, strictly: what cannot be read is an error. */
export const readAllVisitsCached = async (): Promise<readonly Visit[]> =>
  visitsInShort(await isOffline(), false);

/** Of the backend's, without asking it: those that wait for the network, and those that were read last. */
export async function readKnownVisits(): Promise<Visit[]> {
  const waiting = await readWaitingVisits().catch(emptyWithNote);
  return [...waiting, ...visitsReadLast().filter(({ _pendingSync }) => !_pendingSync)];
}

/**
 * Like `getAllLocalVisits`, up to 20 s old and offline without `images`: for lists and figures. Without network those
 * that were read last, and those that wait for it.
 */
export async function getAllLocalVisitsCached({ force = false }: { force?: boolean } = {}): Promise<Visit[]> {
  const isOnPhone = await isOffline().catch(() => true);
  try {
    return [...(await visitsInShort(isOnPhone, force))];
  } catch (error) {
    return isOnPhone ? emptyWithNote(error) : readKnownVisits();
  }
}

/** By visit id, the number of pictures that `getAllLocalVisitsCached` has left out. */
export const countVisitImages = async (ids: readonly string[]): Promise<ReadonlyMap<string, number>> =>
  (await isOffline()) ? countRowImages(ids) : new Map();

/** Replaces the whole table of the phone, in either edition; customers' own lists stay. */
export const saveLocalVisits = (visits: readonly Visit[]): Promise<void> => replaceVisitsOnPhone(visits);
export { readVisitImagesIn } from './stores';
