import { makeId } from '@/core/lib/ids';
import { toLocalDateKey } from '@/core/lib/dateKeys';
import { definedFields } from '@/records/base/fields';
import { isRemoteAddress, readSitePhotos } from '@/records/base/sitePhotos';
import { dayOf } from '@/records/base/times';
import type { VisitFields } from '@/records/base/types';
import type { Part } from '@/records/queue';

/** The parts that visits are queued as. */
export const VISIT_PART = 'visit';
export const VISIT_CHANGE_PART = 'visitChange';
/** Uploads the pictures of a visit and updates its picture list. */
export const VISIT_PICTURES_PART = 'visitPictures';

/** Deletes a visit that the app has added for a photo, once the user's own visit has arrived. */
export const MADE_UP_PART = 'madeUpVisit';

/** The data of parts that belong to a visit. */
export interface OfVisit {
  visit: string;
}

export interface VisitPictures extends OfVisit {
  images: string[];
  /**
   * The pictures before the user's change, to tell it from changes that colleagues have made since. Data URLs are
   * left out.
   */
  before?: readonly string[];
}

export const isUnsentVisit = (id: string): boolean => id.startsWith('local_visit_');

export const newVisitId = (): string => makeId('local_visit', 9);

let lastSecond = 0;

/**
 * Returns the day of a visit with the present time, to the second. If the answer to the visit is lost, it is
 * recognised on the backend by this time, so no two visits get the same.
 */
function ownSecond(day: string): string {
  lastSecond = Math.max(Math.floor(Date.now() / 1000), lastSecond + 1);
  const time = new Date(lastSecond * 1000);
  const two = (value: number) => String(value).padStart(2, '0');
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(':');
  return `${day || toLocalDateKey(time)}T${clock}`;
}

const picturesPart = (visit: string, images: readonly string[], before?: readonly string[]): Part => ({
  kind: VISIT_PICTURES_PART,
  key: makeId('pictures', 9),
  data: { visit, images, before: before?.filter((address) => !address.startsWith('data:')) },
  ...(isUnsentVisit(visit) && { after: visit }),
});

/**
 * Creates the parts of a new visit. Pictures from this phone are added afterwards, by a change of its picture
 * list.
 */
export function visitParts(visit: VisitFields): Part[] {
  const id = visit.id || newVisitId();
  const { images, ...fields } = definedFields(visit);
  const all = readSitePhotos(images);
  const data = {
    ...fields,
    id,
    visitDate: ownSecond(dayOf(visit.visitDate)),
    images: all.filter(isRemoteAddress),
  };
  const own: Part = { kind: VISIT_PART, key: id, data };
  return all.every(isRemoteAddress) ? [own] : [own, picturesPart(id, all, [])];
}

/**
 * Creates the parts of a changed visit, with only the changed fields. The picture list always has a part of its
 * own, because an earlier one may still be waiting.
 */
export function visitChangeParts(
  visit: string,
  changes: VisitFields,
  imagesBefore?: readonly string[],
): Part[] {
  const { images, ...fields } = definedFields(changes);
  const parts: Part[] = [];
  if (Object.keys(fields).length > 0) {
    const after = isUnsentVisit(visit) && { after: visit };
    parts.push({ kind: VISIT_CHANGE_PART, key: makeId('change', 9), data: { ...fields, visit }, ...after });
  }
  return images === undefined ? parts : [...parts, picturesPart(visit, readSitePhotos(images), imagesBefore)];
}

export const madeUpPart = (madeUp: string, { id = '', visitDate }: VisitFields): Part => ({
  kind: MADE_UP_PART,
  key: `made_up_${id}`,
  data: { madeUp, day: dayOf(visitDate) },
  after: id,
});
