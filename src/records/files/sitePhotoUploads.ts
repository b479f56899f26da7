import { getServerUploadSwitches } from '@/core/backend/serverSettings';
import { trimmedText } from '@/records/base/fields';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { isPendingId, keepIds, presentId } from '@/records/queue';

import { isOnPhoneOnly } from './customerFiles';
import { keptAddress } from './keptFiles';
import { postNetFile } from './onBackend';

/**
 * Returns the same name for a photo at every attempt, even after a restart. It serves to find an upload whose
 * answer was lost.
 */
function photoName(address: string): string {
  let hash = 0;
  for (let at = 0; at < address.length; at++) hash = (hash * 31 + address.charCodeAt(at)) % 9_999_999_999_971;
  return `site_${hash}.jpg`;
}

/** Uploads a photo to the customer's files, and returns its address on the backend. */
export async function uploadSitePhoto(
  customerId: string,
  address: string,
  lookFirst = true,
): Promise<string> {
  const key = `${customerId} ${address}`;
  if (presentId(key) !== key) return presentId(key);
  const file = { file_uri: address, file_name: photoName(address), file_type: 'image/jpeg' };
  const { file_uri } = await postNetFile(customerId, 'photo', file, lookFirst);
  await keepIds([[key, file_uri]]);
  return file_uri;
}

/**
 * Uploads the photos that are only on the phone, and returns the list to store. What couldn't be uploaded
 * keeps its address on the phone. Offered to features; none calls it.
 */
export async function uploadSitePhotosToServer(
  customerId: string,
  addresses: readonly string[],
): Promise<string[]> {
  const present = presentId(customerId);
  const staysHere = isPendingId(present) || (await isOnPhoneOnly(present));
  const { enabled, sitePhoto } = await getServerUploadSwitches();
  const stored: string[] = [];
  for (const address of addresses.map(trimmedText).filter(Boolean)) {
    const isSent = enabled && sitePhoto && !staysHere && !isRemoteAddress(address);
    const there = isSent && (await uploadSitePhoto(present, address).catch(() => null));
    stored.push(there || (await keptAddress(address).catch(() => address)));
  }
  return stored;
}
