import { readStoredList } from '@/records/base/sitePhotos';
import type { Visit } from '@/records/base/types';

import { readImageAt } from './visitStores';

/**
 * Visits of the phone hold their pictures in themselves, together more than its memory. Who writes them all down reads
 * them with a mark in place of each picture, and puts that there when its visit is written.
 */
const MARK = 'picture-in-visit:';
const MARKS = /picture-in-visit:(\d+)\/([^"\\]+)/g;

/** Its text is the same in JSON, however deep it stands there: Base64 may come in lines. */
const isPlainPicture = (address: unknown): boolean =>
  typeof address === 'string' && address.startsWith('data:') && !/["\\\s]/.test(address);

export function withMarks(visit: Visit): Visit {
  const images = readStoredList(visit.images);
  if (!images?.some(isPlainPicture)) return visit;
  const id = encodeURIComponent(visit.id);
  const marked = images.map((address, place) =>
    isPlainPicture(address) ? `${MARK}${place}/${id}` : address,
  );
  return { ...visit, images: JSON.stringify(marked) };
}

/** A visit with its pictures in place of their marks. */
export async function withoutMarks<Given extends Pick<Visit, 'images'>>(visit: Given): Promise<Given> {
  const { images } = visit;
  if (typeof images !== 'string' || !images.includes(MARK)) return visit;
  return { ...visit, images: await withMarkedPictures(images) };
}

/** A text with the pictures in place of their marks; of one that is gone meanwhile nothing. */
export async function withMarkedPictures(text: string): Promise<string> {
  if (!text.includes(MARK)) return text;
  const pieces: string[] = [];
  let end = 0;
  for (const { 0: mark, 1: place, 2: id, index } of text.matchAll(MARKS)) {
    pieces.push(text.slice(end, index), await readImageAt(decodeURIComponent(id!), Number(place)));
    end = index + mark.length;
  }
  return [...pieces, text.slice(end)].join('');
}
