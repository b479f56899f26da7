import { isOfNetworkAccount, OFFLINE, presentAccount } from '@/core/session/account';

import type { PhotoRecord } from './record';

/**
 * Whose a photo on this phone is. Lists, counts, uploads, reports, bindings, deletions, backups and wipes all go by this.
 * - *own*: the present user's;
 * - *others*: another account took it with this phone, and it may still wait for that one;
 * - *elsewhere*: the other edition's, which is neither shown nor sent nor deleted here.
 */
type Whose = 'own' | 'others' | 'elsewhere';

/** Older versions noted no account, only who took a photo, and that at times also offline: there all of them are shown. */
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

/** Makes photos of an imported archive the user's, whoever took them. */
export async function ownMark(): Promise<Pick<PhotoRecord, 'account' | 'userId'>> {
  const account = await presentAccount();
  return account === OFFLINE ? { account } : { account, userId: account };
}

export const isOwnPhoto = async (record: PhotoRecord): Promise<boolean> =>
  (await whoseTest())(record) === 'own';

/** An account's photos may still wait for the backend: a wipe of the offline edition leaves them. */
export const isOfAccount = (record: PhotoRecord): boolean =>
  isOfNetworkAccount({ account: accountOf(record) });
