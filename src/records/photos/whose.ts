import { getAppMode } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { currentUser, userPhone } from '@/core/session/signedIn';

import type { PhotoRecord } from './record';

/**
 * Whose a photo on this phone is, seen from the present edition and user. Lists, counts, uploads, reports, bindings,
 * deletions, backups and wipes all go by this.
 * - *own*: the user's;
 * - *others*: another account took it with this phone, and it may still wait for that one;
 * - *elsewhere*: the other edition's, which is neither shown nor sent nor deleted here.
 */
type Whose = 'own' | 'others' | 'elsewhere';

/** Photos of the offline edition stay on the phone: none of them is an account's. */
const isOfflines = ({ edition, userId }: PhotoRecord): boolean => (edition ? edition === 'offline' : !userId);

export async function whoseTest(): Promise<(record: PhotoRecord) => Whose> {
  const isSame = (one: unknown, other: unknown) => String(one) === String(other);
  if ((await getAppMode()) === 'network') {
    const account = (await getNetUser())?.id;
    return (record) => {
      if (isOfflines(record)) return 'elsewhere';
      return !record.userId || isSame(record.userId, account) ? 'own' : 'others';
    };
  }
  // Offline, where nobody has an account, the phone number stands for it, and so does the id that signs new photos, which
  // outlasts a change of that number.
  const own = [await userPhone.readStrict(), (await currentUser.readStrict())?.id];
  return ({ edition, userId }) => {
    if (edition === 'network') return 'elsewhere';
    return edition || !userId || own.some((id) => isSame(id, userId)) ? 'own' : 'others';
  };
}

/** What makes a record the user's that others have written, or that names nobody. */
export async function ownMark(): Promise<Pick<PhotoRecord, 'edition' | 'userId'>> {
  if ((await getAppMode()) !== 'network') return { edition: 'offline' };
  return { edition: 'network', userId: String((await getNetUser())?.id ?? '') };
}

export const isOwnPhoto = async (record: PhotoRecord): Promise<boolean> =>
  (await whoseTest())(record) === 'own';

/** What a wipe of the offline edition's photos leaves: those of accounts, which may still wait for the backend. */
export const isOfAccount = (record: PhotoRecord): boolean => !isOfflines(record);
