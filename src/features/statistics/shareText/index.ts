import { countVisitImages } from '@/records/customers';

import type { Figures } from '../counting/figures';
import type { CustomerVisitGroup } from '../counting/visitRows';
import { loadShareSettings } from '../settings/shareSettings';
import { customShareText } from '../settings/shareTemplate';
import { classicText } from './classic';
import { compactText } from './compact';
import { customText } from './custom';

/** Begins with whose work it tells of, unless that is the user's own. */
export async function buildShareText(figures: Figures): Promise<{ text: string; isCompact: boolean }> {
  const [people, { text, isCompact }] = await Promise.all([figures.sources.peopleNamed(), textOf(figures)]);
  return { text: people ? `人员：${people}\n${text}` : text, isCompact };
}

/** In the form that is stored at this moment: the compact summary, else the user's template, else the classic text. */
async function textOf(figures: Figures): Promise<{ text: string; isCompact: boolean }> {
  const stored = await loadShareSettings().catch(() => null);
  if (stored?.compactMode) return { text: await compactText(figures, stored), isCompact: true };
  const template = stored ? await customShareText.read() : '';
  const namesPictures = template ? template.includes('@现场照片') : figures.shareSettings.showPhotos;
  const counted = namesPictures ? { ...figures, groups: await withPictureCounts(figures.groups) } : figures;
  return { text: template ? await customText(template, counted) : classicText(counted), isCompact: false };
}

/** Of each customer's first visit, the only one whose pictures are named. */
async function withPictureCounts(groups: readonly CustomerVisitGroup[]): Promise<CustomerVisitGroup[]> {
  const counts = await countVisitImages(groups.map(({ visits: [first] }) => first.id));
  return groups.map(({ visits: [first, ...others], ...group }) => ({
    ...group,
    visits: [{ ...first, pictures: counts.get(first.id) ?? first.pictures }, ...others],
  }));
}
