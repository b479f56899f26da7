import { type CreatorFilter, pickedCreators } from './filter';
import type { Membership } from './membership';

/**
 * Whose records the people button names, by their ids; null for everybody whom the account may see. Without a group or
 * team of their own the user stands alone. What was picked under another scope does not count.
 */
export function peopleShown(
  choice: CreatorFilter,
  me: Membership,
  members: readonly (Membership & { phone?: string })[],
): ReadonlySet<string> | null {
  const own = members.find(({ id }) => id === me.id) ?? me;
  const among = (unit: 'groupId' | 'teamId', ids: readonly string[]) => {
    const wanted = ids.filter(Boolean);
    const found = members.filter((member) => wanted.includes(member[unit])).map(({ id }) => id);
    return new Set(wanted.includes(own[unit]) || wanted.length === 0 ? [...found, me.id] : found);
  };
  switch (choice.scope) {
    case 'self':
      return new Set([me.id]);
    case 'group':
      return among('groupId', [own.groupId]);
    case 'team_view':
      return among('teamId', choice.selectedTeamIds.length > 0 ? choice.selectedTeamIds : [own.teamId]);
    case 'group_view':
      return choice.selectedGroupIds.length > 0 ? among('groupId', choice.selectedGroupIds) : null;
    case 'all':
      return null;
    default: {
      // People are picked by telephone number, and records may name them by id.
      const picked = pickedCreators(choice);
      const ids = members.filter(({ phone }) => phone && picked.includes(phone)).map(({ id }) => id);
      return picked.length > 0 ? new Set([...picked, ...ids]) : null;
    }
  }
}
