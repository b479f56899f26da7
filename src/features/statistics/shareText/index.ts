import { countVisitImages } from '@/records/customers';

import type { Figures } from '../counting/figures';
import type { CustomerVisitGroup } from '../counting/visitRows';
import { loadShareSettings } from '../settings/shareSettings';
import { customShareText } from '../settings/shareTemplate';
import { classicText } from './classic';
import { compactText } from './compact';
import { customText } from './custom';

/**
 * Builds the text to share: the compact summary if it is turned on, else the user's template, else the classic
 * text.
 */
export async function buildShareText(figures: Figures): Promise<{ text: string; isCompact: boolean }> {
  const stored = await loadShareSettings().catch(() => null);
  if (stored?.compactMode) {
    return { text: (await peopleLine(figures)) + (await compactText(figures, stored)), isCompact: true };
  }
  const template = stored ? await customShareText.read() : '';
  const namesPictures = template ? template.includes('@现场照片') : figures.shareSettings.showPhotos;
  const counted = namesPictures ? { ...figures, groups: await withPictureCounts(figures.groups) } : figures;
  // A template is shared as the user wrote it, without a line that names the people.
  const text = template
    ? await customText(template, counted)
    : (await peopleLine(figures)) + classicText(counted);
  return { text, isCompact: false };
}

/**
 * Returns a line such as "人员：城区组", so that a group's work isn't taken for the sender's. Empty for the user's
 * own work.
 */
async function peopleLine({ sources }: Figures): Promise<string> {
  const people = await sources.describePeople();
  return people && `人员：${people}\n`;
}

/** Adds the number of pictures to each customer's first visit, the only one whose pictures are mentioned. */
async function withPictureCounts(groups: readonly CustomerVisitGroup[]): Promise<CustomerVisitGroup[]> {
  const counts = await countVisitImages(groups.map(({ visits: [first] }) => first.id));
  return groups.map(({ visits: [first, ...others], ...group }) => ({
    ...group,
    visits: [{ ...first, pictures: counts.get(first.id) ?? first.pictures }, ...others],
  }));
}
