import { type Fields, firstNonEmpty, lookUp, trimmedText } from '@/records/base/fields';
import { isUnsentId } from '@/records/customers';

import { type CreatorFilter, pickedCreators } from './filter';
import type { MemberMaps } from './memberMaps';
import { type Membership, membershipOf } from './membership';
import { UNNAMED_USER, type Viewer } from './viewer';

/** Everything that decides whose records are shown. */
export interface People {
  /** Has the scope that the button shows, even when none is stored. */
  choice: CreatorFilter;
  me: Viewer;
  members: MemberMaps;
}

const OWNER_ID = ['owner_user_id', 'ownerUserId'];
const CREATOR_ID = ['created_by_id', 'userId'];
/** Reminders and trips of the backend have an id in these fields, all other records a name. */
const CREATOR = [
  ...['created_by', 'createdBy', 'created_by_name', 'createdByName', 'uploaderName'],
  ...['user_name', 'userName', 'operator'],
];

/** A person's group and team. */
type Units = Omit<Membership, 'id'>;
type PersonTest = (id: string, unitsOf: (id: string) => Units) => boolean;

/** Returns null when everybody the account may see is included. */
function personTest({ choice, me }: People, idOf: (name: string) => string): PersonTest | null {
  const isMe: PersonTest = (id) => id === me.id;
  const within = (unit: keyof Units, ids: readonly string[]): PersonTest => {
    const wanted = ids.filter(Boolean);
    return wanted.length > 0 ? (id, unitsOf) => wanted.includes(unitsOf(id)[unit]) : isMe;
  };
  switch (choice.scope) {
    case 'self':
      return isMe;
    case 'group':
      return within('groupId', [me.groupId]);
    case 'team_view':
      return within('teamId', choice.selectedTeamIds.length > 0 ? choice.selectedTeamIds : [me.teamId]);
    case 'group_view':
      return choice.selectedGroupIds.length > 0 ? within('groupId', choice.selectedGroupIds) : null;
    case 'all':
      return null;
    default: {
      const picked = new Set(pickedCreators(choice).map(idOf));
      return picked.size > 0 ? (id) => picked.has(id) : null;
    }
  }
}

/**
 * Tells who owns or created a record, and whether that person's records are shown. People are compared by id,
 * or by name when a record has no id. Records that the backend doesn't have yet belong to the user.
 */
export class PeopleShown {
  /** Equal for instances that show the same records. */
  readonly key: string;
  private readonly ids: ReadonlyMap<string, string>;
  private readonly creatorFields: readonly string[];
  private readonly isShown: PersonTest | null;

  constructor(readonly people: People) {
    const { choice, me, members } = people;
    const named = [members.phones ?? {}, members.names].flatMap((texts) =>
      Object.entries(texts).map(([id, text]): [string, string] => [text, id]),
    );
    this.ids = new Map([...named, [UNNAMED_USER, me.id], [me.name, me.id]]);
    const isByUnit = ['group', 'team_view', 'group_view'].includes(String(choice.scope));
    const lookedUp = isByUnit ? [members.groups, members.teams] : pickedCreators(choice).map(this.idOf);
    this.key = JSON.stringify([choice, me, lookedUp]);
    this.creatorFields = me.isNetwork ? [...CREATOR_ID, ...CREATOR] : CREATOR;
    this.isShown = personTest(people, this.idOf);
  }

  /** Whether nothing is filtered out. */
  get isEverybody(): boolean {
    return this.isShown === null;
  }

  /** Whether the user has picked people, groups or teams, instead of seeing their own records or their group's. */
  get isPicked(): boolean {
    return !this.isEverybody && !['self', 'group'].includes(String(this.people.choice.scope));
  }

  /** Returns the same scope without the people picked by name. */
  withoutPicks(): PeopleShown {
    const choice = { ...this.people.choice, selectedCreator: null, selectedCreators: [] };
    return new PeopleShown({ ...this.people, choice });
  }

  /** Returns the id of a customer's or lead's owner; empty when it belongs to a group or team. */
  ownerOf(record: object): string {
    const { me } = this.people;
    if (!me.isNetwork) return this.creatorOf(record);
    return isUnsent(record) ? me.id : this.personIn(record, OWNER_ID);
  }

  /**
   * Returns the id of whoever created a visit, follow-up, reminder, photo or trip. When that is missing,
   * returns the owner of the customer or lead it is `about`, or else the signed-in user.
   */
  creatorOf(record: object, about?: object): string {
    return this.personIn(record, this.creatorFields) || (about ? this.ownerOf(about) : this.people.me.id);
  }

  /** Returns whether a customer or lead is shown. */
  readonly isOwnerShown = (record: object): boolean =>
    this.isShown === null || this.isShown(this.ownerOf(record), (id) => this.unitsOf(id, record));

  /**
   * Returns whether a visit, follow-up, reminder, photo or trip is shown. `about` is its customer or lead.
   */
  readonly isCreatorShown = (record: object, about?: object): boolean => {
    if (this.isShown === null) return true;
    const creator = this.personIn(record, this.creatorFields);
    if (!creator && about) return this.isOwnerShown(about);
    return this.isShown(creator || this.people.me.id, (id) => this.unitsOf(id, {}));
  };

  private readonly idOf = (name: string): string => this.ids.get(name) ?? name;

  private personIn(record: object, fields: readonly string[]): string {
    const person = trimmedText(firstNonEmpty(record as Fields, ...fields));
    return person && this.idOf(person);
  }

  /** Returns a person's current group and team; for an unknown person, those stored in the record. */
  private unitsOf(id: string, record: object): Units {
    const { me, members } = this.people;
    if (id === me.id) return me;
    const [groupId = '', teamId = ''] = [lookUp(members.groups, id), lookUp(members.teams, id)];
    return groupId || teamId || lookUp(members.names, id)
      ? { groupId, teamId }
      : membershipOf(record as Fields);
  }
}

/**
 * Returns whether the backend doesn't have the record yet, so that it has no owner there. Private leads never
 * get there.
 */
export const isUnsent = (record: object): boolean => {
  const { id, visibility } = record as Fields;
  return isUnsentId(String(id ?? '')) || visibility === 'self';
};
