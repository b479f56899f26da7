import { textEntry } from '@/core/storage/textEntry';

/** Where the message centre keeps the offline edition's list, which names customers and goes when they do. */
export const offlineMessages = textEntry('local_messages');
