import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { monthWindow, weekWindow } from '@/core/lib/dayWindows';
import type { StatsFilterHandover } from '@/features/customers';
import { type Fields, firstText, lookUp } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { Visit } from '@/records/base/types';
import { countVisits, hasVisitOf, NO_VISITS, type VisitFigures, writtenNote } from '@/records/customers';
import { getRegionFromRoute, STATS_REGIONS } from '@/records/vocabulary/places';
import {
  BUSINESS_TYPE_OPTIONS,
  CONTRACT_PROCESS_VALUES,
  RENEWAL_STATUS_OPTIONS,
  STATUS_OPTIONS,
} from '@/records/vocabulary/vocabularies';
import type { IconName, Tone } from '@/ui';

import { countByCanonicalOptions, countByLabel, type StatItem } from './canonicalCount';

export type StatsMode = 'formal' | 'outcall';

export interface StatCardData {
  title: string;
  icon: IconName;
  tone: Tone;
  items: StatItem[];
  /** Nothing could be counted. */
  isUnknown?: boolean;
  /** Filter of the customer list that a tap on an item sets; missing when items can't be opened. */
  filterKey?: keyof StatsFilterHandover;
  /** Shows the labels one below the other and without counts, as they are long. */
  isNotes?: boolean;
}

const STATS_EXCLUDED_STATUSES = [
  '已拒绝',
  '联系不上',
  '已签约其他售电公司',
  '客户暂无意向',
  '已报价待回复',
  '需要二次拜访',
  '已入室',
];
const OTHER_NOTES = '其他';

/** Values that the customer list's filter uses for an item, where they differ from its label. */
const FILTER_VALUES: Partial<Record<keyof StatsFilterHandover, Record<string, string>>> = {
  filter_time: { 今天: '今日' },
  filter_visit_count: { '0次': '0', '1-2次': '1', '3-5次': '3', '5次以上': '5' },
};

export const handoverOf = (key: keyof StatsFilterHandover, label: string): StatsFilterHandover => ({
  [key]: lookUp(FILTER_VALUES[key] ?? {}, label) ?? label,
});

export const lastChangeOf = (record: Fields): string =>
  firstText(record, 'updated_at', 'updatedAt', 'created_at', 'createdAt');

const trimmedOf = (records: readonly Fields[], ...fields: string[]) =>
  records.map((record) => firstText(record, ...fields).trim());
const daysOf = (records: readonly Fields[], ...fields: string[]) =>
  trimmedOf(records, ...fields)
    .map(dayOf)
    .filter(Boolean);

/** Counts the values that pass each label's test. A value may count under several labels. */
const countWhere = <Value>(
  values: readonly Value[],
  tests: Record<string, (value: Value) => boolean>,
): StatItem[] => Object.entries(tests).map(([label, test]) => ({ label, count: values.filter(test).length }));

/**
 * Counts records by status. For leads this is `customer_status`: their `status` stays "未联系" however often they
 * are called.
 */
function statuses(records: readonly Fields[], isFormal: boolean): StatItem[] {
  const fields = isFormal ? ['status', 'customer_status', '客户状态'] : ['customer_status'];
  const values = trimmedOf(records, ...fields).map((status) => status || '待跟进');
  return countByLabel(
    STATUS_OPTIONS.map(({ label }) => label),
    values,
  ).filter(({ label }) => !STATS_EXCLUDED_STATUSES.includes(label));
}

function businessTypes(records: readonly Fields[]): StatItem[] {
  const values = trimmedOf(records, 'business_type', 'businessType', '经营类型').map(
    (type) => type || '未分类',
  );
  return countByLabel(
    BUSINESS_TYPE_OPTIONS.map(({ label }) => label),
    values,
  );
}

function updates(records: readonly Fields[]): StatItem[] {
  const [today, yesterday, [monday], [firstOfMonth]] = [
    todayKey(),
    todayKeyPlus(-1),
    weekWindow(0),
    monthWindow(0),
  ];
  return countWhere(records.map(lastChangeOf).map(dayOf), {
    今天: (day) => day === today,
    昨天: (day) => day === yesterday,
    本周: (day) => day >= monday,
    本月: (day) => day >= firstOfMonth,
  });
}

function contractSteps(records: readonly Fields[]): StatItem[] {
  const values = trimmedOf(records, 'contract_process', 'contractProcess', '进度状态');
  return countByLabel(
    CONTRACT_PROCESS_VALUES,
    values.filter((step) => CONTRACT_PROCESS_VALUES.includes(step)),
  );
}

function expiries(records: readonly Fields[]): StatItem[] {
  const [today, inAWeek, inAMonth] = [todayKey(), todayKeyPlus(7), todayKeyPlus(30)];
  return countWhere(daysOf(records, 'contract_expiry_date', 'contract_end_date', '合同到期日'), {
    已过期: (day) => day < today,
    '7天内到期': (day) => day >= today && day <= inAWeek,
    '30天内到期': (day) => day > inAWeek && day <= inAMonth,
  });
}

function renewalDates(records: readonly Fields[]): StatItem[] {
  const [[first, last], [, lastOfNext]] = [monthWindow(0), monthWindow(1)];
  return countWhere(daysOf(records, 'renewal_date', 'renewalDate', '续约日期'), {
    本月续约: (day) => day >= first && day <= last,
    下月续约: (day) => day > last && day <= lastOfNext,
    已续约: (day) => day < first,
  });
}

interface Visited {
  enteredType: string;
  figures: VisitFigures;
}

const visitKinds = (visited: readonly Visited[]): StatItem[] =>
  countWhere(visited, {
    实地拜访: ({ figures, enteredType }) => hasVisitOf('onsite', figures, enteredType),
    电话拜访: ({ figures, enteredType }) => hasVisitOf('phone', figures, enteredType),
  });

const visitCounts = (visited: readonly Visited[]): StatItem[] =>
  countWhere(
    visited.map(({ figures: { onsite, phone } }) => onsite + phone),
    {
      '0次': (count) => count === 0,
      '1-2次': (count) => count >= 1 && count <= 2,
      '3-5次': (count) => count >= 3 && count <= 5,
      '5次以上': (count) => count > 5,
    },
  );

function notesCard(visits: readonly Visit[], templates: readonly string[]): StatCardData {
  const notes = visits.map(writtenNote).filter(Boolean);
  const matches = notes.map(
    (note) => templates.find((text) => text && (note.includes(text) || text.includes(note))) ?? OTHER_NOTES,
  );
  const items = countByLabel([...templates, OTHER_NOTES], matches).filter(({ count }) => count > 0);
  return {
    title: `拜访备注 (共${notes.length}条)`,
    icon: 'note-sticky',
    tone: 'warning',
    items,
    isNotes: true,
  };
}

const regions = (records: readonly Fields[], field: string): StatItem[] =>
  countByLabel(
    STATS_REGIONS,
    records.map((record) =>
      getRegionFromRoute(firstText(record, field, '地区').trim(), firstText(record, 'address')),
    ),
  );

/**
 * Builds the cards. The notes are always those of all visits. Leads have only four of the cards, which open no
 * list.
 */
export function statCards(
  mode: StatsMode,
  records: readonly Fields[],
  allVisits: readonly Visit[],
  templates: readonly string[],
): StatCardData[] {
  const isFormal = mode === 'formal';
  const card = (
    title: string,
    icon: IconName,
    tone: Tone,
    key: keyof StatsFilterHandover,
    items: StatItem[],
  ): StatCardData => ({
    title,
    icon,
    tone,
    items,
    filterKey: isFormal ? key : undefined,
  });
  const status = card('客户状态', 'user-tag', 'primary', 'filter_status', statuses(records, isFormal));
  const updated = card('更新时间', 'clock', 'cyan', 'filter_time', updates(records));
  const notes = notesCard(allVisits, templates);
  const region = card(
    '地区分布',
    'location-dot',
    'success',
    'filter_region',
    regions(records, isFormal ? 'route' : 'region'),
  );
  if (!isFormal) return [status, updated, notes, region];

  const figures = countVisits(allVisits);
  const visited = records.map((record) => ({
    enteredType: firstText(record, 'visit_type'),
    figures: figures.get(String(record.id)) ?? NO_VISITS,
  }));
  const renewals = countByCanonicalOptions(
    trimmedOf(records, 'renewal_status', '续约状态'),
    RENEWAL_STATUS_OPTIONS,
  );
  return [
    status,
    card('客户类型', 'store', 'purple', 'filter_business_type', businessTypes(records)),
    updated,
    card('拜访类型', 'person-walking', 'success', 'filter_visit_type', visitKinds(visited)),
    card('续约状态', 'handshake', 'orange', 'filter_renewal_status', renewals),
    card('进度状态', 'file-signature', 'primary', 'filter_contract_progress', contractSteps(records)),
    card('合同到期', 'calendar-xmark', 'danger', 'filter_contract_expiry', expiries(records)),
    card('续约日期', 'calendar-check', 'cyan', 'filter_renewal_date', renewalDates(records)),
    card('拜访次数', 'clipboard-list', 'purple', 'filter_visit_count', visitCounts(visited)),
    notes,
    region,
  ];
}

/** Returns the cards with labels but without figures, for when nothing could be read. */
export const unknownCards = (mode: StatsMode): StatCardData[] =>
  statCards(mode, [], [], [])
    .filter(({ isNotes }) => !isNotes)
    .map((card) => ({ ...card, isUnknown: true }));
