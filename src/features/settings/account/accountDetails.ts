import { getNetUser } from '@/core/session/netToken';
import { currentUser, type StoredUser, userIn, userInfo, userName, userPhone } from '@/core/session/signedIn';
import { CN_MOBILE_RE } from '@/records/vocabulary/vocabularies';

import { isOwnName } from '../profile/profileRecord';

/** The user signed in to the offline edition. */
type OfflineUser = { phone: string; display_name: string } | null;

const phoneIn = (user: StoredUser | null) => String(user?.phone || user?.mobile || '');

export const accountPhone = async (user: OfflineUser): Promise<string> =>
  user?.phone ||
  (await userPhone.read()) ||
  phoneIn(await currentUser.read()) ||
  phoneIn(userIn(await userInfo.read()));

/** Returns an empty string when only the phone number is known. */
export async function accountName(user: OfflineUser): Promise<string> {
  const [phone, netUser, name, shown] = await Promise.all([
    accountPhone(user),
    getNetUser(),
    userName.read(),
    currentUser.read(),
  ]);
  const candidates = [
    netUser?.realName,
    netUser?.nickname,
    name,
    user?.display_name,
    shown?.real_name || shown?.nickname || shown?.display_name,
  ];
  return candidates.find((candidate) => isOwnName(candidate, phone)) ?? '';
}

/** Tells whether the phone number can be saved. An empty one can. */
export const isSavablePhone = (phone: string): boolean => phone === '' || CN_MOBILE_RE.test(phone);

export async function storeAccountPhone(phone: string): Promise<void> {
  await currentUser.change((user) => ({ ...user, phone }));
  await userPhone.write(phone);
  await userInfo.write(JSON.stringify({ ...userIn(await userInfo.readStrict()), phone }));
}
