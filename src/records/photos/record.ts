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
  /** The picture on the phone; of records that only the backend knows, its path there. */
  photoUri: string;
  /** The picture on the backend, as it was answered: a web address or a path. */
  remoteUri?: string;
  uploaded?: boolean;
  /** Why the last upload failed. */
  uploadError?: string;
  /** The backend knows the record with its picture. */
  metaSynced?: boolean;
  /** When it was taken, as an ISO time. */
  timestamp: string;
  /** GCJ-02 */
  latitude: number | null;
  longitude: number | null;
  /** Metres; known on the phone that has taken it. */
  accuracy?: number;
  address: string;
  boundCustomerId?: string | number;
  boundCustomerName?: string;
  userId?: string;
  uploaderName?: string;
  /** In the network edition, when the backend first heard of it. */
  createdAt: string;
}

export const generatePhotoId = (): string => makeId('photo', 9);

export const isLocalUri = (uri: string | null | undefined): boolean => Boolean(uri) && !isRemoteAddress(uri!);

/** Its picture is on this phone alone. */
export const isUnsent = ({ uploaded, photoUri }: PhotoRecord): boolean => !uploaded && isLocalUri(photoUri);

/** The address under which a picture is shown: paths of the backend become whole addresses. */
export function resolvePhotoUri(uri: string | null | undefined): string {
  if (!uri) return '';
  return uri.startsWith('/uploads') ? getApiBase() + uri : uri;
}

export const photoDisplayUri = ({
  remoteUri,
  photoUri,
}: Pick<PhotoRecord, 'remoteUri' | 'photoUri'>): string => remoteUri || photoUri;

/** When the photo was taken; the empty text when the record does not tell. */
export const captureTime = ({ timestamp, createdAt }: PhotoRecord): string => timestamp || createdAt || '';

const takenAt = (photo: PhotoRecord): number => timeOf(captureTime(photo)) || 0;

/** Newest first, whether the phone has written the time or the backend, which may tell it in another zone. */
export const byCaptureTime = (one: PhotoRecord, other: PhotoRecord): number => takenAt(other) - takenAt(one);

/** The name under which photos are bound to a customer. */
export const boundNameOf = (customer: CustomerFields | undefined): string =>
  customer?.shop_sign_name || customer?.company_name || customer?.name || '';
