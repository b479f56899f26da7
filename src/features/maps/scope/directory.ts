import {
  askList,
  groupFrom,
  type GroupOption,
  optionFrom,
  type PickOption,
} from '@/records/people/button/choices';
import { fetchMemberMaps, type MemberMap } from '@/records/people/memberMaps';

/**
 * Reads teams, groups and their members from the backend. The lists fail if the answer isn't JSON, and are
 * undefined if it isn't a list.
 */

/** Ids of groups by the ids of their members. */
export type MemberGroups = MemberMap;

export const loadTeams = async (): Promise<PickOption[] | undefined> =>
  (await askList('/api/v1/teams'))?.map(optionFrom);

/** Returns the groups that can be chosen on the customer map ("1") or the lead map. */
export const loadMapGroups = async (map: '1' | 'lead'): Promise<GroupOption[] | undefined> =>
  (await askList(`/api/v1/filter/groups?map=${map}`))?.map(groupFrom);

/** Returns the names of all groups by ID. */
export async function loadGroupNames(): Promise<Record<string, string> | undefined> {
  const groups = (await askList('/api/v1/filter/group-names'))?.map(optionFrom);
  return groups && Object.fromEntries(groups.filter(({ id }) => id).map(({ id, name }) => [id, name]));
}

/** Loads the groups of all members. Never fails. */
export const loadMemberGroups = async (): Promise<MemberGroups | undefined> =>
  (await fetchMemberMaps())?.groups;
