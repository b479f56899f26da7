import { dateKeyToLocal, DAY_MS, todayKey, todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';
import { type DayWindow, isInWindow, monthWindow, weekWindow } from '@/core/lib/dayWindows';
import { lookUp } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import { type CreatorFilter, pickedCreators } from '@/records/people/filter';
import type { MemberMap, MemberMaps } from '@/records/people/memberMaps';
import { captureTime, isLocalUri, type PhotoRecord } from '@/records/photos';

/** Which photos the list shows, and which of them the user may delete. */

export const DATE_CHIPS = [
  { value: 'all', label: '全部' },
  { value: 'today', label: '今天' },
  { value: 'yesterday', label: '昨天' },
  { value: 'thisWeek', label: '本周' },
  { value: 'thisMonth', label: '本月' },
  { value: 'custom', label: '自定义' },
] as const;

export type DateChip = (typeof DATE_CHIPS)[number]['value'];

export interface PhotoFilter {
  chip: DateChip;
  /** As typed. */
  customStart: string;
  customEnd: string;
  people: CreatorFilter;
  /** Whose the photos are that name nobody. */
  nameOfUnsigned?: string;
  search: string;
}

/** Who looks at the list; what is not known is the empty text. */
export interface PhotoUser {
  id: string;
  groupId: string;
  teamId: string;
  isAdmin: boolean;
}

type Test = (record: PhotoRecord) => boolean;

const EVERY: Test = () => true;
/** A colleague's clock may be ahead of this one. */
const AHEAD_MS = DAY_MS;

export const ownerOf = ({ userId }: PhotoRecord): string => String(userId ?? '');

const isDay = (text: string): boolean => toLocalDateKey(dateKeyToLocal(text) ?? Number.NaN) === text;

/** Null when what was typed is no range. */
function windowOf({ chip, customStart, customEnd }: PhotoFilter): DayWindow | null {
  if (chip === 'today') return [todayKey(), null];
  if (chip === 'yesterday') return [todayKeyPlus(-1), todayKeyPlus(-1)];
  if (chip === 'thisWeek') return [weekWindow(0)[0], null];
  if (chip === 'thisMonth') return [monthWindow(0)[0], null];
  const [start, end] = [customStart.trim(), customEnd.trim()];
  return [start, end].filter(Boolean).every(isDay) ? [start || null, end || null] : null;
}

function dateTest(filter: PhotoFilter): Test {
  if (filter.chip === 'all') return EVERY;
  const days = windowOf(filter);
  if (!days) return () => false;
  const latest = days[1] === null ? Date.now() + AHEAD_MS : Infinity;
  return (record) => {
    const time = timeOf(captureTime(record) || 0);
    return time < latest && isInWindow(toLocalDateKey(time), days);
  };
}

/** Without the colleagues' groups, or a group of one's own, nothing can be told and nothing is left out. */
function scopeTest(people: CreatorFilter, user: PhotoUser | null, { groups, teams }: MemberMaps): Test {
  if (!user?.groupId || Object.keys(groups).length === 0) return EVERY;
  const { scope, selectedGroupIds, selectedTeamIds } = people;
  const among =
    (map: MemberMap, ids: readonly string[], unknownPasses = true): Test =>
    (record) => {
      const id = lookUp(map, ownerOf(record));
      return id ? ids.includes(id) : unknownPasses;
    };
  switch (scope ?? 'all') {
    case 'all':
      return user.isAdmin ? EVERY : among(groups, [user.groupId]);
    case 'self':
      return (record) => ownerOf(record) === user.id;
    case 'group':
      return among(groups, [user.groupId]);
    case 'team_view':
      if (selectedTeamIds.length > 0) return among(teams, selectedTeamIds, false);
      return user.teamId ? among(teams, [user.teamId]) : EVERY;
    case 'group_view':
      return selectedGroupIds.length > 0 ? among(groups, selectedGroupIds) : EVERY;
    default:
      return EVERY;
  }
}

/** People are picked by their ids in the network edition, by their names in the offline one. */
function creatorTest({ people, nameOfUnsigned = '' }: PhotoFilter): Test {
  const picked = pickedCreators(people);
  if (picked.length === 0) return EVERY;
  return (record) => {
    const owner = ownerOf(record);
    return picked.includes(owner) || picked.includes(record.uploaderName || owner || nameOfUnsigned);
  };
}

function addressTest(search: string): Test {
  const wanted = search.toLowerCase();
  return ({ address }) => (address ?? '').toLowerCase().includes(wanted);
}

export function filterPhotos(
  records: readonly PhotoRecord[],
  filter: PhotoFilter,
  user: PhotoUser | null,
  members: MemberMaps,
): PhotoRecord[] {
  const { people, search } = filter;
  const tests = [
    dateTest(filter),
    scopeTest(people, user, members),
    creatorTest(filter),
    addressTest(search),
  ];
  return records.filter((record) => tests.every((passes) => passes(record)));
}

/** One's own, those of one's group, and whatever has its picture on this phone. */
export function canDeleteRecord(
  record: PhotoRecord,
  user: PhotoUser | null,
  { groups }: MemberMaps,
): boolean {
  const owner = ownerOf(record);
  if (!owner || isLocalUri(record.photoUri)) return true;
  if (!user) return false;
  return user.isAdmin || owner === user.id || (user.groupId !== '' && lookUp(groups, owner) === user.groupId);
}
