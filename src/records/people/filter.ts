import { isAdministrator } from '@/core/session/roles';
import { currentUserText, userInfo, userRole } from '@/core/session/signedIn';
import { jsonEntry } from '@/core/storage/jsonEntry';
import { type Fields, firstTruthy } from '@/records/base/fields';
import type { IconName } from '@/ui/basics/Icon';

/**
 * Whose records the lists show. There is one choice for the whole app; each list applies it to its own
 * records.
 */
export interface CreatorFilter {
  /** The first of `selectedCreators`. */
  selectedCreator: string | null;
  scope: ViewScope | null;
  /** The first of `selectedGroupIds`. */
  selectedGroupId: string | null;
  /**
   * Picked people, for the scope "team": phone numbers in the network edition, names in the offline edition.
   * Empty means everybody.
   */
  selectedCreators: string[];
  /** Picked groups, for the scope "group_view". */
  selectedGroupIds: string[];
  /** Picked teams, for the scope "team_view". */
  selectedTeamIds: string[];
}

export type ViewScope = 'self' | 'group' | 'team' | 'team_view' | 'group_view' | 'all';

/** The scopes in display order. */
export const VIEW_SCOPES: readonly { value: ViewScope; label: string; icon: IconName }[] = [
  { value: 'self', label: '仅看本人', icon: 'user' },
  { value: 'group', label: '仅看本组', icon: 'user-group' },
  { value: 'team', label: '按用户名查看', icon: 'users' },
  { value: 'team_view', label: '按团队查看', icon: 'sitemap' },
  { value: 'group_view', label: '按小组查看', icon: 'object-group' },
  { value: 'all', label: '全部人员', icon: 'globe' },
];

function picks(list: unknown, single: unknown): { first: string | null; all: string[] } {
  const picked = Array.isArray(list) ? list.filter(Boolean).map(String) : [];
  const first = single ? String(single) : (picked[0] ?? null);
  return { first, all: picked.length > 0 || first === null ? picked : [first] };
}

/** Converts any stored value, including those of older versions, to a complete filter. */
export function normalizeFilter(stored: unknown): CreatorFilter {
  const fields = Object(stored) as Fields;
  const creators = picks(fields.selectedCreators, fields.selectedCreator);
  const groups = picks(fields.selectedGroupIds, fields.selectedGroupId);
  return {
    selectedCreator: creators.first,
    scope: (fields.scope as ViewScope) || null,
    selectedGroupId: groups.first,
    selectedCreators: creators.all,
    selectedGroupIds: groups.all,
    selectedTeamIds: picks(fields.selectedTeamIds, null).all,
  };
}

export const emptyFilter = (): CreatorFilter => normalizeFilter(null);

/** Returns the picked people. After a switch to another scope they are still stored but don't apply. */
export function pickedCreators({ scope, selectedCreator, selectedCreators }: CreatorFilter): string[] {
  if (scope && scope !== 'team') return [];
  return selectedCreators.length > 0 ? selectedCreators : selectedCreator ? [selectedCreator] : [];
}

const PHONE = /^1\d{10}$/;

/**
 * Returns whether the filter was set in the other edition and would match nobody here. Offline there are no
 * groups or teams, and people are identified by name instead of phone number. The user's own name is valid in
 * both.
 */
export const isFromOtherEdition = (
  filter: CreatorFilter,
  me: { isNetwork: boolean; name: string },
): boolean =>
  (!me.isNetwork && (filter.scope ?? 'team') !== 'team') ||
  pickedCreators(filter).some((person) => person !== me.name && PHONE.test(person) !== me.isNetwork);

/** Returns the scope for a user who hasn't chosen one. */
export async function defaultScopeForRole(): Promise<ViewScope> {
  try {
    if (isAdministrator(await userRole.readStrict())) return 'all';
    const user = (await currentUserText.readStrict()) || (await userInfo.readStrict());
    if (user && !firstTruthy(Object(JSON.parse(user)) as Fields, 'group_id', 'groupId')) return 'self';
  } catch {
    // Unreadable: use the default.
  }
  return 'group';
}

const entry = jsonEntry<unknown>('filter_creator_global', {
  empty: () => null,
  accepts: () => true,
  unreadableIsEmpty: true,
});

/** Reads the stored choice, including a write that is still in progress. Never fails. */
export const readCreatorFilter = (): Promise<CreatorFilter> =>
  entry.change((stored) => stored).then(normalizeFilter, emptyFilter);

/** Stores the choice. Errors are ignored, since it still applies on the page where it was made. */
export const writeCreatorFilter = (filter: CreatorFilter): Promise<void> =>
  entry.write(filter).catch(() => undefined);
