import { apiFetch } from '@/core/backend/apiClient';
import type { ApiEnvelope } from '@/core/backend/envelope';
import { type AppMode, getAppModeOr } from '@/core/session/connectionMode';
import { isAdministrator } from '@/core/session/roles';
import { type Fields, firstTruthy, trimmedText } from '@/records/base/fields';

import type { ScopeCap } from './config';
import { getAllCreators } from '../creators';
import { VIEW_SCOPES, type ViewScope } from '../filter';
import { askUser, readDisplayName, UNNAMED_USER } from '../viewer';

export interface PickOption {
  id: string;
  name: string;
}

export interface GroupOption extends PickOption {
  teamId: string;
}

/** What the selector offers to the signed-in user. */
export interface FilterChoices {
  /** Null until it is known. */
  edition: AppMode | null;
  /** The signed-in user's name in the list of people; empty when there is none. */
  displayId: string;
  /** The scope that applies to the account while none is chosen; null when unknown. */
  accountScope: ViewScope | null;
  scopeOptions: readonly ViewScope[];
  creators: readonly PickOption[];
  groupOptions: readonly GroupOption[];
  teamOptions: readonly PickOption[];
}

export const NO_CHOICES: FilterChoices = {
  edition: null,
  displayId: '',
  accountScope: null,
  scopeOptions: [],
  creators: [],
  groupOptions: [],
  teamOptions: [],
};

type Show = (part: Partial<FilterChoices>) => void;

const RANKS: Readonly<Record<ScopeCap, number>> = { self: 0, own_group: 1, team: 2, all: 3 };
/** The lowest cap at which ordinary users may choose a scope. */
const NEEDED_CAP: Readonly<Record<ViewScope, ScopeCap>> = {
  self: 'self',
  group: 'own_group',
  team: 'team',
  team_view: 'team',
  group_view: 'team',
  all: 'all',
};

/** Returns the scopes that a user may choose, in display order. */
export function scopesFor(role: unknown, hasGroup: boolean, cap: ScopeCap): ViewScope[] {
  const all = VIEW_SCOPES.map(({ value }) => value);
  if (isAdministrator(role)) return all;
  return all.filter((scope) => RANKS[NEEDED_CAP[scope]] <= RANKS[cap] && (scope !== 'group' || hasGroup));
}

function accountScopeOf(role: unknown, viewScope: unknown): ViewScope {
  if (isAdministrator(role) || viewScope === 'all') return 'all';
  if (viewScope === 'team' || role === 'team_owner' || role === 'team_admin') return 'team_view';
  return viewScope === 'own_group' || viewScope === 'group' ? 'group' : 'self';
}

/** Throws when the answer isn't JSON. */
async function ask<Data>(path: string): Promise<ApiEnvelope<Data>> {
  return Object((await (await apiFetch(path)).json()) as unknown) as ApiEnvelope<Data>;
}

/** Returns undefined when the answer isn't a list. */
export async function askList(path: string): Promise<Fields[] | undefined> {
  const { code, data } = await ask<Fields[]>(path);
  return code === 200 && Array.isArray(data) ? data : undefined;
}

const text = (value: unknown): string => (value == null ? '' : String(value));
export const optionFrom = ({ id, name }: Fields): PickOption => ({ id: text(id), name: text(name) });
export const groupFrom = (group: Fields): GroupOption => ({
  ...optionFrom(group),
  teamId: text(firstTruthy(group, 'teamId', 'team_id')),
});

/**
 * Returns whether the list was loaded. A request that fails shows an empty list; an answer that isn't a list
 * changes nothing.
 */
async function loadList(path: string, show: (list: Fields[]) => void): Promise<boolean> {
  try {
    const list = await askList(path);
    if (list) show(list);
    return list !== undefined;
  } catch {
    show([]);
    return false;
  }
}

async function loadScopes(cap: ScopeCap, show: Show): Promise<boolean> {
  let user: Fields | null | undefined;
  try {
    user = await askUser();
  } catch {
    show({ scopeOptions: ['self'] });
    return false;
  }
  if (!user) return false;
  const hasGroup = Boolean(firstTruthy(user, 'group_id', 'groupId'));
  show({
    accountScope: accountScopeOf(user.role, firstTruthy(user, 'view_scope', 'viewScope')),
    scopeOptions: scopesFor(user.role, hasGroup, cap),
  });
  const loaded = await Promise.all([
    loadList('/api/v1/filter/groups?ff=1', (list) => show({ groupOptions: list.map(groupFrom) })),
    loadList('/api/v1/teams', (list) => show({ teamOptions: list.map(optionFrom) })),
  ]);
  return loaded.every(Boolean);
}

/** Adds `beside` to the names that occur more than once. */
export function withDistinctNames(options: readonly (PickOption & { beside: string })[]): PickOption[] {
  const counts = new Map<string, number>();
  for (const { name } of options) counts.set(name, (counts.get(name) ?? 0) + 1);
  return options.map(({ id, name, beside }) => ({
    id,
    name: counts.get(name) === 1 || !beside ? name : `${name}(${beside})`,
  }));
}

/** Adds the team to groups of the same name ("一组"), which different teams have. */
export const groupsWithDistinctNames = (
  groups: readonly GroupOption[],
  teams: readonly PickOption[],
): PickOption[] =>
  withDistinctNames(
    groups.map((group) => ({ ...group, beside: teams.find(({ id }) => id === group.teamId)?.name ?? '' })),
  );

/** Converts people to options with the phone number as id. It is added to names that occur more than once. */
export const creatorsFrom = (people: readonly Fields[]): PickOption[] =>
  withDistinctNames(
    people
      .filter(({ phone }) => phone)
      .map(({ phone, name }) => ({
        id: text(phone),
        name: trimmedText(name) || text(phone),
        beside: text(phone),
      })),
  );

/** Loads the choices and shows them as they arrive. Returns whether all of them did. */
export async function loadFilterChoices(cap: ScopeCap, show: Show): Promise<boolean> {
  const [edition, displayId] = await Promise.all([getAppModeOr('network'), readDisplayName()]);
  if (edition === 'offline') {
    show({ edition, displayId, scopeOptions: ['team'] });
    return true;
  }
  show({ edition, displayId });
  const loaded = await Promise.all([
    loadScopes(cap, show),
    loadList('/api/v1/user/creators', (people) => {
      if (people.length > 0) show({ creators: creatorsFrom(people) });
    }),
  ]);
  return loaded.every(Boolean);
}

const withName = (people: readonly PickOption[], name: string): readonly PickOption[] =>
  !name || people.some((person) => person.name === name) ? people : [...people, { id: name, name }];

/** Offline, people are only known by name. */
async function namesOnPhone(displayId: string): Promise<readonly PickOption[]> {
  try {
    const names = (await getAllCreators()).filter(Boolean).map((name) => ({ id: name, name }));
    const people = withName(names, displayId);
    if (people.length > 0) return people;
  } catch (error) {
    console.error('[FloatingFilterButton] Error loading creators:', error);
  }
  return [{ id: UNNAMED_USER, name: UNNAMED_USER }];
}

/** Returns the people to pick from, always including the signed-in user. */
export async function creatorItems({
  edition,
  creators,
  displayId,
}: FilterChoices): Promise<readonly PickOption[]> {
  return edition === 'offline' ? namesOnPhone(displayId) : withName(creators, displayId);
}
