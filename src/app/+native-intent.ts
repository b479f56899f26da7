import { isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';

/**
 * Handles links from other apps. While nobody is signed in, they only start the app: most screens would show what
 * the last user hasn't sent yet.
 */
export const redirectSystemPath = async ({ path }: { path: string }): Promise<string> =>
  (await isSessionReadyForNotificationNavigation()) ? path : '/';
