import { apiFetch } from '@/core/backend/apiClient';
import type { ApiEnvelope } from '@/core/backend/envelope';
import { getAppMode } from '@/core/session/connectionMode';
import { type Fields, firstText } from '@/records/base/fields';
import { getPhotoRecords } from '@/records/photos';

import { operatorOf, readEntered } from './sources';

export interface UserStatsRow {
  userName: string;
  customerCount: number;
  leadCount: number;
  visitCount: number;
  fuelCount: number;
  /** Sum of the four counts above, without photos. */
  totalCount: number;
  photoCount?: number;
}

const NOTHING = { customerCount: 0, leadCount: 0, visitCount: 0, fuelCount: 0, totalCount: 0 };

function rowOfBackend(person: Fields): UserStatsRow {
  const count = (field: string) => Number(person[field]) || 0;
  const [customerCount, leadCount, visitCount] = [
    count('customerCount'),
    count('leadCount'),
    count('followupCount'),
  ];
  const totalCount = customerCount + leadCount + visitCount;
  return {
    userName: firstText(person, 'name', 'phone'),
    customerCount,
    leadCount,
    visitCount,
    fuelCount: 0,
    totalCount,
  };
}

interface UserStats {
  rows: UserStatsRow[];
  /** False when something couldn't be read. Users missing from the list may then have records after all. */
  isWhole: boolean;
}

async function askBackend(): Promise<UserStats> {
  try {
    const answer = await apiFetch('/api/v1/user-query');
    const { code, data } = await answer.json<ApiEnvelope<{ list?: Fields[] } | null>>();
    if (code !== 200 || !Array.isArray(data?.list)) throw new Error(`answered ${code}`);
    return { rows: data.list.map(rowOfBackend), isWhole: true };
  } catch (error) {
    console.warn('[UserQuery] 网络模式加载失败', error);
    return { rows: [], isWhole: false };
  }
}

async function countOnPhone(): Promise<UserStats> {
  const [customers, visits, trips] = await readEntered('[UserQuery]');
  const rows = new Map<string, UserStatsRow>();
  const add = (records: readonly object[] | null, field: keyof typeof NOTHING) => {
    for (const userName of records?.map(operatorOf) ?? []) {
      const row = rows.get(userName) ?? { userName, ...NOTHING };
      row[field] += 1;
      row.totalCount += 1;
      rows.set(userName, row);
    }
  };
  add(customers, 'customerCount');
  add(visits, 'visitCount');
  add(trips, 'fuelCount');
  return {
    rows: [...rows.values()].sort((a, b) => b.totalCount - a.totalCount),
    isWhole: Boolean(customers && visits && trips),
  };
}

async function withPhotoCounts(rows: UserStatsRow[]): Promise<UserStatsRow[]> {
  const counts = new Map<string, number>();
  for (const { uploaderName } of await getPhotoRecords()) {
    if (uploaderName) counts.set(uploaderName, (counts.get(uploaderName) ?? 0) + 1);
  }
  return rows.map((row) => ({ ...row, photoCount: counts.get(row.userName) ?? 0 }));
}

/** Lists everybody who has entered something: in the backend's order, or offline by number of records. */
export async function loadUserStats(): Promise<UserStats> {
  const { rows, isWhole } = await ((await getAppMode()) === 'network' ? askBackend() : countOnPhone());
  return { rows: rows.length > 0 ? await withPhotoCounts(rows).catch(() => rows) : rows, isWhole };
}
