import { chineseMomentText } from '@/core/lib/dateText';
import { timeOf } from '@/records/base/times';
import { isLocalUri, photoDisplayUri, type PhotoRecord, resolvePhotoUri } from '@/records/photos';
import type { Tone } from '@/ui/basics/theme';

/** What the list shows of a record. */

/** Returns the picture to show; only one on this phone if the backend doesn't accept pictures. */
export function shownPhotoUri(record: PhotoRecord, isUploadOn: boolean): string {
  const local = isLocalUri(record.photoUri) ? record.photoUri : '';
  return (isUploadOn && photoDisplayUri(record)) || local;
}

/** Returns text that isn't a time unchanged. */
export const formatTime = (value: string): string => chineseMomentText(timeOf(value)) || value;

interface Line {
  text: string;
  tone: Tone;
}

const SYNCED = '● 基本信息已同步';

export function uploaderLine({ metaSynced }: PhotoRecord, name: string | undefined): Line | null {
  if (name) return { text: `拍摄人：${name}${metaSynced ? `  ${SYNCED}` : ''}`, tone: 'purple' };
  return metaSynced ? { text: SYNCED, tone: 'success' } : null;
}

export function uploadLine(record: PhotoRecord, shownUri: string, hasFailed: boolean): Line | null {
  if (record.uploaded && shownUri && !isLocalUri(shownUri)) return { text: '● 已上传云端', tone: 'success' };
  if (hasFailed) return { text: '● 上传失败', tone: 'danger' };
  return shownUri ? null : { text: '● 照片未同步', tone: 'neutral' };
}

export interface Gallery {
  photos: { key: string; uri: string }[];
  index: number;
}

/**
 * Returns the pictures of the list for the viewer, starting with the opened record, or with the first one when
 * that has no picture.
 */
export function galleryOf(
  records: readonly PhotoRecord[],
  opened: PhotoRecord,
  isUploadOn: boolean,
): Gallery {
  const pages = (list: readonly PhotoRecord[], uriOf: (record: PhotoRecord) => string) =>
    list.map((record) => ({ key: record.id, uri: resolvePhotoUri(uriOf(record)) })).filter(({ uri }) => uri);
  const photos = pages(records, (record) => shownPhotoUri(record, isUploadOn));
  if (photos.length === 0) return { photos: pages([opened], photoDisplayUri), index: 0 };
  return {
    photos,
    index: Math.max(
      0,
      photos.findIndex(({ key }) => key === opened.id),
    ),
  };
}
