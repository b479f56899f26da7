import { getApiBase } from '@/core/backend/apiClient';
import { makeId } from '@/core/lib/ids';
import type { Owned } from '@/core/session/account';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { timeOf } from '@/records/base/times';
import type { CustomerFields } from '@/records/base/types';

/** A site photo taken with the app's camera. */
export interface PhotoRecord extends Owned {
  /** The same on the phone and on the backend. */
  id: string;
  /** Address of the picture on the phone, or its path on the backend for records that only exist there. */
  photoUri: string;
  /** Address of the picture on the backend: a URL or a path. */
  remoteUri?: string;
  uploaded?: boolean;
  /** Why the last upload failed. */
  uploadError?: string;
  /** Whether the backend has the record with its picture. */
  metaSynced?: boolean;
  /** When it was taken, as an ISO time. */
  timestamp: string;
  /** Position in the map platform's coordinates (GCJ-02). */
  latitude: number | null;
  longitude: number | null;
  /** In metres. Only known on the phone that took the photo. */
  accuracy?: number;
  address: string;
  boundCustomerId?: string | number;
  boundCustomerName?: string;
  userId?: string;
  uploaderName?: string;
  /** In the network edition, when the backend first received the record. */
  createdAt: string;
}

export const generatePhotoId = (): string => makeId('photo', 9);

export const isLocalUri = (uri: string | null | undefined): boolean => Boolean(uri) && !isRemoteAddress(uri!);

/** Returns whether the picture only exists on this phone. */
export const isUnsent = ({ uploaded, photoUri }: PhotoRecord): boolean => !uploaded && isLocalUri(photoUri);

/** Returns the address for displaying a picture; paths on the backend become full URLs. */
export function resolvePhotoUri(uri: string | null | undefined): string {
  if (!uri) return '';
  return uri.startsWith('/uploads') ? getApiBase() + uri : uri;
}

export const photoDisplayUri = ({
  remoteUri,
  photoUri,
}: Pick<PhotoRecord, 'remoteUri' | 'photoUri'>): string => remoteUri || photoUri;

/** Returns when the photo was taken, or an empty string when unknown. */
export const captureTime = ({ timestamp, createdAt }: PhotoRecord): string => timestamp || createdAt || '';

const takenAt = (photo: PhotoRecord): number => timeOf(captureTime(photo)) || 0;

/** Sorts the newest first. Compares points in time, since the backend may write them in another time zone. */
export const byCaptureTime = (one: PhotoRecord, other: PhotoRecord): number => takenAt(other) - takenAt(one);

/** Returns the customer name that is stored with a photo. */
export const boundNameOf = (customer: CustomerFields | undefined): string =>
  customer?.shop_sign_name || customer?.company_name || customer?.name || '';
