import { type Fields, firstGiven, lookUp, trimmedText } from '@/records/base/fields';
import { isUnsentId } from '@/records/customers';

import { type CreatorFilter, pickedCreators } from './filter';
import type { MemberMaps } from './memberMaps';
import { type Membership, membershipOf } from './membership';
import { NOBODY_KNOWN, type Viewer } from './viewer';

/** Whose records are asked for, and by whom. */
export interface People {
  /** With the scope that the button names, also when none is stored. */
  choice: CreatorFilter;
  me: Viewer;
  members: MemberMaps;
}

const OWNER_ID = ['owner_user_id', 'ownerUserId'];
const MAKER_ID = ['created_by_id', 'userId'];
/** Reminders and trips of the backend hold an id there, everything else a name. */
const MAKER = [
  ...['created_by', 'createdBy', 'created_by_name', 'createdByName', 'uploaderName'],
  ...['user_name', 'userName', 'operator'],
];

type Place = Omit<Membership, 'id'>;
type PersonTest = (id: string, placeOf: (id: string) => Place) => boolean;

/** Null for everybody whom the account may see. */
function personTest({ choice, me }: People, idOf: (name: string) => string): PersonTest | null {
  const isMe: PersonTest = (id) => id === me.id;
  const within = (unit: keyof Place, ids: readonly string[]): PersonTest => {
    const wanted = ids.filter(Boolean);
    return wanted.length > 0 ? (id, placeOf) => wanted.includes(placeOf(id)[unit]) : isMe;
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
 * Tells whose a record is, and whether the people button names them. People are compared by id, by name only where a
 * record has none. What the backend hasn't got yet is the user's.
 */
export class PeopleShown {
  /** Equal for those who show the same. */
  readonly key: string;
  private readonly ids: ReadonlyMap<string, string>;
  private readonly makerFields: readonly string[];
  private readonly isShown: PersonTest | null;

  constructor(readonly people: People) {
    const { choice, me, members } = people;
    const named = [members.phones ?? {}, members.names].flatMap((texts) =>
      Object.entries(texts).map(([id, text]): [string, string] => [text, id]),
    );
    this.ids = new Map([...named, [NOBODY_KNOWN, me.id], [me.name, me.id]]);
    const isByUnit = ['group', 'team_view', 'group_view'].includes(String(choice.scope));
    const told = isByUnit ? [members.groups, members.teams] : pickedCreators(choice).map(this.idOf);
    this.key = JSON.stringify([choice, me, told]);
    this.makerFields = me.isNetwork ? [...MAKER_ID, ...MAKER] : MAKER;
    this.isShown = personTest(people, this.idOf);
  }

  /** Nothing is narrowed. */
  get isEverybody(): boolean {
    return this.isShown === null;
  }

  /** The same scope without those who are picked from a list by name. */
  withoutPicks(): PeopleShown {
    const choice = { ...this.people.choice, selectedCreator: null, selectedCreators: [] };
    return new PeopleShown({ ...this.people, choice });
  }

  /** The id of whoever owns a customer or lead; the empty text when it is a group's or team's. */
  ownerOf(record: object): string {
    const { me } = this.people;
    if (!me.isNetwork) return this.makerOf(record);
    return isUnsent(record) ? me.id : this.personIn(record, OWNER_ID);
  }

  /** The id of whoever made a visit, follow-up, reminder, photo or trip, else of the owner of what it is `about`. */
  makerOf(record: object, about?: object): string {
    return this.personIn(record, this.makerFields) || (about ? this.ownerOf(about) : this.people.me.id);
  }

  /** For customers and leads. */
  readonly owned = (record: object): boolean =>
    this.isShown === null || this.isShown(this.ownerOf(record), (id) => this.placeOf(id, record));

  /** For what was made, with its customer or lead. */
  readonly made = (record: object, about?: object): boolean => {
    if (this.isShown === null) return true;
    const maker = this.personIn(record, this.makerFields);
    if (!maker && about) return this.owned(about);
    return this.isShown(maker || this.people.me.id, (id) => this.placeOf(id, {}));
  };

  private readonly idOf = (name: string): string => this.ids.get(name) ?? name;

  private personIn(record: object, fields: readonly string[]): string {
    const person = trimmedText(firstGiven(record as Fields, ...fields));
    return person && this.idOf(person);
  }

  /** Where somebody belongs now; of whom nothing is known, as the record says. */
  private placeOf(id: string, record: object): Place {
    const { me, members } = this.people;
    if (id === me.id) return me;
    const [groupId = '', teamId = ''] = [lookUp(members.groups, id), lookUp(members.teams, id)];
    return groupId || teamId || lookUp(members.names, id)
      ? { groupId, teamId }
      : membershipOf(record as Fields);
  }
}

/** Not on the backend yet, where somebody would own it. A lead may also stay on this phone for good. */
export const isUnsent = (record: object): boolean => {
  const { id, visibility } = record as Fields;
  return isUnsentId(String(id ?? '')) || visibility === 'self';
};
