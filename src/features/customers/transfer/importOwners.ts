import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { type Fields, firstTruthy } from '@/records/base/fields';
import type { ImportOwner } from '@/records/customers';
import {
  groupFrom,
  groupsWithDistinctNames,
  optionFrom,
  type PickOption,
  withDistinctNames,
} from '@/records/people/button/choices';

/** Who can own imported customers, apart from the user. */
export type OwnerKind = 'user' | 'team' | 'group';
export type OwnerChoices = Readonly<Record<OwnerKind, readonly PickOption[]>>;

export const NO_OWNERS: OwnerChoices = { user: [], team: [], group: [] };

export const ownerOf = (kind: OwnerKind, id: string): ImportOwner => {
  switch (kind) {
    case 'user':
      return { type: kind, userId: id };
    case 'team':
      return { type: kind, teamId: id };
    case 'group':
      return { type: kind, groupId: id };
  }
};

const text = (value: unknown) => (value == null ? '' : String(value));
const listOf = (value: unknown) => (Array.isArray(value) ? (value as Fields[]) : []);

async function ask(path: string): Promise<unknown> {
  return (await readEnvelope(await apiFetch(path))).data;
}

/**
 * Returns the possible owners by unambiguous names, since a tap on one starts the import. Throws if a request
 * fails.
 */
export async function loadOwners(): Promise<OwnerChoices> {
  const [options, teamList, groups] = await Promise.all([
    ask('/api/v1/customers/options'),
    ask('/api/v1/teams'),
    ask('/api/v1/filter/groups'),
  ]);
  const team = listOf(teamList).map(optionFrom);
  const people = listOf((Object(options) as Fields).owners).map((owner) => ({
    id: text(owner.value),
    name: text(firstTruthy(owner, 'label', 'phone', 'value')),
    beside: text(firstTruthy(owner, 'phone', 'value')),
  }));
  return {
    user: withDistinctNames(people),
    team,
    group: groupsWithDistinctNames(listOf(groups).map(groupFrom), team),
  };
}
