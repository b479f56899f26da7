import { trimmedText } from '@/records/base/fields';

import { askList } from './button/choices';

/** People are picked by their telephone number, and a visit carries its author's name. Null when it is not told. */
export async function askAuthorNames(): Promise<ReadonlyMap<string, string> | null> {
  const people = await askList('/api/v1/user/creators').catch(() => undefined);
  return people ? new Map(people.map(({ phone, name }) => [trimmedText(phone), trimmedText(name)])) : null;
}
