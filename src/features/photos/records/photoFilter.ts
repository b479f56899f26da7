import { dateKeyToLocal, DAY_MS, todayKey, todayKeyPlus, toLocalDateKey } from '@/core/lib/dateKeys';
import { type DayWindow, isInWindow, monthWindow, weekWindow } from '@/core/lib/dayWindows';
import { isAdministrator } from '@/core/session/roles';
import { lookUp } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import type { PeopleShown } from '@/records/people/peopleShown';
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
  /** First and last day of the custom range, as typed. */
  customStart: string;
  customEnd: string;
  search: string;
}

type Test = (record: PhotoRecord) => boolean;

const EVERY: Test = () => true;
/** Tolerates a colleague's clock that is ahead of this one. */
const AHEAD_MS = DAY_MS;

export const ownerOf = ({ userId }: PhotoRecord): string => String(userId ?? '');

const isDay = (text: string): boolean => toLocalDateKey(dateKeyToLocal(text) ?? Number.NaN) === text;

/** Returns null when the typed range is invalid. */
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

function addressTest(search: string): Test {
  const wanted = search.toLowerCase();
  return ({ address }) => (address ?? '').toLowerCase().includes(wanted);
}

/** Returns no photos until it is known whose are to be shown. */
export function filterPhotos(
  records: readonly PhotoRecord[],
  filter: PhotoFilter,
  people: PeopleShown | null,
): PhotoRecord[] {
  if (!people) return [];
  const tests = [
    dateTest(filter),
    addressTest(filter.search),
    (record: PhotoRecord) => people.isCreatorShown(record),
  ];
  return records.filter((record) => tests.every((passes) => passes(record)));
}

/**
 * Administrators may delete all photos. Other users may delete their own, those of their group, and any whose
 * picture is on this phone.
 */
export function canDeleteRecord(record: PhotoRecord, people: PeopleShown | null): boolean {
  const owner = ownerOf(record);
  if (!owner || isLocalUri(record.photoUri)) return true;
  if (!people) return false;
  const { me, members } = people.people;
  if (isAdministrator(me.role) || owner === me.id) return true;
  return me.groupId !== '' && lookUp(members.groups, owner) === me.groupId;
}
