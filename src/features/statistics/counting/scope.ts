import { isNetSessionActive } from '@/core/session/netToken';
import { type Fields, firstText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { isUnsentId, readSavedCreator } from '@/records/customers';
import {
  type CreatorFilter,
  normalizeFilter,
  pickedCreators,
  readStoredCreatorFilter,
} from '@/records/people/filter';
import { NOBODY, readViewer } from '@/records/people/viewer';
import { creatorTest, inViewScope, type Viewer } from '@/records/people/viewScope';

/** Whose records are counted, and for whom. */
export interface Selection {
  people: CreatorFilter;
  viewer: Viewer;
}

export type Test = (record: Fields) => boolean;

/** Fails when it cannot be read. */
export const readPeople = async (): Promise<CreatorFilter> =>
  (await readStoredCreatorFilter()) ?? normalizeFilter({ selectedCreator: await readSavedCreator() });

/** Equal for two selections that count the same. */
export const selectionKey = ({ people, viewer }: Selection): string =>
  JSON.stringify([
    people.scope,
    people.selectedCreators,
    people.selectedGroupIds,
    people.selectedTeamIds,
    viewer,
  ]);

/** A user or token that is left from the network edition counts for nothing offline. */
export const readScopeUser = async (): Promise<Viewer> =>
  (await isNetSessionActive().catch(() => false)) ? readViewer() : NOBODY;

/** What has not reached the backend has no owner there: it is the user's own. */
export const isUnsent = ({ id }: Fields): boolean => isUnsentId(String(id ?? ''));

/** Customers and leads within the chosen scope; null when it narrows nothing. */
export function scopeTest({ people, viewer }: Selection): Test | null {
  const { id, groupId, teamId, name, phone } = viewer;
  if (!viewer.isNetwork || !people.scope || !(id || groupId || teamId || name || phone)) return null;
  if (people.scope === 'group' && !groupId) return isUnsent;
  const test = inViewScope(people, viewer);
  return (
    test && ((record) => test((typeof record.id === 'string' ? record : { ...record, id: '' }) as Customer))
  );
}

/** Visits and reminders go with their customer or lead, which `members` names. */
export function memberTest({ people, viewer }: Selection, members: ReadonlySet<string>): Test {
  const own = people.scope === 'self' ? [viewer.name, viewer.phone].filter(Boolean) : [];
  return (record) => {
    const customerId = firstText(record, 'customer_id', 'customerId');
    return (
      !customerId ||
      members.has(customerId) ||
      own.some((name) => record.created_by === name || record.createdBy === name)
    );
  };
}

const AUTHORS = ['created_by', 'created_by_name', 'createdByName', 'user_name', 'userName', 'operator'];

/** Records that one of these has made; null for nobody. */
export function authorTest(people: readonly string[]): Test | null {
  if (people.length === 0) return null;
  const wanted = new Set(people);
  return (record) =>
    AUTHORS.some((field) => typeof record[field] === 'string' && wanted.has(record[field].trim()));
}

/** The customers that the customer list shows for the picked people; null when nobody is picked. */
export function customerTest({ people, viewer }: Selection, userName: string): Test | null {
  const picked = pickedCreators(people);
  const isByPicked = authorTest(picked);
  const isListed = creatorTest(people, viewer);
  if (!isByPicked || !isListed) return null;
  const isUserPicked = [userName, viewer.phone].some((name) => picked.includes(name));
  const isOwn: Test = (customer) => (viewer.isNetwork ? isUnsent(customer) : !customer.created_by);
  return (customer) =>
    isByPicked(customer) ||
    (isUserPicked && isOwn(customer)) ||
    (viewer.isNetwork && isListed(customer as Customer));
}
