import { localUserName } from '@/core/session/signedIn';
import { trimmedText } from '@/records/base/fields';
import { isPlaceholderOperatorName, resolveOperatorName } from '@/records/base/operatorNames';
import { readDisplayName } from '@/records/people/viewer';

/** Name stored for a user who hasn't entered one. */
const NAMELESS = '当前用户';

async function nameGivenHere(): Promise<string> {
  const name = trimmedText(await localUserName.read());
  if (!name) await localUserName.write(NAMELESS);
  return name || NAMELESS;
}

/** Returns the name of the user, to be stored with what is saved; empty for a placeholder account. */
export async function getOperator(): Promise<string> {
  const given = (await readDisplayName()).trim() || (await nameGivenHere());
  const name = await resolveOperatorName(given);
  return isPlaceholderOperatorName(name) ? '' : name;
}
