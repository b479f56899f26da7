import { currentUser } from '@/features/accounts';
import { keyValue } from '@/platform/keyValue';
import { type Fields, firstFilled, trimmedText } from '@/records/base/fields';
import { isPlaceholderOperatorName, resolveOperatorName } from '@/records/base/operatorNames';

/** Whoever has no name yet is remembered under this one. */
const NAMELESS = '当前用户';
const OWN_NAME_KEY = 'local_user_name';

const stored = async (key: string): Promise<string> => trimmedText(await keyValue.get(key).catch(() => null));

async function nameOfUser(): Promise<string> {
  const user = (await currentUser.read()) as Fields | null;
  return trimmedText(firstFilled(user ?? {}, 'display_name', 'nickname', 'username'));
}

async function nameGivenHere(): Promise<string> {
  const name = await stored(OWN_NAME_KEY);
  if (!name) await keyValue.set(OWN_NAME_KEY, NAMELESS);
  return name || NAMELESS;
}

/** Who saves: the name to store with the customer; the empty text for an account that stands for no person. */
export async function getOperator(): Promise<string> {
  const given = (await stored('offline_username')) || (await nameOfUser()) || (await nameGivenHere());
  const name = await resolveOperatorName(given);
  return isPlaceholderOperatorName(name) ? '' : name;
}
