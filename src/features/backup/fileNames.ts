import { todayKey } from '@/core/lib/dateKeys';
import { timeText } from '@/core/lib/dateText';

/** Returns the current minute for the name of a backup: "20250307_0905". */
export const minuteStamp = (): string =>
  `${todayKey().replaceAll('-', '')}_${timeText(Date.now()).replace(':', '')}`;

/** Folder for copies of full backups, in the download folder or among the app's own files. */
export const COPY_FOLDER = '数据备份/';

export const lastPartOf = (path: string): string => path.slice(path.lastIndexOf('/') + 1);

export const ZIP_TYPE = 'application/zip';
export const JSON_TYPE = 'application/json';
