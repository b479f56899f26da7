import type { AlertOperations } from '@/ui';

/** How imports and exports speak to the user. */
export type TransferAlerts = Pick<AlertOperations, 'showSuccess' | 'showError' | 'showWarning'>;
