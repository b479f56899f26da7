import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { createSessionEndCheck } from '@/core/session/netToken';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { type Fields, firstTruthy, trimmedText } from '@/records/base/fields';

/** A text for each user id. Read it with `lookUp`. */
export type MemberMap = Readonly<Record<string, string>>;

/** Names, groups and teams of the colleagues whose records the user may see. */
export interface MemberMaps {
  names: MemberMap;
  /** Phone numbers, by which people are picked. */
  phones?: MemberMap;
  groups: MemberMap;
  teams: MemberMap;
}

/** Group and team ids by user id, as last received from the backend; used until it answers again. */
const keptMemberGroups = jsonRecord<MemberMap>('map_member_group_cache');
const keptMemberTeams = jsonRecord<MemberMap>('map_member_team_cache');

/** The last answer in this session. */
let latest: MemberMaps | null = null;
registerMemoryCache(() => (latest = null));

/** Returns the last answer of the backend. Names aren't stored, so they are missing after a restart. */
export async function readMemberMaps(): Promise<MemberMaps> {
  if (latest) return latest;
  const [groups, teams] = await Promise.all([keptMemberGroups.read(), keptMemberTeams.read()]);
  return { names: {}, groups, teams };
}

function mapOf(members: readonly Fields[], ...fields: string[]): MemberMap {
  const pairs = members.map((member) =>
    [firstTruthy(member, 'id', 'user_id'), firstTruthy(member, ...fields)].map(trimmedText),
  );
  return Object.fromEntries(pairs.filter((pair) => pair.every(Boolean))) as MemberMap;
}

/** Asks the backend and stores its answer. Returns null on failure. */
export async function fetchMemberMaps(): Promise<MemberMaps | null> {
  const hasEnded = createSessionEndCheck();
  try {
    const answer = await apiFetch('/api/v1/filter/team-members');
    const { data } = await readEnvelope<Fields[]>(answer);
    if (!answer.ok || !Array.isArray(data) || hasEnded()) return null;
    const names = mapOf(data, 'real_name', 'realName', 'display_name', 'displayName', 'phone');
    const phones = mapOf(data, 'phone');
    const groups = mapOf(data, 'group_id', 'groupId');
    const teams = mapOf(data, 'team_id', 'teamId');
    latest = { names, phones, groups, teams };
    await Promise.allSettled([keptMemberGroups.write(groups), keptMemberTeams.write(teams)]);
    return latest;
  } catch {
    return null;
  }
}
