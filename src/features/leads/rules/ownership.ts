import { currentUser, type StoredUser, userIn, userInfo } from '@/core/session/signedIn';
import { firstFilled, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { askList } from '@/records/people/choices';
import { type Membership, membershipOf } from '@/records/people/membership';
import { isPendingId } from '@/records/queue';

/** Whose a lead is, for the people filters of the network edition. What is not known is the empty text. */
export interface Person extends Membership {
  phone: string;
}

const personFrom = (user: StoredUser): Person => ({
  ...membershipOf(user),
  phone: trimmedText(firstFilled(user, 'phone')),
});

export const NOBODY = personFrom({});

export const readSignedInPerson = async (): Promise<Person> =>
  personFrom((await currentUser.read()) ?? userIn(await userInfo.read()) ?? {});

/** The members of the user's sales team; none when the backend does not tell. */
export const fetchTeamMembers = (): Promise<Person[]> =>
  askList('/api/v1/filter/team-members').then(
    (members = []) => members.map(personFrom),
    () => [],
  );

/** A lead that waits to be made, or stays on this phone, has no owner on the backend. */
export const isUnsentLead = ({ id, visibility }: Lead): boolean => isPendingId(id) || visibility === 'self';

/** For filtering: such a lead as the backend would answer it, the signed-in user's. Any other as it is. */
export const withOwner = (lead: Lead, me: Person): Lead =>
  isUnsentLead(lead)
    ? { ...lead, owner_user_id: me.id, created_by: me.id, group_id: me.groupId, team_id: me.teamId }
    : lead;

/** People are picked by telephone number and leads name them by id: the picks together with their ids. */
export function pickedPeople(picks: readonly string[], people: readonly Person[]): Set<string> {
  const ids = people.filter(({ phone }) => picks.includes(phone)).map(({ id }) => id);
  return new Set([...picks, ...ids].filter(Boolean));
}
