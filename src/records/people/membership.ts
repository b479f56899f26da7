import { type Fields, firstFilled, trimmedText } from '@/records/base/fields';

/** Who a user is and where they belong; what is not known is the empty text. */
export interface Membership {
  id: string;
  groupId: string;
  teamId: string;
}

/** Of a stored user or of one that the backend answers, which spell the fields differently. */
export function membershipOf(user: Fields): Membership {
  const text = (...fields: string[]) => trimmedText(firstFilled(user, ...fields));
  return { id: text('id'), groupId: text('group_id', 'groupId'), teamId: text('team_id', 'teamId') };
}
