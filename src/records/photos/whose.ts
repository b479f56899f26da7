import { currentAccount, isOfNetworkAccount, OFFLINE } from '@/core/session/account';

import type { PhotoRecord } from './record';

/**
 * Tells who owns a photo on this phone. All lists, counts, uploads, bindings, deletions, backups and wipes use
 * this.
 * - *own*: the signed-in user's
 * - *others*: taken with this phone by another account, which may still have to upload it
 * - *elsewhere*: belongs to the other edition, and is neither shown, sent nor deleted here
 */
type Whose = 'own' | 'others' | 'elsewhere';

/**
 * Returns the account of a photo. Older versions stored none, only who took the photo, sometimes even
 * offline. In the offline edition all such photos are shown.
 */
const accountOf = ({ account, userId }: PhotoRecord, present?: string): string =>
  account || (present === OFFLINE ? OFFLINE : String(userId || OFFLINE));

export async function whoseTest(): Promise<(record: PhotoRecord) => Whose> {
  const present = await currentAccount();
  return (record) => {
    const account = accountOf(record, present);
    if (account === present) return 'own';
    return [account, present].includes(OFFLINE) ? 'elsewhere' : 'others';
  };
}

/** Returns the fields that make the user the owner of imported photos, whoever took them. */
export async function ownerFields(): Promise<Pick<PhotoRecord, 'account' | 'userId'>> {
  const account = await currentAccount();
  return account === OFFLINE ? { account } : { account, userId: account };
}

export const isOwnPhoto = async (record: PhotoRecord): Promise<boolean> =>
  (await whoseTest())(record) === 'own';

/**
 * Returns whether the photo belongs to an account of the network edition. It may still have to be uploaded,
 * so wiping the offline edition keeps it.
 */
export const isOfAccount = (record: PhotoRecord): boolean =>
  isOfNetworkAccount({ account: accountOf(record) });
