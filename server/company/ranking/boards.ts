import { compareNames } from '../accounts/users';

/** The person, group and team behind a count. A customer without owner may still have a team or group. */
export interface Holder {
  userId: string | null;
  userName: string | null;
  groupId: string | null;
  groupName: string | null;
  teamId: string | null;
  teamName: string | null;
  count: number;
}

export type NewCustomers = Holder & { status: string };

type Naming = (holder: Holder) => { key: string; name: string; sub: string };

export const DIMENSIONS = {
  user: {
    label: '人员',
    naming: ({ userId, userName, teamName, groupName }) => ({
      key: userId ?? 'none',
      name: userName ?? '未分配',
      sub: userId ? [teamName, groupName].filter(Boolean).join(' / ') : '',
    }),
  },
  group: {
    label: '小组',
    naming: ({ groupId, groupName, teamName }) => ({
      key: groupId ?? 'none',
      name: groupName ?? '未分组',
      sub: (groupId && teamName) || '',
    }),
  },
  team: {
    label: '团队',
    naming: ({ teamId, teamName }) => ({ key: teamId ?? 'none', name: teamName ?? '未加入团队', sub: '' }),
  },
} satisfies Record<string, { label: string; naming: Naming }>;

type Figure = 'formal' | 'signed' | 'followups' | 'conversion';
type Row = ReturnType<Naming> & Record<Figure, number>;

const percentOf = (part: number, whole: number) => (whole ? Math.round((part / whole) * 1000) / 10 : 0);
const sum = (holders: Holder[]) => holders.reduce((total, { count }) => total + count, 0);

function statusRank(customers: NewCustomers[]) {
  const counts = new Map<string, number>();
  for (const { status, count } of customers) counts.set(status, (counts.get(status) ?? 0) + count);
  const total = sum(customers);
  return [...counts]
    .sort(([a, ofA], [b, ofB]) => ofB - ofA || compareNames(a, b))
    .map(([status, count], index) => ({ status, rank: index + 1, count, percent: percentOf(count, total) }));
}

/**
 * Creates the leaderboards. Leads aren't ranked: their counts stay 0 and their lists empty, so that a period
 * without data looks empty in the app.
 */
export function boardsOf(customers: NewCustomers[], entries: Holder[], naming: Naming) {
  const rows = new Map<string, Row>();
  const rowOf = (holder: Holder): Row => {
    const named = naming(holder);
    const row = rows.get(named.key) ?? { ...named, formal: 0, signed: 0, followups: 0, conversion: 0 };
    rows.set(named.key, row);
    return row;
  };
  for (const holder of entries) rowOf(holder).followups += holder.count;
  for (const holder of customers) {
    const row = rowOf(holder);
    row.formal += holder.count;
    if (holder.status === '我方已签约') row.signed += holder.count;
    row.conversion = percentOf(row.signed, row.formal);
  }

  const board = (needed: Figure, main: Figure, second: Figure) =>
    [...rows.values()]
      .filter((row) => row[needed] > 0)
      .sort((a, b) => b[main] - a[main] || b[second] - a[second] || compareNames(a.name, b.name));

  const formal = sum(customers);
  return {
    totals: { formal, followups: sum(entries), lead: 0, customers: formal },
    byFormal: board('formal', 'formal', 'followups'),
    byFollowups: board('followups', 'followups', 'formal'),
    byConversion: board('formal', 'conversion', 'formal'),
    byLead: [],
    statusRank: { formal: statusRank(customers), lead: [] },
  };
}
