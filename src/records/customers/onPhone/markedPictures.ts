import { readStoredList } from '@/records/base/fields';
import type { Visit } from '@/records/base/types';

import { readImageAt } from './visitStores';

/**
 * Visits on the phone contain their pictures, which together don't fit into memory. To export all visits, they
 * are read with a mark in place of each picture, which is only read when its visit is written.
 */
const MARK = 'picture-in-visit:';
const MARKS = /picture-in-visit:(\d+)\/([^"\\]+)/g;

/** Tells whether a picture reads the same within JSON, at any depth. Base64 with line breaks doesn't. */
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

/** Returns a visit with its pictures in place of the marks. */
export async function withoutMarks<Given extends Pick<Visit, 'images'>>(visit: Given): Promise<Given> {
  const { images } = visit;
  if (typeof images !== 'string' || !images.includes(MARK)) return visit;
  return { ...visit, images: await withMarkedPictures(images) };
}

/**
 * Replaces the marks in a text by their pictures. A picture that was deleted in the meantime becomes empty
 * text.
 */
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
