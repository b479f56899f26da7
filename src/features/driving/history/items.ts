import { isInWindow } from '@/core/lib/dayWindows';
import { getAppMode } from '@/core/session/connectionMode';
import { firstTruthy, lookUp } from '@/records/base/fields';
import { answerOrLast } from '@/records/base/answers/lastAnswers';
import { normalizeOperatorName } from '@/records/base/operatorNames';
import { dayOf, timeOf } from '@/records/base/times';
import {
  type DeletedFuelRecord,
  type FuelRecord,
  getDeletedFuelRecords,
  readNetHistory,
  type TripChange,
} from '@/records/driving';
import { getOfflineUsers } from '@/records/older/offlineUsers';
import { askAuthorNames } from '@/records/people/authorNames';

import { listWindow, type Period, type Range } from '../ranges';
import { readShownLog } from '../tripLog';
import { changesOf, textOf, tripDay } from '../values';

/** One thing that happened to a trip. */
export interface FuelHistoryItem {
  id: string;
  /** "create", "edit", "delete", or whatever else a backup calls it. */
  action: string;
  /** Description of the change, or the name of the only changed field. */
  field_name: string | null;
  /** A single value, or the JSON text of several; of a deleted trip its details. */
  old_value: string | null;
  new_value: string | null;
  changed_by: string;
  /** In milliseconds; NaN when it cannot be read. */
  changed_at: number;
  /** The trip's day, which the date filter uses. */
  record_date: string;
}

type Names = ReadonlyMap<string, string>;

const ACTIONS = { 创建: 'create', 编辑: 'edit', 修改: 'edit', 删除: 'delete' };

async function loadUserMapping(isNetwork: boolean): Promise<Names> {
  if (isNetwork) return (await askAuthorNames()) ?? new Map();
  try {
    const users = await getOfflineUsers();
    const named = users.map(({ id, display_name, username }) => [id, display_name || username] as const);
    return new Map([...named, ['offline_guest', '离线用户']]);
  } catch (error) {
    console.error('Failed to load user mapping:', error);
    return new Map();
  }
}

/** Returns the name of an operator. Older trips store an id instead. */
function getUserIdToName(operator: unknown, names: Names): string {
  const text = textOf(operator);
  return names.get(text) || text || '管理员';
}

const timeOrNow = (time: unknown): number => (time ? timeOf(time) : Date.now());

/** Returns the values as JSON text. Restored trips may have a single one instead, which stays as it is. */
const valueText = (values: unknown, single?: unknown): string | null =>
  single !== undefined ? textOf(single) : values == null ? null : JSON.stringify(values);

const NO_VALUES = { field_name: null, old_value: null, new_value: null };

function itemsOfTrip(trip: FuelRecord, names: Names): FuelHistoryItem[] {
  const record_date = tripDay(trip);
  const changes = changesOf(trip);
  if (!changes) {
    const changed_by = getUserIdToName(trip.created_by, names);
    const changed_at = timeOrNow(trip.created_at || trip.record_date);
    return [
      { id: `h_${trip.id}_create`, action: 'create', ...NO_VALUES, changed_by, changed_at, record_date },
    ];
  }
  return changes.map((entry, at) => ({
    id: `h_${trip.id}_${at}`,
    action: lookUp(ACTIONS, textOf(entry.action)) ?? textOf(entry.action),
    field_name: textOf(firstTruthy(entry, 'changes', 'field_name', 'fieldName')) || null,
    old_value: valueText(entry.before, entry.oldValue),
    new_value: valueText(entry.after, entry.newValue),
    changed_by: normalizeOperatorName(getUserIdToName(entry.user || trip.created_by, names)),
    changed_at: timeOrNow(entry.timestamp || trip.created_at),
    record_date,
  }));
}

function deletionItem(trip: DeletedFuelRecord & { driver?: unknown }, names: Names): FuelHistoryItem {
  const { record_date, mileage, note, fuel_cost } = trip;
  const driver = trip.driver_name || trip.driver || '未知';
  return {
    id: `h_${trip.id}_delete`,
    action: 'delete',
    ...NO_VALUES,
    old_value: JSON.stringify({ record_date, driver, mileage, note: note ?? '', fuel_cost }),
    changed_by: getUserIdToName(trip.deleted_by, names),
    changed_at: timeOrNow(trip.deleted_at),
    record_date: tripDay(trip),
  };
}

function netItem(
  change: TripChange,
  at: number,
  trip: FuelRecord | undefined,
  names: Names,
): FuelHistoryItem {
  const { recordId, action, changes, timestamp, user, before, after } = change;
  const isDeletion = action === 'delete';
  const details = isDeletion && before ? { ...before, driver: before.driver_name } : before;
  return {
    id: `h_${recordId}_${timestamp}_${at}`,
    action: lookUp(ACTIONS, textOf(action)) ?? textOf(action),
    field_name: action === 'edit' ? textOf(changes) || null : null,
    old_value: valueText(details),
    new_value: isDeletion ? null : valueText(after),
    changed_by: normalizeOperatorName(getUserIdToName(user, names)),
    changed_at: timeOf(timestamp),
    record_date: tripDay(trip ?? { record_date: textOf((before ?? after)?.record_date) }),
  };
}

/** Combines the backend's changes with a creation entry for each trip that has none there. */
function netItems(
  log: readonly FuelRecord[],
  entries: readonly TripChange[],
  names: Names,
): FuelHistoryItem[] {
  const trips = new Map(log.map((trip) => [String(trip.id), trip]));
  const created = new Set(
    entries.filter(({ action }) => action === 'create').map(({ recordId }) => recordId),
  );
  return [
    ...entries.map((entry, at) => netItem(entry, at, trips.get(entry.recordId), names)),
    ...log.filter(({ id }) => !created.has(String(id))).flatMap((trip) => itemsOfTrip(trip, names)),
  ];
}

interface History {
  /** The newest first, a time that cannot be read last. */
  items: FuelHistoryItem[];
  /** False when the backend didn't answer and cached records are shown. */
  isWhole: boolean;
  /** Older changes are left out. */
  isCut: boolean;
}

/** Without the backend's list of changes each trip still tells who has entered it, and when. */
const NO_CHANGES = { entries: [], isCut: false };

/** Loads the history. Throws when there is nothing to show. */
export async function loadHistory(): Promise<History> {
  const isNetwork = (await getAppMode()) === 'network';
  const [names, { log, isWhole }, deleted, onBackend] = await Promise.all([
    loadUserMapping(isNetwork),
    readShownLog({ withChanges: true }),
    getDeletedFuelRecords(),
    isNetwork ? answerOrLast('fuel trip changes', readNetHistory, { otherwise: () => NO_CHANGES }) : null,
  ]);
  const rank = ({ changed_at }: FuelHistoryItem) =>
    Number.isNaN(changed_at) ? Number.MIN_SAFE_INTEGER : changed_at;
  const items = [
    ...(onBackend
      ? netItems(log.records, onBackend.value.entries, names)
      : log.records.flatMap((trip) => itemsOfTrip(trip, names))),
    ...deleted.map((trip) => deletionItem(trip, names)),
  ].sort((a, b) => rank(b) - rank(a));
  return {
    items,
    isWhole: isWhole && onBackend?.isAnswered !== false,
    isCut: onBackend?.value.isCut === true,
  };
}

/** An empty value means no filter. */
export interface HistoryFilter extends Omit<Period, 'range'> {
  action: '' | 'edit' | 'delete';
  range: '' | Range;
}

export function filterHistory(items: readonly FuelHistoryItem[], filter: HistoryFilter): FuelHistoryItem[] {
  const { action, range, start, end } = filter;
  const days = range === '' || (range === 'custom' && !end) ? null : listWindow({ range, start, end });
  return items.filter(
    (item) =>
      (action === '' || item.action === action) &&
      (!days || isInWindow(item.record_date || dayOf(item.changed_at), days)),
  );
}
