import type { AlertOperations } from '@/ui';

export type TransferAlerts = Pick<AlertOperations, 'showSuccess' | 'showError' | 'showWarning'>;
