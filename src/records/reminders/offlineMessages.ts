import { textEntry } from '@/core/storage/textEntry';

/**
 * The offline edition's list in the message centre. It contains customer names, so it is deleted together with
 * the customers.
 */
export const offlineMessages = textEntry('local_messages');
