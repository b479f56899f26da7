import { delay } from '@/core/lib/async';
import { pendingCustomers, readPendingCustomersText, VISIT_PART } from '@/records/customers';
import { keptPictures } from '@/records/files/keptFiles';
import { isDataUri } from '@/records/files/persistentUri';
import type { Part } from '@/records/queue';

const picturesIn = ({ kind, data }: Part): string[] =>
  kind === VISIT_PART && Array.isArray(data.images) ? (data.images as string[]) : [];

async function move(): Promise<void> {
  if (!(await readPendingCustomersText())?.includes('"data:')) return;
  const pictures = new Set<string>();
  await pendingCustomers.changeParts((part) => {
    for (const picture of picturesIn(part)) if (isDataUri(picture)) pictures.add(picture);
    return part;
  });
  const files = new Map<string, string>();
  for (const picture of pictures) {
    const [file] = await keptPictures([picture]).catch(() => []);
    if (file) files.set(picture, file);
    // Each takes a while, in which the screen would stand still.
    await delay(0);
  }
  await pendingCustomers.changeParts((part) => {
    const images = picturesIn(part);
    if (!images.some((picture) => files.has(picture))) return part;
    return {
      ...part,
      data: { ...part.data, images: images.map((picture) => files.get(picture) ?? picture) },
    };
  });
}

let moving: Promise<void> | null = null;

/**
 * The version before kept the pictures of waiting visits in the queue itself, whose text is written with every answer.
 * They become files, whoever's they are. One write puts all their names into the queue, which holds the pictures until
 * then. Tried once in a run of the app; never fails, and what cannot be moved is sent as it is.
 */
export const moveOlderVisitPictures = (): Promise<void> =>
  (moving ??= move().catch((error: unknown) =>
    console.info('[olderVisitPictures] 早先的拜访照片仍在队列中:', error),
  ));
