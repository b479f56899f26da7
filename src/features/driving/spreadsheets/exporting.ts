import { logDataExit } from '@/core/exchange/dataExitAudit';
import { shareNewFile } from '@/core/exchange/newFile';
import { type NewSheet, writeSpreadsheet, type WrittenValue } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { slashedMomentText } from '@/core/lib/dateText';
import { type DayWindow, isInWindow } from '@/core/lib/dayWindows';
import { failureMessage } from '@/core/lib/errors';
import { documentFolder } from '@/platform/fileSystem';
import { lookUp, numberOrNull } from '@/records/base/fields';
import { normalizeOperatorName } from '@/records/base/operatorNames';
import { dayOf, timeOf } from '@/records/base/times';
import {
  DEFAULT_FUEL_SETTINGS,
  type DeletedFuelRecord,
  findFuelSettings,
  type FuelRecord,
  type FuelSettings,
  getDeletedFuelRecords,
  readFuelRecords,
  round,
  toNumber,
  vehicleLabel,
} from '@/records/driving';
import { showAlert } from '@/ui/dialogs';

import { sayFailed } from '../messages';
import { exportWindow, type Period } from '../ranges';
import { changesOf, textOf, tripDay } from '../values';

type Line = Record<string, WrittenValue>;

const NAME = '行驶里程记录';
const ACTIONS = { create: '创建', edit: '编辑', delete: '删除' };

/** Returns the row of a trip, with the costs that were saved with it. */
function tripLine(trip: FuelRecord, highwayRate: number): Line {
  const highway = numberOrNull(trip.highway_mileage);
  const changes = changesOf(trip)?.length;
  return {
    日期: textOf(trip.record_date),
    驾驶员: textOf(trip.driver_name),
    车辆类型: vehicleLabel(trip.vehicle_type),
    '里程(km)': toNumber(trip.mileage),
    '油费(元)': toNumber(trip.fuel_cost),
    '人均费用(元)': toNumber(trip.per_person_cost),
    备注: textOf(trip.note),
    是否出差: trip.business_trip ? '是' : '否',
    '高速里程(km)': highway,
    '高速里程费用(元)': highway !== null && highway > 0 ? round(highway * highwayRate, 2) : null,
    出差目的地: textOf(trip.destination),
    '收费站费用(元)': numberOrNull(trip.toll_fee),
    变更记录: changes ? `共${changes}次变更` : '',
  };
}

/** Returns the label of a month's total. It names the days if only part of the month is exported. */
function monthNote(month: string, days: DayWindow | null): string {
  const [year, number] = month.split('-').map(Number);
  const [first, last] = [`${month}-01`, `${month}-${new Date(year!, number!, 0).getDate()}`];
  const [start, end] = days ?? [null, null];
  const from = start && start > first ? start : first;
  const until = end && end < last ? end : last;
  if (from === first && until === last) return '— 月合计 —';
  const dayIn = (key: string) => Number(key.slice(-2));
  return `— ${number}月${dayIn(from)}日${from === until ? '' : `至${dayIn(until)}日`}合计 —`;
}

/** Returns the totals by month, earliest first. Only the totals are rounded, not each amount. */
function monthLines(trips: readonly FuelRecord[], highwayRate: number, days: DayWindow | null): Line[] {
  const months = new Map<string, { highway: number; cost: number }>();
  for (const trip of trips) {
    const month = tripDay(trip).slice(0, 7);
    const { highway, cost } = months.get(month) ?? { highway: 0, cost: 0 };
    const more = toNumber(trip.highway_mileage);
    if (month) months.set(month, { highway: highway + more, cost: cost + Math.max(0, more) * highwayRate });
  }
  return [...months]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([month, { highway, cost }]) => ({
      日期: month,
      备注: monthNote(month, days),
      '高速里程(km)': round(highway, 1),
      '高速里程费用(元)': round(cost, 2),
    }));
}

function changeLine(trip: Partial<FuelRecord>, change: Readonly<Record<string, unknown>>): Line {
  const action = textOf(change.action);
  return {
    记录日期: textOf(trip.record_date),
    驾驶员: textOf(trip.driver_name),
    变更时间: slashedMomentText(timeOf(change.timestamp)),
    操作类型: lookUp(ACTIONS, action) ?? action,
    操作人: normalizeOperatorName(change.user),
    变更内容: textOf(change.changes),
  };
}

const deletionLine = (trip: DeletedFuelRecord): Line =>
  changeLine(trip, {
    timestamp: trip.deleted_at,
    action: 'delete',
    user: trip.deleted_by,
    changes: `删除记录：里程${toNumber(trip.mileage)}km，油费${toNumber(trip.fuel_cost)}元`,
  });

function sheetsOf(
  trips: readonly FuelRecord[],
  deleted: readonly DeletedFuelRecord[],
  rate: number,
  days: DayWindow | null,
): NewSheet[] {
  const lines = [...trips.map((trip) => tripLine(trip, rate)), {}, ...monthLines(trips, rate, days)];
  const changes = [
    ...trips.flatMap((trip) => (changesOf(trip) ?? []).map((change) => changeLine(trip, change))),
    ...deleted.map(deletionLine),
  ];
  const first = { name: '行驶里程', records: lines };
  return changes.length > 0 ? [first, { name: '变更记录', records: changes }] : [first];
}

/**
 * Reads the company's settings. Throws when there is only a substitute, as the file is used for reimbursement.
 */
async function readOwnSettings(): Promise<FuelSettings> {
  const { settings, isStandIn } = await findFuelSettings({ waits: true });
  if (isStandIn) throw new Error('The stored settings could not be read');
  return settings;
}

/**
 * Reads everybody's trips of the period again and exports them as a spreadsheet. `known` is null when the
 * settings haven't been read. Never throws.
 */
export async function handleExport(period: Period, known: Partial<FuelSettings> | null): Promise<void> {
  try {
    const settings = known ?? (await readOwnSettings());
    const days = exportWindow(period);
    const isExported = (trip: Partial<FuelRecord>) => !days || isInWindow(dayOf(tripDay(trip)), days);
    const trips = (await readFuelRecords()).filter(isExported);
    const deleted = (await getDeletedFuelRecords()).filter(isExported);
    const rate = settings.highway_rate ?? DEFAULT_FUEL_SETTINGS.highway_rate;
    const content = await writeSpreadsheet(sheetsOf(trips, deleted, rate, days));

    const fileName = `${NAME}_${todayKey()}.xlsx`;
    void logDataExit({
      module: NAME,
      kind: 'export',
      count: trips.length,
      fileName,
      entity: 'fuel_cost_export',
    });
    const { uri, isShared } = await shareNewFile({ name: fileName, content, folder: documentFolder });
    if (!isShared) showAlert('导出成功', `文件已保存到: ${uri}`);
  } catch (error) {
    sayFailed('Export error:', error, failureMessage(error, '导出失败，请稍后重试'), '导出失败');
  }
}
