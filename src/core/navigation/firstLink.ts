import { openLink } from '@/platform/linking';

/** Opens the first link that an app takes, which shows only when it is tried. False when none was taken. */
export async function openFirstLink(links: readonly string[]): Promise<boolean> {
  for (const link of links) {
    try {
      await openLink(link);
      return true;
    } catch {
      // the next one
    }
  }
  return false;
}
