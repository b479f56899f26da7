import { type ApiAnswer, apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { definedFields } from '@/records/base/fields';
import { changeAnswers } from '@/records/base/answers/lastAnswers';
import { patientRequestOptions, RefusedError, requestOptions } from '@/records/base/requests';

import { isCameraUploadOn } from './modes';
import type { PhotoRecord } from './record';

const PHOTOS = '/api/v1/photo-records';
/** The most photos that the backend returns; there are no further pages. */
export const MOST_PHOTOS = 1000;
/** Name under which the last answer to the photo list is remembered. */
export const PHOTO_LIST = 'photos';

/** A photo in the backend's format. Missing values are null or left out. */
export interface NetPhoto {
  id: string;
  fileUrl?: string | null;
  takenAt?: string | null;
  createdAt?: string | null;
  latitude?: number | null;
  longitude?: number | null;
  address?: string | null;
  customerId?: string | number | null;
  customerName?: string | null;
  userId?: string | null;
  uploaderName?: string | null;
}

async function refusalIn(answer: ApiAnswer): Promise<RefusedError> {
  const envelope = await readEnvelope(answer);
  return new RefusedError(envelope.msg || `HTTP ${answer.status}`, answer.status, envelope);
}

/**
 * Converts a photo from the backend's format. If the backend doesn't accept pictures, its own aren't shown
 * either.
 */
function recordFrom(photo: NetPhoto, showsPictures: boolean): PhotoRecord {
  const file = (showsPictures && photo.fileUrl) || '';
  return {
    id: photo.id,
    photoUri: file,
    remoteUri: file,
    uploaded: file !== '',
    metaSynced: true,
    timestamp: photo.takenAt || photo.createdAt || '',
    latitude: photo.latitude ?? null,
    longitude: photo.longitude ?? null,
    address: photo.address || '',
    boundCustomerId: photo.customerId || undefined,
    boundCustomerName: photo.customerName || undefined,
    userId: photo.userId || undefined,
    uploaderName: photo.uploaderName || undefined,
    createdAt: photo.createdAt || '',
  };
}

/**
 * Combines the phone's record with the backend's, which is right about the owner and the customer. The
 * picture and position may only be on the phone.
 */
const merged = (own: PhotoRecord, other: PhotoRecord, showsPictures: boolean): PhotoRecord => ({
  ...own,
  ...other,
  photoUri: other.photoUri || own.photoUri,
  remoteUri: showsPictures ? other.remoteUri || own.remoteUri : '',
  uploaded: Boolean(other.uploaded || own.uploaded),
  latitude: other.latitude ?? own.latitude ?? null,
  longitude: other.longitude ?? own.longitude ?? null,
  address: other.address || own.address || '',
});

/** Throws when the photos can't be read. */
export async function listNetPhotos(): Promise<NetPhoto[]> {
  const answer = await apiFetch(`${PHOTOS}?limit=${MOST_PHOTOS}`);
  const { data } = await readEnvelope(answer);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return Array.isArray(data) ? (data as NetPhoto[]) : [];
}

/** Adds the backend's records to those of the phone. The result isn't sorted. */
export async function withPhotosOfBackend(
  own: readonly PhotoRecord[],
  answered: readonly NetPhoto[],
): Promise<PhotoRecord[]> {
  const showsPictures = await isCameraUploadOn();
  const records = new Map(own.map((record) => [record.id, record]));
  for (const photo of answered) {
    const present = records.get(photo.id);
    const record = recordFrom(photo, showsPictures);
    records.set(photo.id, present ? merged(present, record, showsPictures) : record);
  }
  return [...records.values()];
}

/** Creates the record, or updates the one with this id. Throws with the backend's reason. */
export async function postPhoto(id: string, fields: Readonly<Record<string, unknown>>): Promise<void> {
  const answer = await apiFetch(PHOTOS, patientRequestOptions('POST', { id, ...fields }));
  if (!answer.ok) throw await refusalIn(answer);
  changeAnswers<NetPhoto[]>(PHOTO_LIST, (photos) =>
    photos.map((photo) => (photo.id === id ? { ...photo, ...definedFields(fields) } : photo)),
  );
}

/** Returns all known fields of a record. `fileUrl` is only set when the picture is on the backend. */
export const detailsOf = (record: PhotoRecord) => ({
  fileUrl: (record.uploaded && record.remoteUri) || undefined,
  customerId: record.boundCustomerId || null,
  customerName: record.boundCustomerName || null,
  latitude: record.latitude,
  longitude: record.longitude,
  address: record.address || null,
  timestamp: record.timestamp,
});

/** Deletes a photo. Succeeds even if the backend no longer has it. */
export async function deleteNetPhoto(id: string): Promise<void> {
  const answer = await apiFetch(`${PHOTOS}/${encodeURIComponent(id)}`, requestOptions('DELETE'));
  if (!answer.ok && answer.status !== 404) throw await refusalIn(answer);
  changeAnswers<NetPhoto[]>(PHOTO_LIST, (photos) => photos.filter((photo) => photo.id !== id));
}
