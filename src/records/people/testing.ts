import { type CreatorFilter, normalizeFilter } from './filter';
import type { MemberMaps } from './memberMaps';
import { PeopleShown } from './peopleShown';
import { NOBODY, type Viewer } from './viewer';

const ALONE: MemberMaps = { names: {}, groups: {}, teams: {} };

/** Whom the button names to this user; offline unless told otherwise. */
export const shownPeople = (
  choice: Partial<CreatorFilter> = {},
  me: Partial<Viewer> = {},
  members = ALONE,
): PeopleShown => new PeopleShown({ choice: normalizeFilter(choice), me: { ...NOBODY, ...me }, members });
