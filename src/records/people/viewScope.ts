import { isAdministrator } from '@/core/session/roles';
import { firstFilled } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { isUnsentId } from '@/records/customers';
import { type CreatorFilter, pickedCreators } from './filter';

/** The signed-in user as far as it decides which customers are listed and counted; what is missing is the empty text. */
export interface Viewer {
  /** Only the network edition has scopes. */
  isNetwork: boolean;
  role: string;
  id: string;
  groupId: string;
  teamId: string;
  name: string;
  phone: string;
}

type Test = (customer: Customer) => boolean;

const MOBILE = /^1\d{10}$/;

const text = (value: unknown) => (value == null ? '' : String(value));

/** Customers that one of the picked people made or owns; null when nobody is picked. */
export function creatorTest(people: CreatorFilter, viewer: Viewer): Test | null {
  const creators = pickedCreators(people);
  if (creators.length === 0) return null;
  const wanted = new Set(creators);
  // The backend tells creators by their telephone number, which a chosen name cannot be compared with.
  const hasName = creators.some((creator) => !MOBILE.test(creator));
  const isViewer = wanted.has(viewer.id);
  return ({ id, created_by, ownerUserId, owner_user_id }) => {
    const creator = text(created_by);
    return (
      (isViewer && isUnsentId(id)) ||
      wanted.has(creator) ||
      (hasName && MOBILE.test(creator)) ||
      wanted.has(text(ownerUserId)) ||
      wanted.has(text(owner_user_id))
    );
  };
}

/** Customers within the scope; null when it narrows nothing. */
export function inViewScope(people: CreatorFilter, viewer: Viewer): Test | null {
  const test = viewer.isNetwork ? scopeTest(people, viewer) : null;
  // What has not reached the backend has no owner there: it is the viewer's, and must not seem lost.
  return test && ((customer) => isUnsentId(customer.id) || test(customer));
}

function scopeTest(people: CreatorFilter, viewer: Viewer): Test | null {
  switch (people.scope ?? (isAdministrator(viewer.role) ? 'all' : 'group')) {
    case 'self':
      return (customer) => isOwn(customer, viewer);
    case 'group':
      return isOneOf([viewer.groupId], 'groupId', 'group_id');
    case 'team_view':
      return isOneOf(
        people.selectedTeamIds.length > 0 ? people.selectedTeamIds : [viewer.teamId],
        'teamId',
        'team_id',
      );
    case 'group_view':
      return isOneOf(people.selectedGroupIds, 'groupId', 'group_id');
    default:
      return null;
  }
}

/** Whose field holds one of the ids; null when there is none to compare with. */
function isOneOf(ids: readonly string[], ...fields: string[]): Test | null {
  const wanted = ids.filter(Boolean);
  if (wanted.length === 0) return null;
  return (customer) => wanted.includes(text(firstFilled(customer, ...fields)));
}

function isOwn(customer: Customer, { id, name, phone }: Viewer): boolean {
  const owner = text(firstFilled(customer, 'owner_user_id', 'ownerUserId'));
  if (owner && id) return owner === id;
  const makers = [text(customer.created_by), text(customer.createdBy)];
  return (
    (name !== '' && makers.includes(name)) ||
    (phone !== '' && [...makers, text(customer.owner_phone)].includes(phone))
  );
}
