import { jsonList } from '@/core/storage/jsonEntry';

/** Recent duplicate searches, newest first. */
export const storedHistory = jsonList<unknown>('customer_duplicate_history');
