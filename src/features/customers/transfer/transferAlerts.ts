import type { AlertOperations } from '@/ui';

/** How imports and exports speak to the user. */
export type TransferAlerts = Pick<AlertOperations, 'showSuccess' | 'showError' | 'showWarning'>;

export const reasonOf = (error: unknown, otherwise = '未知错误'): string =>
  (error as Error | null)?.message || otherwise;
