import { makeId } from '@/core/lib/ids';

import { cappedLog } from './cappedLog';

/** What was exported, imported, backed up and restored, and how it ended. Offered to screens; none shows it. */
export interface OperationRecord {
  id: string;
  /** An ISO time. */
  timestamp: string;
  type: 'export' | 'import' | 'backup' | 'restore';
  action: string;
  status: 'success' | 'failed';
  message: string;
  itemCount?: number;
}

const log = cappedLog<OperationRecord>('operation_records', 100);

/** Logs an operation. Never throws: the operation mustn't fail because it can't be logged. */
export async function saveOperationRecord(entry: Omit<OperationRecord, 'id' | 'timestamp'>): Promise<void> {
  await log
    .add({ ...entry, id: makeId('op', 9), timestamp: new Date().toISOString() })
    .catch((error: unknown) => console.error('[OperationRecord] Save error:', error));
}

export const getOperationRecords = (): Promise<OperationRecord[]> => log.read().catch(() => []);

export const clearOperationRecords = log.clear;

const modeLabel = (mode: string) =>
  mode === 'overwrite' ? '全覆盖' : mode === 'merge' ? '智能合并' : '跳过';

const ending = (isDone: boolean, message: string | undefined, done: string, failed: string) =>
  ({ status: isDone ? 'success' : 'failed', message: message || (isDone ? done : failed) }) as const;

export const recordExport = (kind: string, itemCount: number, isDone: boolean, message?: string) =>
  saveOperationRecord({
    type: 'export',
    action: `导出${kind}`,
    ...ending(isDone, message, `成功导出 ${itemCount} 条数据`, '导出失败'),
    itemCount,
  });

export const recordImport = (
  kind: string,
  mode: string,
  itemCount: number,
  isDone: boolean,
  message?: string,
) =>
  saveOperationRecord({
    type: 'import',
    action: `导入${kind}（${modeLabel(mode)}模式）`,
    ...ending(isDone, message, `成功导入 ${itemCount} 条数据`, '导入失败'),
    itemCount,
  });

export const recordBackup = (withPhotos: boolean, isDone: boolean, message?: string) =>
  saveOperationRecord({
    type: 'backup',
    action: withPhotos ? '备份（含照片）' : '备份（仅数据）',
    ...ending(isDone, message, '备份成功', '备份失败'),
  });

export const recordRestore = (mode: string, isDone: boolean, message?: string) =>
  saveOperationRecord({
    type: 'restore',
    action: `恢复备份（${modeLabel(mode)}模式）`,
    ...ending(isDone, message, '恢复成功', '恢复失败'),
  });
