import {
  getServerUploadSwitches,
  getServerUploadSwitchesStrict,
  knownUploadSwitches,
  refreshServerUploadSwitches,
  type UploadSwitches,
} from '@/core/backend/serverSettings';
import { readEnvelope } from '@/core/backend/envelope';
import { makeId } from '@/core/lib/ids';
import { isRefusal, RefusedError } from '@/records/base/requests';
import { isRemoteAddress, readSitePhotoEntries, writeSitePhotos } from '@/records/base/sitePhotos';
import {
  addressAfterUpload,
  getLocalCustomerById,
  getNetCustomer,
  listNetTimelines,
  MOST_VISITS,
  patchCustomerFields,
  pendingCustomers,
  SITE_PHOTOS_PART,
  type SitePhotoChange,
  updateNetCustomer,
  updateNetTimeline,
  VISIT_PICTURES_PART,
  type VisitPictures,
  withPhotoChange,
} from '@/records/customers';
import {
  type Body,
  isOfRecord,
  keepIds,
  type Part,
  presentId,
  registerPart,
  StaysHereError,
} from '@/records/queue';

import type { FileListChange } from './customerFiles';
import { postFile } from './filePosts';
import { keptPictures, withSmallFile } from './keptFiles';
import { ensurePersistentUri } from './persistentUri';
import { uploadSitePhoto } from './sitePhotoUploads';

/**
 * Sends the pictures of customers and visits. They follow the texts, and are added to the picture lists as
 * these are by then.
 */

/** Creates the part to save along with a customer; null if nothing has changed. */
export function sitePhotosPart({ added = [], removed = [] }: FileListChange<string>): Part | null {
  if (added.length + removed.length === 0) return null;
  return { kind: SITE_PHOTOS_PART, key: makeId('photos', 9), data: { addresses: added, removed } };
}

const areUploaded = ({ enabled, sitePhoto }: UploadSwitches) => enabled && sitePhoto;

/**
 * Uploads a picture if the backend accepts it, otherwise returns null. The setting for this may have changed
 * since it was read.
 */
async function uploadIfAccepted(
  isOn: (switches: UploadSwitches) => boolean,
  upload: () => Promise<string>,
): Promise<string | null> {
  if (!isOn(await getServerUploadSwitches())) return null;
  try {
    return await upload();
  } catch (error) {
    refreshServerUploadSwitches();
    if (!isRefusal(error)) throw error;
    // Reads the setting again, and waits for it. If uploads were just switched off, the error must not count as
    // a refusal, or the picture would be lost.
    const [switches] = await Promise.all([getServerUploadSwitchesStrict(), getServerUploadSwitches()]);
    if (!switches) throw new Error('uploads may be switched off');
    if (isOn(switches)) throw error;
    return null;
  }
}

const areAllRemote = (data: Body) => (data.addresses as string[]).every(isRemoteAddress);

registerPart(SITE_PHOTOS_PART, {
  isFile: true,
  staysHere: (data) => !areUploaded(knownUploadSwitches()) && !areAllRemote(data),
  keep: async (data) => ({ ...data, addresses: await keptPictures(data.addresses as string[]) }),
  async onPhone(customerId, { data }) {
    const customer = await getLocalCustomerById(customerId);
    const photos = withPhotoChange(
      readSitePhotoEntries(customer?.site_photos),
      data as unknown as SitePhotoChange,
    );
    if (!(await patchCustomerFields(customerId, { site_photos: writeSitePhotos(photos) })))
      throw new Error('未找到该客户数据');
  },
  async send({ id, part, mayBeDone, check }) {
    const { addresses, removed = [] } = part.data as unknown as SitePhotoChange;
    const stored: string[] = [];
    for (const address of addresses) {
      await check();
      const upload = () => uploadSitePhoto(id, address, mayBeDone);
      const remote = isRemoteAddress(address) ? address : await uploadIfAccepted(areUploaded, upload);
      if (remote === null) throw new StaysHereError('uploads are switched off');
      stored.push(remote);
    }
    await check();
    const present = readSitePhotoEntries((await getNetCustomer(id)).sitePhotos);
    const gone = removed.map(addressAfterUpload(id));
    const photos = withPhotoChange(present, { addresses: stored, removed: gone });
    await check();
    if (JSON.stringify(photos) !== JSON.stringify(present))
      await updateNetCustomer(id, { sitePhotos: writeSitePhotos(photos) });
    if (removed.length > 0) await dropKept(id, removed);
  },
});

/** Removes deleted photos from the queue, where they wait while uploads are switched off. */
async function dropKept(customerId: string, removed: readonly string[]): Promise<void> {
  const isIt = isOfRecord(customerId);
  // A photo that is already uploaded is shown, and deleted, by its address on the backend.
  const isLeft = (address: string) =>
    ![address, addressAfterUpload(customerId)(address)].some((name) => removed.includes(name));
  await pendingCustomers.changeParts((part, save) => {
    if (part.kind !== SITE_PHOTOS_PART || !isIt(save)) return part;
    const { addresses, removed: others = [] } = part.data as unknown as SitePhotoChange;
    const left = addresses.filter(isLeft);
    if (left.length === addresses.length) return part;
    return left.length + others.length > 0 ? { ...part, data: { ...part.data, addresses: left } } : [];
  });
}

/** Uploads a picture and returns its path on the backend. */
export const uploadPhoto = (address: string, signal?: AbortSignal): Promise<string> =>
  withSmallFile(address, async ({ uri, mime }) => {
    const part = { uri, field: 'file', fileName: 'photo.jpg', type: mime, signal };
    const answer = await postFile('/api/v1/upload/image', part);
    const envelope = await readEnvelope<{ url?: string }>(answer);
    const { code, data, msg } = envelope;
    if (answer.ok && code === 200 && data?.url) return data.url;
    throw new RefusedError(msg || `上传失败（HTTP ${answer.status}）`, answer.status, envelope);
  });

/** The largest request that the backend accepts. */
const MOST_BYTES = 8 * 1024 * 1024;

/**
 * Throws if the pictures don't fit into one request. While uploads are switched off, a visit's pictures are
 * sent inside its request.
 */
function refuseTooMany(pictures: readonly string[]): void {
  if (pictures.join().length > MOST_BYTES) throw new RefusedError('照片太多，请减少后再保存', 413);
}

/**
 * Checks the pictures of a visit before it is saved, while its form is still open. Relies on the setting as the
 * phone knows it.
 */
export function checkVisitPictures(pictures: readonly string[]): void {
  if (!knownUploadSwitches().enabled) refuseTooMany(pictures);
}

/**
 * Adds the pictures that colleagues have added to a visit since its form was opened, and leaves out those that
 * they have removed. `stored` is the user's list, `before` the one that the form showed first, and `present` the
 * backend's. Data URLs are ignored: one in `present` may be the user's own picture, which has another address
 * since its upload.
 */
function withColleaguesChanges(
  stored: readonly string[],
  before: readonly string[],
  present: readonly string[],
): string[] {
  const known = [...stored, ...before, ...before.map(presentId)];
  const isGone = (address: string) =>
    isRemoteAddress(address) && before.includes(address) && !present.includes(address);
  return [
    ...stored.filter((address) => !isGone(address)),
    ...present.filter((address) => isRemoteAddress(address) && !known.includes(address)),
  ];
}

registerPart(VISIT_PICTURES_PART, {
  target: ({ visit }) => presentId(String(visit)),
  isFile: true,
  keep: async (data) => ({ ...data, images: await keptPictures(data.images as string[]) }),
  async send({ id, part: { data }, check }) {
    const { visit: key, images, before } = data as unknown as VisitPictures;
    const visit = presentId(key);
    const stored: string[] = [];
    for (const address of images) {
      await check();
      stored.push(await storedPicture(address));
    }
    await check();
    // While uploads are switched off, the visits' answer would contain all their pictures.
    const isMerged = before && stored.every(isRemoteAddress);
    const entries = isMerged ? await listNetTimelines(id, { limit: MOST_VISITS }) : [];
    const entry = entries.find((one) => one.id === visit);
    const mediaUrls =
      isMerged && entry ? withColleaguesChanges(stored, before, entry.mediaUrls ?? []) : stored;
    refuseTooMany(mediaUrls);
    await check();
    await updateNetTimeline(visit, { mediaUrls });
  },
});

async function storedPicture(address: string): Promise<string> {
  if (isRemoteAddress(address)) return address;
  const upload = () => uploadedImage(address);
  return (await uploadIfAccepted(({ enabled }) => enabled, upload)) ?? ensurePersistentUri(address);
}

async function uploadedImage(address: string): Promise<string> {
  if (presentId(address) === address) await keepIds([[address, await uploadPhoto(address)]]);
  return presentId(address);
}
