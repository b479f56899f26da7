import { userName, userPhone } from '@/core/session/signedIn';
import { jsonRecord } from '@/core/storage/jsonEntry';

/** The real name that each phone number was given once in the offline edition; it labels that user's records. */

/** Stand for no person. */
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
 * The recorded name, else the name last worked under, which is then recorded for this number. Under another number it is a
 * colleague's, whose session has ended by itself.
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
