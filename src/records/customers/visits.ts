import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { answerOrHeld } from '@/records/base/answers/lateAnswers';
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
  countVisitsAgain,
  finishVisits,
  prepareRestoredVisits,
  readMarkedVisitsOnPhone,
} from './onPhone/restoringVisits';
export { readVisitImagesIn, removeAllVisitLists } from './onPhone/visitStores';

/**
 * One customer's visits, for screens. Fails when there is nothing to show and they cannot be read. On the phone only the
 * visit `pictured` comes with its pictures: all of them may be more than the memory.
 */
export const readShownVisits = async (customerId: string, pictured?: string): Promise<ShownVisits> => {
  if ((await getAppMode()) === 'network')
    return readShownVisitsOnBackend(customerId, { mayBeMissing: false });
  const visits = await readVisitList(customerId);
  const isPictured = ({ id }: Visit) => String(id) === pictured;
  const [whole] = await addImages(visits.filter(isPictured));
  return { visits: visits.map((visit) => (whole && isPictured(visit) ? whole : visit)), isWhole: true };
};

/** The same for a form or page that can do without visits. Offline an unreadable list is an error. */
export async function getLocalVisits(customerId: string, { withImages = true } = {}): Promise<Visit[]> {
  if ((await getAppMode()) === 'network')
    return (await readShownVisitsOnBackend(customerId, { mayBeMissing: true })).visits;
  const visits = await readVisitList(customerId);
  return withImages ? addImages(visits) : visits;
}

/** One customer's visits, strictly: what cannot be read is an error in either edition. On the phone without pictures. */
export const readCustomerVisits = async (customerId: string): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readVisitList(customerId) : readVisitsOnBackend(customerId);

/** Answers the new visit's id. */
export const addLocalVisit = async (customerId: string, visit: VisitFields): Promise<string> =>
  (await getAppMode()) === 'offline'
    ? addVisitOnPhone(customerId, visit)
    : addVisitOnBackend(customerId, visit);

/** False when there is no such visit. Offered to features; none calls it. */
export const updateLocalVisit = async (visitId: string, changes: VisitFields): Promise<boolean> =>
  (await getAppMode()) === 'offline'
    ? updateVisitOnPhone(visitId, changes)
    : updateVisitOnBackend(visitId, changes);

export const deleteLocalVisit = async (customerId: string, visitId: string): Promise<void> =>
  (await getAppMode()) === 'offline'
    ? deleteVisitOnPhone(customerId, visitId)
    : deleteVisitOnBackend(visitId);

/** Hands all visits of one customer to another, for merges. Fails when some could not be moved. */
export const moveLocalVisits = async (fromId: string, toId: string): Promise<void> =>
  (await getAppMode()) === 'offline' ? moveVisitsOnPhone(fromId, toId) : moveVisitsOnBackend(fromId, toId);

/** All visits of all customers, strictly: what cannot be read is an error. For backups and merges. */
export const readLocalVisits = async (): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readVisitRows({ withImages: true }) : readAllVisitsOnBackend();

/** The same for a backup: those of the phone with where they took place. */
export const readVisitsWithPlaces = async (): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readVisitsOnPhone() : readLocalVisits();

/** The same for an export, which writes visits one by one through `withMarkedPictures`: only then are pictures read. */
export const readVisitsWithMarks = async (): Promise<Visit[]> =>
  (await getAppMode()) === 'offline' ? readMarkedVisitsOnPhone() : readLocalVisits();

const emptyWithNote = (error: unknown): Visit[] => {
  console.error('[getAllLocalVisits] Error:', error);
  return [];
};

/** For display: empty when they cannot be read. Offered to features; none calls it. */
export const getAllLocalVisits = (): Promise<Visit[]> => readLocalVisits().catch(emptyWithNote);

const visitsInShort = (isOnPhone: boolean) =>
  fetchNetListCached('visits', '', () =>
    isOnPhone ? readVisitRows({ withImages: false }) : readAllVisitsOnBackend(),
  );

/** As `getAllLocalVisitsCached`, strictly: what cannot be read is an error. */
export const readAllVisitsCached = async (): Promise<readonly Visit[]> =>
  visitsInShort((await getAppMode()) === 'offline');

export interface AllVisits extends ShownVisits {
  /** Whether all visits of a customer are among them. */
  areKnownOf: (customerId: string) => boolean;
  /** The answer, while it is still awaited. */
  rest?: Promise<unknown>;
}

const ofEverybody = () => true;
const ofNobody = () => false;

/**
 * All visits for lists, up to 20 s old and offline without `images`. While the backend has not answered them all, those
 * that it has answered so far or before, and those that wait for it: then `isWhole` is false.
 */
export async function readVisitsInShort(): Promise<AllVisits> {
  if ((await getAppModeOr('offline')) === 'offline') {
    return visitsInShort(true).then(
      (visits) => ({ visits, isWhole: true, areKnownOf: ofEverybody }),
      (error: unknown) => ({ visits: emptyWithNote(error), isWhole: false, areKnownOf: ofNobody }),
    );
  }
  const ask = async () => ({ visits: await visitsInShort(false), areKnownOf: ofEverybody });
  const { value, isAnswered: isWhole, rest } = await answerOrHeld(ALL_VISITS, ask, readVisitsSoFar);
  return { ...value, visits: [...value.visits], isWhole, rest };
}

/** The same for screens that do not tell whether they are all. */
export const getAllLocalVisitsCached = async (): Promise<Visit[]> => (await readVisitsInShort()).visits;

/** By visit id, the number of pictures that `getAllLocalVisitsCached` has left out. */
export const countVisitImages = async (ids: readonly string[]): Promise<ReadonlyMap<string, number>> =>
  (await getAppMode()) === 'offline' ? countRowImages(ids) : new Map();

/** Replaces the whole table of the phone, in either edition; customers' own lists stay. */
export const saveLocalVisits = (visits: readonly Visit[]): Promise<void> => replaceVisitsOnPhone(visits);
