import { openLink } from '@/platform/linking';

/** Opens the first link that an installed app accepts, which only trying can tell; false if none does. */
export async function openFirstLink(links: readonly string[]): Promise<boolean> {
  for (const link of links) {
    try {
      await openLink(link);
      return true;
    } catch {
      // try the next one
    }
  }
  return false;
}
