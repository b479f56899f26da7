import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { answerOrCached } from '@/records/base/answers/lateAnswers';
import { fetchNetListCached } from '@/records/base/answers/networkListCache';
import type { Visit, VisitFields } from '@/records/base/types';

import {
  addVisitOnBackend,
  deleteVisitOnBackend,
  moveVisitsOnBackend,
  updateVisitOnBackend,
} from './onBackend/savingVisits';
import {
  ALL_VISITS,
  readAllVisitsOnBackend,
  readShownVisitsOnBackend,
  readVisitsOnBackend,
  readVisitsSoFar,
  type ShownVisits,
} from './onBackend/shownVisits';
import { readMarkedVisitsOnPhone, readVisitsOnPhone } from './onPhone/restoringVisits';
import {
  addVisitOnPhone,
  deleteVisitOnPhone,
  moveVisitsOnPhone,
  replaceVisitsOnPhone,
  updateVisitOnPhone,
} from './onPhone/visits';
import { addImages, countRowImages, readVisitList, readVisitRows } from './onPhone/visitStores';

/** Contacts with customers (visits on site, calls, recorded changes), in both editions. */

export { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
export { withMarkedPictures, withoutMarks } from './onPhone/markedPictures';
export { readKnownVisits } from './onBackend/shownVisits';
export {
  completeInterruptedVisits,
  countVisitsAgain,
  prepareRestoredVisits,
  readMarkedVisitsOnPhone,
} from './onPhone/restoringVisits';
export { readVisitImagesIn, removeAllVisitLists } from './onPhone/visitStores';

/**
 * Reads one customer's visits for a screen. Fails if they can't be read and none are cached. On the phone only
 * the visit `pictured` comes with its pictures, because all of them may not fit into memory.
 */
export const readShownVisits = async (customerId: string, pictured?: string): Promise<ShownVisits> => {
  if ((await getAppMode()) === 'network')
    return readShownVisitsOnBackend(customerId, { mayBeMissing: false });
  const visits = await readVisitList(customerId);
  const isPictured = ({ id }: Visit) => String(id) === pictured;
  const [whole] = await addImages(visits.filter(isPictured));
  return { visits: visits.map((visit) => (whole && isPictured(visit) ? whole : visit)), isWhole: true };
};

/**
 * Reads one customer's visits for a form or page that also works without them. Offline, an unreadable list is
 * an error.
 */
export async function getLocalVisits(customerId: string, { withImages = true } = {}): Promise<Visit[]> {
  if ((await getAppMode()) === 'network')
    return (await readShownVisitsOnBackend(customerId, { mayBeMissing: true })).visits;
  const visits = await readVisitList(customerId);
  return withImages ? addImages(visits) : visits;
}

/**
 * Reads one customer's visits, and fails in either edition if that isn't possible. On the phone they come
 * without pictures.
 */
export const readCustomerVisits = async (customerId: string): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readVisitList(customerId) : readVisitsOnBackend(customerId);

/** Adds a visit and returns its id. */
export const addLocalVisit = async (customerId: string, visit: VisitFields): Promise<string> =>
  (await getAppMode()) === 'offline'
    ? addVisitOnPhone(customerId, visit)
    : addVisitOnBackend(customerId, visit);

/** Returns false when there is no such visit. Offered to features; none calls it. */
export const updateLocalVisit = async (visitId: string, changes: VisitFields): Promise<boolean> =>
  (await getAppMode()) === 'offline'
    ? updateVisitOnPhone(visitId, changes)
    : updateVisitOnBackend(visitId, changes);

export const deleteLocalVisit = async (customerId: string, visitId: string): Promise<void> =>
  (await getAppMode()) === 'offline'
    ? deleteVisitOnPhone(customerId, visitId)
    : deleteVisitOnBackend(visitId);

/** Moves all visits of one customer to another, for merges. Fails if some couldn't be moved. */
export const moveLocalVisits = async (fromId: string, toId: string): Promise<void> =>
  (await getAppMode()) === 'offline' ? moveVisitsOnPhone(fromId, toId) : moveVisitsOnBackend(fromId, toId);

/** Reads all visits of all customers, for backups and merges. Fails if they can't be read. */
export const readLocalVisits = async (): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readVisitRows({ withImages: true }) : readAllVisitsOnBackend();

/** Works like `readLocalVisits`, for backups: visits on the phone come with their locations. */
export const readVisitsWithPlaces = async (): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readVisitsOnPhone() : readLocalVisits();

/**
 * Works like `readVisitsWithPlaces`, for exports: pictures are replaced by marks, and only read when
 * `withMarkedPictures` writes the visit.
 */
export const readVisitsWithMarks = async (): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readMarkedVisitsOnPhone() : readLocalVisits();

const emptyWithNote = (error: unknown): Visit[] => {
  console.error('[getAllLocalVisits] Error:', error);
  return [];
};

/** Reads for display: returns an empty list on failure. Offered to features; none calls it. */
export const getAllLocalVisits = (): Promise<Visit[]> => readLocalVisits().catch(emptyWithNote);

const visitsForLists = (isOnPhone: boolean) =>
  fetchNetListCached('visits', '', () =>
    isOnPhone ? readVisitRows({ withImages: false }) : readAllVisitsOnBackend(),
  );

/** Works like `getAllLocalVisitsCached`, but fails if the visits can't be read. */
export const readAllVisitsCached = async (): Promise<readonly Visit[]> =>
  visitsForLists((await getAppMode()) === 'offline');

export interface AllVisits extends ShownVisits {
  /** Tells whether `visits` has all visits of a customer. */
  areKnownOf: (customerId: string) => boolean;
  /** The pending answer, while the request is in flight. */
  rest?: Promise<unknown>;
}

const ofEverybody = () => true;
const ofNobody = () => false;

/**
 * Reads all visits for lists. They are up to 20 seconds old and, offline, have no `images`. `isWhole` is false
 * while the backend hasn't sent all of them: the result then has the visits known so far and those not yet
 * sent.
 */
export async function readVisitsForLists(): Promise<AllVisits> {
  if ((await getAppModeOr('offline')) === 'offline') {
    return visitsForLists(true).then(
      (visits) => ({ visits, isWhole: true, areKnownOf: ofEverybody }),
      (error: unknown) => ({ visits: emptyWithNote(error), isWhole: false, areKnownOf: ofNobody }),
    );
  }
  const ask = async () => ({ visits: await visitsForLists(false), areKnownOf: ofEverybody });
  const { value, isAnswered: isWhole, rest } = await answerOrCached(ALL_VISITS, ask, readVisitsSoFar);
  return { ...value, visits: [...value.visits], isWhole, rest };
}

/** Reads all visits for screens that don't show whether they are complete. */
export const getAllLocalVisitsCached = async (): Promise<Visit[]> => (await readVisitsForLists()).visits;

/** Returns the number of pictures by visit id. `getAllLocalVisitsCached` leaves the pictures out. */
export const countVisitImages = async (ids: readonly string[]): Promise<ReadonlyMap<string, number>> =>
  (await getAppMode()) === 'offline' ? countRowImages(ids) : new Map();

/** Replaces the phone's whole visit table, in either edition. The customers' own lists stay. */
export const saveLocalVisits = (visits: readonly Visit[]): Promise<void> => replaceVisitsOnPhone(visits);
