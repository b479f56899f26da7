import { type Fields, hasValue, lookUp, numberOrNull } from '@/records/base/fields';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';

import { textOf, yuan } from '../values';
import type { FuelHistoryItem } from './items';

/** Texts of the change history. */

const NONE = '无';
const VERBS = { create: '创建了', edit: '编辑了', delete: '删除了' };
const FIELD_LABELS = {
  record_date: '日期',
  driver: '驾驶员',
  mileage: '公里数',
  里程数: '公里数',
  note: '备注',
  notes: '备注',
};

const getFieldNameText = (name: string): string => lookUp(FIELD_LABELS, name) ?? name;

export const summaryLine = ({ action, field_name }: FuelHistoryItem): string =>
  `${lookUp(VERBS, action) ?? action} ${field_name === null ? '一条记录' : getFieldNameText(field_name)}`;

const written = (value: unknown, before = '', after = ''): string =>
  hasValue(value) ? `${before}${textOf(value)}${after}` : NONE;

const PARTS: Readonly<Record<string, (value: unknown) => string>> = {
  mileage: (value) => `里程: ${written(value, '', 'km')}`,
  distance: (value) => `里程: ${written(value, '', 'km')}`,
  duration: (value) => `时长: ${written(value, '', '分钟')}`,
  note: (value) => `备注: ${written(value)}`,
  purpose: (value) => `用途: ${written(value)}`,
  driver: (value) => `驾驶员: ${written(value)}`,
  driver_name: (value) => `驾驶员: ${written(value)}`,
  record_date: (value) => `日期: ${written(value)}`,
  fuel_cost: (value) => `油费: ${written(value, '¥')}`,
  status: (value) => `状态: ${written(value)}`,
  photo_uri: (value) => `照片: ${value ? '有' : NONE}`,
};

/** Parses a JSON text. Returns any other text unchanged. */
function parsed(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return text;
  }
}

const isObject = (value: unknown): value is Fields => typeof value === 'object' && value !== null;

export function formatValue(text: string | null): string {
  const value = parsed(text);
  if (!isObject(value)) return written(value);
  // The backend names no values when only photos were changed.
  if (Object.keys(value).length === 0) return NONE;
  const parts = Object.entries(PARTS).flatMap(([field, part]) =>
    field in value ? [part(value[field])] : [],
  );
  return parts.join(', ') || JSON.stringify(value, (_, inner: unknown) => inner ?? NONE);
}

/** Returns by how much the mileage changed; null unless it is the only field that was edited. */
export function getMileageDiff({ action, field_name, old_value, new_value }: FuelHistoryItem): number | null {
  if (action !== 'edit' || field_name !== '里程数') return null;
  const [before, after] = [leadingNumber(old_value), leadingNumber(new_value)];
  return before === null || after === null ? null : after - before;
}

/** Returns the details of a deleted trip as labels with values; null when they are gone. */
export function deletedLines({ old_value }: FuelHistoryItem): [string, string][] | null {
  const details = parsed(old_value);
  if (!isObject(details)) return null;
  const cost = numberOrNull(details.fuel_cost);
  const lines: [string, string][] = [
    ['日期:', written(details.record_date)],
    ['驾驶员:', written(details.driver)],
    ['公里数:', written(details.mileage, '', ' 公里')],
  ];
  if ('fuel_cost' in details) lines.push(['油费:', cost === null ? NONE : yuan(cost)]);
  if (details.note) lines.push(['备注:', textOf(details.note)]);
  return lines;
}
