import { trimmedText } from '@/records/base/fields';

import { askList } from './button/choices';

/**
 * Fetches the names of people by phone number: people are picked by number, but a visit has its author's name.
 * Returns null on failure.
 */
export async function askAuthorNames(): Promise<ReadonlyMap<string, string> | null> {
  const people = await askList('/api/v1/user/creators').catch(() => undefined);
  return people ? new Map(people.map(({ phone, name }) => [trimmedText(phone), trimmedText(name)])) : null;
}
