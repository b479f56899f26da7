import { type Fields, firstFilled, trimmedText } from '@/records/base/fields';
import { askList, groupFrom, type GroupOption, optionFrom, type PickOption } from '@/records/people/choices';

/**
 * Teams, groups and who is in which, as the backend tells a map. Each fails without an answer in JSON, and gives
 * undefined for an answer that is no list.
 */

/** Ids of groups by the ids of their members. */
export type MemberGroups = Readonly<Record<string, string>>;

const text = (record: Fields, ...fields: string[]) => trimmedText(firstFilled(record, ...fields));

export const loadTeams = async (): Promise<PickOption[] | undefined> =>
  (await askList('/api/v1/teams'))?.map(optionFrom);

/** Those that can be chosen on the customer map ("1") or the lead map. */
export const loadMapGroups = async (map: '1' | 'lead'): Promise<GroupOption[] | undefined> =>
  (await askList(`/api/v1/filter/groups?map=${map}`))?.map(groupFrom);

function table(pairs: [string, string][] | undefined): Record<string, string> | undefined {
  return pairs && Object.fromEntries(pairs.filter(([id, value]) => id && value));
}

/** Of all groups, by id. */
export async function loadGroupNames(): Promise<Record<string, string> | undefined> {
  const groups = await askList('/api/v1/filter/group-names');
  return table(groups?.map((group) => [text(group, 'id'), text(group, 'name')]));
}

export async function loadMemberGroups(): Promise<MemberGroups | undefined> {
  const members = await askList('/api/v1/filter/team-members');
  return table(
    members?.map((member) => [text(member, 'id', 'user_id'), text(member, 'group_id', 'groupId')]),
  );
}
