import { chineseMomentText } from '@/core/lib/dateText';
import { timeOf } from '@/records/base/times';
import { isLocalUri, photoDisplayUri, type PhotoRecord, resolvePhotoUri } from '@/records/photos';
import type { Tone } from '@/ui/basics/theme';

/** What the list shows of a record. */

/** While the backend takes no pictures, only those on this phone are shown. */
export function shownPhotoUri(record: PhotoRecord, isUploadOn: boolean): string {
  const local = isLocalUri(record.photoUri) ? record.photoUri : '';
  return (isUploadOn && photoDisplayUri(record)) || local;
}

/** What is no time is shown as it is. */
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

/** The pictures of a list for the viewer, opened on one record, or on the first picture when that one has none. */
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
