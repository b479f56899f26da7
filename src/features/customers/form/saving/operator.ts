import { localUserName } from '@/core/session/signedIn';
import { trimmedText } from '@/records/base/fields';
import { isPlaceholderOperatorName, resolveOperatorName } from '@/records/base/operatorNames';
import { readDisplayName } from '@/records/people/viewer';

/** Stands for a user who has given no name. */
const NAMELESS = '当前用户';

async function nameGivenHere(): Promise<string> {
  const name = trimmedText(await localUserName.read());
  if (!name) await localUserName.write(NAMELESS);
  return name || NAMELESS;
}

/** Who saves: the name to store with the customer; the empty text for an account that stands for no person. */
export async function getOperator(): Promise<string> {
  const given = (await readDisplayName()).trim() || (await nameGivenHere());
  const name = await resolveOperatorName(given);
  return isPlaceholderOperatorName(name) ? '' : name;
}
