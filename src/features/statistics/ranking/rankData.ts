import { type Fields, trimmedText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';

import { shortDay } from '../counting/periods';

/** The backend's ranking as the boards show it. Whatever is missing in the answer is empty or 0. */

export interface RankRow {
  name: string;
  /** Second line, below the name. */
  sub: string;
  formal: number;
  followups: number;
}

export interface RankConversionRow extends RankRow {
  signed: number;
  /** Conversion rate in per cent. */
  conversion: number;
}

export interface RankStatusRow {
  status: string;
  rank: string;
  count: number;
  percent: number;
}

export interface RankData {
  hasData: boolean;
  period: { label: string; range: string; dimLabel: string };
  viewScope: { scope: string; label: string; teamId: string };
  totals: { formal: number; followups: number };
  byFormal: RankRow[];
  byFollowups: RankRow[];
  byConversion: RankConversionRow[];
  byStatus: RankStatusRow[];
}

const fieldsOf = (value: unknown): Fields => Object(value) as Fields;
export const rowsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.map(fieldsOf) : []);
const figureOf = (value: unknown): number => (Number.isFinite(Number(value)) ? Number(value) : 0);

/**
 * Returns whether an answer has anything to show. Totals only count if they are numbers, the conversion board
 * never does.
 */
export function hasAnyRankData(data: unknown): boolean {
  const { totals, byFormal, byLead, byFollowups, statusRank } = fieldsOf(data);
  const { formal, lead, followups, customers } = fieldsOf(totals);
  const statuses = fieldsOf(statusRank);
  return (
    [formal, lead, followups, customers].some((total) => Number.isFinite(total) && total !== 0) ||
    [byFormal, byLead, byFollowups, statuses.formal, statuses.lead].some((list) => rowsOf(list).length > 0)
  );
}

function dayText(value: unknown): string {
  const text = trimmedText(value);
  return shortDay(dayOf(text)) || text.slice(0, 10);
}

const fmtRange = ({ start, end }: Fields): string => `${dayText(start)} ~ ${dayText(end)}`;

const rankRow = (row: Fields): RankRow => ({
  name: String(row.name ?? ''),
  sub: String(row.sub ?? ''),
  formal: figureOf(row.formal),
  followups: figureOf(row.followups),
});

const conversionRow = (row: Fields): RankConversionRow => ({
  ...rankRow(row),
  signed: figureOf(row.signed),
  conversion: figureOf(row.conversion),
});

const MOST_ROWS = 10;
const MOST_STATUSES = 8;

export function readRankData(answer: unknown): RankData {
  const data = fieldsOf(answer);
  const [period, viewScope, totals] = [
    fieldsOf(data.period),
    fieldsOf(data.viewScope),
    fieldsOf(data.totals),
  ];
  const board = (list: unknown, figure: 'formal' | 'followups') =>
    rowsOf(list)
      .map(rankRow)
      .filter((row) => row[figure] > 0)
      .slice(0, MOST_ROWS);
  return {
    hasData: hasAnyRankData(data),
    period: {
      label: trimmedText(period.label) || '该周期',
      range: fmtRange(period),
      dimLabel: trimmedText(period.dimLabel),
    },
    viewScope: {
      scope: trimmedText(viewScope.scope) || 'self',
      label: trimmedText(viewScope.label),
      teamId: trimmedText(viewScope.teamId),
    },
    totals: { formal: figureOf(totals.formal), followups: figureOf(totals.followups) },
    byFormal: board(data.byFormal, 'formal'),
    byFollowups: board(data.byFollowups, 'followups'),
    byConversion: rowsOf(data.byConversion).slice(0, MOST_ROWS).map(conversionRow),
    byStatus: rowsOf(fieldsOf(data.statusRank).formal)
      .slice(0, MOST_STATUSES)
      .map((row) => ({
        status: trimmedText(row.status),
        rank: trimmedText(row.rank),
        count: figureOf(row.count),
        percent: figureOf(row.percent),
      })),
  };
}
