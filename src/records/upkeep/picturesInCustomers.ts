import { delay } from '@/core/lib/async';
import {
  readSitePhotoEntries,
  readSitePhotos,
  sitePhotoAddress,
  writeSitePhotos,
} from '@/records/base/sitePhotos';
import type { Customer } from '@/records/base/types';
import { changeLocalCustomers, readCustomersText, readLocalCustomersRaw } from '@/records/customers';
import { keptPictures } from '@/records/files/keptFiles';
import { isDataUri } from '@/records/files/persistentUri';

const picturesIn = ({ site_photos }: Customer): string[] => readSitePhotos(site_photos).filter(isDataUri);

async function move(): Promise<void> {
  if (!(await readCustomersText())?.includes('"data:')) return;
  const files = new Map<string, string>();
  for (const picture of new Set((await readLocalCustomersRaw()).flatMap(picturesIn))) {
    const [file] = await keptPictures([picture]).catch(() => []);
    if (file) files.set(picture, file);
    // Each takes a while, in which the screen would stand still.
    await delay(0);
  }
  if (files.size === 0) return;
  await changeLocalCustomers((list) =>
    list.map((customer) => {
      if (!picturesIn(customer).some((picture) => files.has(picture))) return customer;
      const photos = readSitePhotoEntries(customer.site_photos).map((entry) => {
        const uri = files.get(sitePhotoAddress(entry));
        if (!uri) return entry;
        return typeof entry === 'string' ? uri : { ...entry, uri };
      });
      return { ...customer, site_photos: writeSitePhotos(photos) };
    }),
  );
}

let moving: Promise<void> | null = null;

/**
 * The version before kept site photos in their customers' records, and its backups bring them back: two hundred of them,
 * and the phone can't read its list of customers any more. They become files; one write puts all their names into the
 * list, which holds the pictures until then. Tried once in a run of the app; never fails.
 */
export const movePicturesOutOfCustomers = (): Promise<void> =>
  (moving ??= move().catch((error: unknown) =>
    console.info('[picturesInCustomers] 早先的现场照片仍在客户记录中:', error),
  ));
