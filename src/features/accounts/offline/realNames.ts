import { userName, userPhone } from '@/core/session/signedIn';
import { jsonRecord } from '@/core/storage/jsonEntry';

/**
 * The real names of the offline edition's users by phone number, each entered once. They are written to the
 * users' records.
 */

/** Names that don't belong to a person. */
const PLACEHOLDER_NAMES = ['离线用户', '管理员', '超级管理员'];

export const REAL_NAMES_KEY = 'offline_realname_map';

const names = jsonRecord<Record<string, unknown>>(REAL_NAMES_KEY, { unreadableIsEmpty: true });

export const isPlaceholderName = (name: string): boolean => PLACEHOLDER_NAMES.includes(name);

export async function getRealNameForPhone(phone: string): Promise<string> {
  const name = (await names.read())[phone];
  return typeof name === 'string' ? name : '';
}

export async function setRealNameForPhone(phone: string, name: string): Promise<void> {
  await names.change((known) => ({ ...known, [phone]: name })).catch(() => undefined);
}

/**
 * Returns the stored name, or else the name last used on this phone, which is then stored for this number. A
 * name last used with another number is ignored: it belongs to a colleague whose session has expired.
 */
export async function resolveRealName(phone: string): Promise<string> {
  const recorded = await getRealNameForPhone(phone);
  if (recorded) return recorded;
  const lastPhone = await userPhone.readStrict();
  if (lastPhone && lastPhone !== phone) return '';
  const last = (await userName.readStrict()).trim();
  if (!last || last === phone || isPlaceholderName(last)) return '';
  await setRealNameForPhone(phone, last);
  return last;
}

export async function hasRealName(phone: string): Promise<boolean> {
  const name = (await resolveRealName(phone)).trim();
  return name !== '' && name !== phone && !isPlaceholderName(name);
}
