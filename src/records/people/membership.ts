import { type Fields, firstTruthy, trimmedText } from '@/records/base/fields';

/** A user's id, group and team; empty strings when unknown. */
export interface Membership {
  id: string;
  groupId: string;
  teamId: string;
}

/** Reads these from a stored user or from the backend's, which name the fields differently. */
export function membershipOf(user: Fields): Membership {
  const text = (...fields: string[]) => trimmedText(firstTruthy(user, ...fields));
  return { id: text('id'), groupId: text('group_id', 'groupId'), teamId: text('team_id', 'teamId') };
}
