import { toLocalDateKey } from '@/core/lib/dateKeys';
import { momentText } from '@/core/lib/dateText';
import { timeOf, toDate } from '@/core/lib/moments';

import { cappedLog } from './cappedLog';

/** The backups and imports that the data screen lists. Nothing here fails, and nothing touches their files. */

export interface RecordCount {
  customers: number;
  visits: number;
  outcallCustomers: number;
  fuelRecords: number;
  reminders: number;
  messages: number;
  contractWarnings: number;
  /** Number of photos, or `WITH_PHOTOS`. */
  photos: number;
  sitePhotos?: number;
  electricityBills?: number;
  pdfFiles?: number;
}

/** Marks a backup that carries the photo files. */
export const WITH_PHOTOS = -1;

export interface DateRange {
  earliest?: string | null;
  latest?: string | null;
}

export interface BackupRecord {
  id: string;
  /** An ISO time. */
  timestamp: string;
  fileName: string;
  fileType: 'json' | 'zip';
  /** Missing for imports. */
  localFilePath?: string;
  /** An export unless given. */
  type?: 'import' | 'export';
  recordCount: RecordCount;
  dateRange: DateRange;
  totalRecords: number;
}

export type NewBackupRecord = Omit<BackupRecord, 'id' | 'totalRecords'>;

const history = cappedLog<BackupRecord>('@backup_history', 20);

async function quietly<Result>(text: string, work: () => Promise<Result>): Promise<Result | undefined> {
  try {
    return await work();
  } catch (error) {
    console.error(text, error);
    return undefined;
  }
}

export const getBackupHistory = async (): Promise<BackupRecord[]> =>
  (await quietly('Get backup history error:', history.read)) ?? [];

export async function addBackupRecord(record: NewBackupRecord): Promise<void> {
  await quietly('Add backup record error:', () => {
    const counts = Object.values(record.recordCount) as number[];
    const totalRecords = counts.reduce((sum, count) => sum + Math.max(0, count || 0), 0);
    return history.add({ ...record, id: `backup_${Date.now()}`, totalRecords });
  });
}

export async function deleteBackupRecord(id: string): Promise<void> {
  await quietly('Delete backup record error:', () => history.remove(id));
}

export const clearBackupHistory = (): Promise<void> => quietly('Clear backup history error:', history.clear);

/** Returns the time of the newest record, whatever its kind. Offered to screens; none calls it. */
export async function getLastBackupTime(): Promise<Date | null> {
  const [newest] = (await quietly('Get last backup time error:', history.read)) ?? [];
  return newest ? toDate(newest.timestamp) : null;
}

/** Returns how long ago a backup was made; from a week on, its date. */
export function formatBackupTime(time: string): string {
  const minutes = Math.floor((Date.now() - timeOf(time)) / 60_000);
  const hours = Math.floor(minutes / 60);
  const days = Math.floor(hours / 24);
  if (minutes < 1) return '刚刚';
  if (minutes < 60) return `${minutes} 分钟前`;
  if (hours < 24) return `${hours} 小时前`;
  return days < 7 ? `${days} 天前` : momentText(time);
}

export function formatDateRange({ earliest, latest }: DateRange = {}): string {
  if (!earliest || !latest) return '无数据';
  if (earliest === latest) return toLocalDateKey(earliest);
  return `${toLocalDateKey(earliest)} ~ ${toLocalDateKey(latest)}`;
}
