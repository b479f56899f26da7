import { type CreatorFilter, normalizeFilter } from './filter';
import type { MemberMaps } from './memberMaps';
import { PeopleShown } from './peopleShown';
import { NOBODY, type Viewer } from './viewer';

const ALONE: MemberMaps = { names: {}, groups: {}, teams: {} };

/** Returns whose records this user sees with this choice. Offline by default. */
export const shownPeople = (
  choice: Partial<CreatorFilter> = {},
  me: Partial<Viewer> = {},
  members = ALONE,
): PeopleShown => new PeopleShown({ choice: normalizeFilter(choice), me: { ...NOBODY, ...me }, members });
