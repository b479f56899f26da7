import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, readEnvelope } from '@/core/backend/envelope';
import { toLocalDateKey } from '@/core/lib/dateKeys';
import { trimmedText } from '@/records/base/fields';
import type { GroupOption, PickOption } from '@/records/people/button/choices';

import { type RankData, readRankData, rowsOf } from './rankData';
import type { RankPeriod } from './rankPeriods';

export type RankDim = 'team' | 'group' | 'user';

/** Parameters of a ranking request. An empty id means no filter. */
export interface RankChoice {
  period: RankPeriod;
  dim: RankDim;
  teamId: string;
  groupId: string;
  personId: string;
  /** The days of the custom period. */
  start: Date;
  end: Date;
}

export const NO_RANK_FILTER = { teamId: '', groupId: '', personId: '' };

export function rankingPath({ period, dim, teamId, groupId, personId, start, end }: RankChoice): string {
  const query = {
    period,
    dim,
    ...(groupId ? { group_id: groupId } : { team_id: teamId }),
    user_id: personId,
    ...(period === 'custom' && { start: toLocalDateKey(start), end: toLocalDateKey(end) }),
  };
  const given = Object.entries(query).filter(([, value]) => value);
  return `/api/v1/ranking?${given.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}`;
}

/** Throws when there is no answer, or when it isn't JSON. */
const ask = async (path: string): Promise<ApiEnvelope> => Object(await (await apiFetch(path)).json());

/** Requests the ranking. When the backend refuses, `data` is null and `msg` may tell why. */
export async function askRanking(choice: RankChoice): Promise<{ data: RankData | null; msg: string }> {
  const { code, data, msg } = await ask(rankingPath(choice));
  return { data: code === 200 && data ? readRankData(data) : null, msg: trimmedText(msg) };
}

export interface RankMember extends PickOption {
  phone: string;
  team: string;
  group: string;
}

export interface RankFilterLists {
  teams: PickOption[];
  groups: GroupOption[];
  members: RankMember[];
}

export const NO_LISTS: RankFilterLists = { teams: [], groups: [], members: [] };

const listIn = ({ code, data }: ApiEnvelope) => (code === 200 ? rowsOf(data) : []);

/** Loads the options of the filters. Never throws: what can't be loaded stays empty. */
export async function loadRankFilterLists(): Promise<RankFilterLists> {
  try {
    const [teams, groups, members] = await Promise.all([
      ask('/api/v1/teams'),
      ask('/api/v1/filter/groups?rank=1'),
      apiFetch('/api/v1/ranking/members').then(readEnvelope),
    ]);
    return {
      teams: listIn(teams).map(({ id, name }) => ({ id: trimmedText(id), name: trimmedText(name) })),
      groups: listIn(groups).map(({ id, name, teamId, team_id }) => ({
        id: trimmedText(id),
        name: trimmedText(name),
        teamId: trimmedText(teamId ?? team_id),
      })),
      members: listIn(members).map(({ id, name, phone, team, group }) => ({
        id: trimmedText(id),
        name: trimmedText(name) || trimmedText(phone),
        phone: trimmedText(phone),
        team: trimmedText(team),
        group: trimmedText(group),
      })),
    };
  } catch {
    return NO_LISTS;
  }
}
