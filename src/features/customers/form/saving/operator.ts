import { currentUser, localUserName, userName } from '@/core/session/signedIn';
import { firstFilled, trimmedText } from '@/records/base/fields';
import { isPlaceholderOperatorName, resolveOperatorName } from '@/records/base/operatorNames';

/** Whoever has no name yet is remembered under this one. */
const NAMELESS = '当前用户';

async function nameOfUser(): Promise<string> {
  const user = await currentUser.read();
  return trimmedText(firstFilled(user ?? {}, 'display_name', 'nickname', 'username'));
}

async function nameGivenHere(): Promise<string> {
  const name = trimmedText(await localUserName.read());
  if (!name) await localUserName.write(NAMELESS);
  return name || NAMELESS;
}

/** Who saves: the name to store with the customer; the empty text for an account that stands for no person. */
export async function getOperator(): Promise<string> {
  const given = trimmedText(await userName.read()) || (await nameOfUser()) || (await nameGivenHere());
  const name = await resolveOperatorName(given);
  return isPlaceholderOperatorName(name) ? '' : name;
}
