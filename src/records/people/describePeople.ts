import { getNetUser } from '@/core/session/netToken';
import { answerOrLast } from '@/records/base/answers/lastAnswers';
import { lookUp } from '@/records/base/fields';

import { askList, optionFrom } from './button/choices';
import { pickedCreators, VIEW_SCOPES } from './filter';
import type { PeopleShown } from './peopleShown';

const LISTS = {
  people: '/api/v1/user/creators',
  groups: '/api/v1/filter/group-names',
  teams: '/api/v1/teams',
};

/** Returns undefined for ids that the backend hasn't named. */
async function namesOf(kind: keyof typeof LISTS, ids: readonly string[]): Promise<(string | undefined)[]> {
  const ask = async () => (await askList(LISTS[kind])) ?? [];
  const { value } = await answerOrLast(`names of ${kind}`, ask, { otherwise: () => [] });
  const options = value.map((entry) => optionFrom(kind === 'people' ? { ...entry, id: entry.phone } : entry));
  return ids.map((wanted) => options.find(({ id }) => id === wanted)?.name);
}

/** Describes whose records are shown, for texts that are shared. Returns an empty string for the user's own. */
export async function describePeople({ people, isEverybody }: PeopleShown): Promise<string> {
  const { choice, me, members } = people;
  if (isEverybody) return me.isNetwork ? '全部人员' : '';
  const { scope, selectedGroupIds, selectedTeamIds } = choice;
  const named = (names: readonly (string | null | undefined)[]) =>
    names.every(Boolean) ? names.join('、') : VIEW_SCOPES.find(({ value }) => value === scope)!.label;
  switch (scope) {
    case 'self':
      return '';
    case 'group':
      return me.groupId && named([(await getNetUser())?.group_name]);
    case 'group_view':
      return named(await namesOf('groups', selectedGroupIds));
    case 'team_view':
      if (selectedTeamIds.length > 0) return named(await namesOf('teams', selectedTeamIds));
      return me.teamId && named([(await getNetUser())?.team_name]);
    default: {
      const picked = pickedCreators(choice);
      if (picked.every((one) => one === me.id || one === me.name)) return '';
      const names = me.isNetwork ? await namesOf('people', picked) : picked;
      return picked.map((one, index) => names[index] || lookUp(members.names, one) || one).join('、');
    }
  }
}
