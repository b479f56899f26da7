import { isOfNetworkAccount, OFFLINE, presentAccount } from '@/core/session/account';

import type { PhotoRecord } from './record';

/**
 * Whose a photo on this phone is. Lists, counts, uploads, reports, bindings, deletions, backups and wipes all go by this.
 * - *own*: the present user's;
 * - *others*: another account took it with this phone, and it may still wait for that one;
 * - *elsewhere*: the other edition's, which is neither shown nor sent nor deleted here.
 */
type Whose = 'own' | 'others' | 'elsewhere';

/** Older versions noted only who took a photo, at times also offline, where all of them are shown. */
const accountOf = ({ account, userId }: PhotoRecord, present?: string): string =>
  account || (present === OFFLINE ? OFFLINE : String(userId || OFFLINE));

export async function whoseTest(): Promise<(record: PhotoRecord) => Whose> {
  const present = await presentAccount();
  return (record) => {
    const account = accountOf(record, present);
    if (account === present) return 'own';
    return [account, present].includes(OFFLINE) ? 'elsewhere' : 'others';
  };
}

/** What makes a record the user's that others have written, or that names nobody. */
export async function ownMark(): Promise<Pick<PhotoRecord, 'account' | 'userId'>> {
  const account = await presentAccount();
  return account === OFFLINE ? { account } : { account, userId: account };
}

export const isOwnPhoto = async (record: PhotoRecord): Promise<boolean> =>
  (await whoseTest())(record) === 'own';

/** What a wipe of the offline edition's photos leaves: those of accounts, which may still wait for the backend. */
export const isOfAccount = (record: PhotoRecord): boolean =>
  isOfNetworkAccount({ account: accountOf(record) });
