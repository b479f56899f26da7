import { guessTopRegion } from '@/core/fields/regions';
import { momentText } from '@/core/lib/dateText';
import { periodWindow, timeTest } from '@/core/lib/dayWindows';
import { grouped } from '@/core/lib/groups';
import type { UsageCounts } from '@/core/storage/usageCounts';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { readLeadList } from '@/records/leads';
import type { PeopleShown } from '@/records/people/peopleShown';
import { presentId } from '@/records/queue';
import { FOLLOWUP_TYPES, followupTypeLabel } from '@/records/vocabulary/followupTypes';
import { quoteRangeTest } from '@/records/vocabulary/quotes';
import { leadUsageBucket } from '@/records/vocabulary/usage';

import { labelled } from '../actions/copyAndSay';
import { type FollowupView, followupViews, readVisibleFollowups } from '../history/visibleFollowups';
import { leadCustomerStatus, leadEntryStatus, leadName } from '../rules/nameAndStatus';
import { parseTags } from '../tags/tagText';

/** All follow-ups: loaded once, then filtered and grouped by lead in memory. */

export interface FollowupRecord extends FollowupView {
  /** Undefined if the lead no longer exists. */
  lead?: Lead;
}

export interface RecordSources {
  /** Newest first. */
  records: readonly FollowupRecord[];
  leads: readonly Lead[];
}

export const NO_SOURCES: RecordSources = { records: [], leads: [] };

export async function loadRecordSources(): Promise<RecordSources> {
  const [followups, { leads }] = await Promise.all([readVisibleFollowups(), readLeadList()]);
  const byId = new Map(leads.map((lead) => [String(lead.id), lead]));
  const records: FollowupRecord[] = followupViews(followups);
  for (const record of records) {
    record.leadId = presentId(record.leadId);
    record.lead = record.leadId ? byId.get(record.leadId) : undefined;
    record.leadName ||= leadName(record.lead);
  }
  return { records, leads };
}

export type TimeRange = 'all' | 'today' | 'yesterday' | 'week' | 'month' | 'quarter';

/** An empty text means no filter. */
export interface RecordFilter {
  search: string;
  tag: string;
  status: string;
  entry: string;
  time: TimeRange;
  region: string;
  usage: string;
  station: string;
  quoteLow: string;
  quoteHigh: string;
}

export const NO_FILTER: RecordFilter = {
  search: '',
  tag: '',
  status: '',
  entry: '',
  time: 'all',
  region: '',
  usage: '',
  station: '',
  quoteLow: '',
  quoteHigh: '',
};

export const isFilterActive = ({ time, quoteLow, quoteHigh, ...texts }: RecordFilter): boolean =>
  time !== 'all' || [...Object.values(texts), quoteLow.trim(), quoteHigh.trim()].some(Boolean);

type LeadTest = (lead: Partial<Lead>) => boolean;

function leadTests(filter: RecordFilter): LeadTest[] {
  const { tag, status, entry, region, usage, station } = filter;
  const tests: (LeadTest | '' | false | null)[] = [
    tag && ((lead) => parseTags(lead.follow_up_tag).includes(tag)),
    status && ((lead) => leadCustomerStatus(lead) === status),
    entry && ((lead) => leadEntryStatus(lead) === entry),
    region && ((lead) => String(lead.region ?? '').includes(region)),
    usage && ((lead) => leadUsageBucket(lead) === usage),
    station && ((lead) => String(lead.power_station ?? '') === station),
    quoteRangeTest(filter.quoteLow, filter.quoteHigh),
  ];
  return tests.filter((test) => !!test);
}

/** Returns the matching follow-ups; none until `people` is loaded. */
export function filterRecords(
  { records }: RecordSources,
  filter: RecordFilter,
  people: PeopleShown | null,
): FollowupRecord[] {
  if (!people) return [];
  const wanted = filter.search.trim().toLowerCase();
  const isInTime = filter.time === 'all' ? () => true : timeTest(periodWindow(filter.time));
  const tests = leadTests(filter);
  // A lead may have many follow-ups, but is tested only once.
  const verdicts = new Map<Lead | undefined, boolean>();
  const passes = (lead: Lead | undefined) => {
    let verdict = verdicts.get(lead);
    if (verdict === undefined) verdicts.set(lead, (verdict = tests.every((test) => test(lead ?? {}))));
    return verdict;
  };
  return records.filter(
    ({ moment, leadName: name, content, lead, by, byId }) =>
      isInTime(moment) &&
      people.isCreatorShown({ created_by: by, created_by_id: byId }, lead) &&
      (!wanted || name.toLowerCase().includes(wanted) || content.toLowerCase().includes(wanted)) &&
      (tests.length === 0 || passes(lead)),
  );
}

export interface LeadGroup {
  key: string;
  customerName: string;
  /** Newest first. */
  records: FollowupRecord[];
  count: number;
  lastRecord: FollowupRecord;
}

/** Groups records by lead. They must be sorted newest first; the groups then are, too. */
export function groupByLead(records: readonly FollowupRecord[]): LeadGroup[] {
  const nameOf = ({ leadName: name }: FollowupRecord) => name || '未知客户';
  const groups = grouped(records, (record) => record.leadId || `name:${nameOf(record)}`);
  return [...groups].map(([key, own]) => {
    const lastRecord = own[0]!;
    return { key, customerName: nameOf(lastRecord), records: own, count: own.length, lastRecord };
  });
}

/** Counts follow-ups by type, as in "电话 3 · 标签 5". */
export function typeCountText(records: readonly FollowupRecord[]): string {
  const counts = new Map<string, number>();
  for (const { type } of records) counts.set(type, (counts.get(type) ?? 0) + 1);
  const present = FOLLOWUP_TYPES.filter((type) => counts.has(type));
  return present.map((type) => `${type} ${counts.get(type)}`).join(' · ') || '暂无记录';
}

const valuesOf = (leads: readonly Lead[], field: string): string[] =>
  [...new Set(leads.map((lead) => trimmedText(lead[field])))].filter(Boolean);

export const stationOptions = (leads: readonly Lead[]): string[] => valuesOf(leads, 'power_station').sort();

/** Returns the top-level region for which a choice of this region is counted. */
export const topRegionOf = (region: string): string => guessTopRegion(region) || region;

/** Returns the regions of the leads. Those whose top-level region was chosen most often come first. */
export function regionOptions(leads: readonly Lead[], counts: UsageCounts): string[] {
  const { compare } = new Intl.Collator('zh-CN');
  return valuesOf(leads, 'region')
    .map((region) => ({ region, uses: Number(counts[topRegionOf(region)]) || 0 }))
    .sort((a, b) => b.uses - a.uses || compare(a.region, b.region))
    .map(({ region }) => region);
}

/** Formats a time as "03-05 09:07". */
export const formatDate = (time: string): string => momentText(time).slice('2026-'.length) || '-';

export const tagsText = (lead: Lead | undefined): string => parseTags(lead?.follow_up_tag).join('、');

export type CopyKind = 'all' | 'nameNote' | 'last';

export function buildCopyText(
  kind: CopyKind,
  { customerName, records, count, lastRecord }: LeadGroup,
): string {
  const heading = `客户名称：${customerName}`;
  const textOf = ({ content }: FollowupRecord) => content || '（无内容）';
  const { lead, time, type } = lastRecord;
  if (kind === 'last') {
    const facts = [`跟进时间：${formatDate(time)}`, `跟进方式：${followupTypeLabel(type)}`];
    return [heading, ...facts, `跟进内容：${textOf(lastRecord)}`].join('\n');
  }
  if (kind === 'nameNote') {
    const facts = labelled([
      ['手机号：', lead?.phone],
      ['地址：', lead?.address],
      ['跟进标签：', tagsText(lead)],
      ['客户状态：', lead?.customer_status],
      ['备注：', lead?.last_note || records.find((record) => record.type === '备注')?.content || '（无）'],
    ]);
    return [heading, ...facts].join('\n');
  }
  const entries = records.map(
    (record, at) =>
      `${at + 1}. ${formatDate(record.time)} · ${followupTypeLabel(record.type)}\n   ${textOf(record)}`,
  );
  return [`${heading}（共 ${count} 条跟进记录）`, '', ...entries].join('\n');
}
