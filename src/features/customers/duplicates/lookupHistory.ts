import { jsonList } from '@/core/storage/jsonEntry';

/** What was looked up among everybody's customers, the newest first. */
export const storedHistory = jsonList<unknown>('customer_duplicate_history');
