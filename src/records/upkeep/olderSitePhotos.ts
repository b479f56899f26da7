import { isNetworkMode } from '@/core/session/connectionMode';
import { sessionMark } from '@/core/session/netToken';
import { readSitePhotos } from '@/records/base/sitePhotos';
import { pendingCustomers, placeOrders, readAllCustomers, SITE_PHOTOS_PART } from '@/records/customers';
import { olderFiles } from '@/records/files/keptFiles';
import { sitePhotosPart } from '@/records/files/photoParts';
import { signedInAccount } from '@/records/queue';

/**
 * While the backend took no site photos, the version before kept them on the phone and put their addresses there into the
 * customers' records. Once for each account, those that lie on this phone are uploaded as new ones are. Never fails.
 */
export async function uploadOlderSitePhotos(): Promise<void> {
  const hasEnded = sessionMark();
  try {
    const [older, account] = [await olderFiles.readStrict(), await signedInAccount()];
    if (!older || older.addresses.length === 0) return;
    if (account === undefined || older.readBy.includes(account) || !(await isNetworkMode())) return;
    const customers = await readAllCustomers();
    // The app may have been ended after it had stored them.
    const saves = await pendingCustomers.listStrict();
    const waiting = saves
      .flatMap(({ parts }) => parts)
      .flatMap(({ kind, data }) => (kind === SITE_PHOTOS_PART ? (data.addresses as string[]) : []));
    const kept = new Set(older.addresses.filter((address) => !waiting.includes(address)));
    const orders = customers.flatMap(({ id, shop_sign_name, site_photos }) => {
      const part = sitePhotosPart({ added: readSitePhotos(site_photos).filter((photo) => kept.has(photo)) });
      return part ? [{ id, name: shop_sign_name ?? undefined, parts: [part] }] : [];
    });
    if (hasEnded()) return;
    if (orders.length > 0) await placeOrders(orders);
    await olderFiles.change((now) => now && { ...now, readBy: [...now.readBy, account] });
  } catch (error) {
    console.info('[olderSitePhotos] 早先的现场照片稍后上传:', error);
  }
}
