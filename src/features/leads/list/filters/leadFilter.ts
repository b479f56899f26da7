import { todayKey } from '@/core/lib/dateKeys';
import { isInWindow, periodWindow } from '@/core/lib/dayWindows';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { holdsNumber } from '@/records/base/phoneSearch';
import { dayOf } from '@/records/base/times';
import type { PeopleShown } from '@/records/people/peopleShown';
import { quoteRangeTest } from '@/records/vocabulary/quotes';
import { regionTest } from '@/records/vocabulary/regionFilter';
import { leadUsageBucket } from '@/records/vocabulary/usage';

import { normName, leadEntryStatus } from '../../rules/nameAndStatus';
import { parseTags } from '../../tags/tagText';
import { type FollowupSummary, lastContactDay } from '../lastFollowups';

type FollowupWindow = 'today' | 'week' | 'month' | 'lastMonth' | 'none';

/** The filters of the panel. They are never stored. */
export const NO_PANEL_FILTER = {
  region: '',
  /** The region comes from a bar in the lead statistics, which counts only leads with exactly this text. */
  isRegionOfBar: false,
  status: '',
  entry: '',
  tag: '',
  usage: '',
  followup: '' as FollowupWindow | '',
  /** Set only by the lead statistics. */
  overdue: false,
  power: '',
  industry: '',
  lowestPrice: '',
  highestPrice: '',
};

export const NO_FILTER = { keyword: '', ...NO_PANEL_FILTER };
export type LeadFilter = typeof NO_FILTER;

export const isPanelSet = ({ keyword: _, ...values }: LeadFilter): boolean =>
  Object.values(values).some(Boolean);

const text = (value: unknown) => (value == null ? '' : String(value));

const SEARCHED_AS_STORED = [
  'phone',
  'meter_number',
  'fixed_price',
  'flat_price',
  'peak_price',
  'valley_price',
  'price_mode',
] as const;

const hasKeyword = (lead: Lead, keyword: string) =>
  text(lead.name).toLowerCase().includes(keyword) ||
  text(lead.region).toLowerCase().includes(keyword) ||
  holdsNumber(lead.phone, keyword) ||
  SEARCHED_AS_STORED.some((field) => text(lead[field]).includes(keyword));

function isOfIndustry(lead: Lead, wanted: string): boolean {
  const industry = normName(lead.industry_type);
  return industry === wanted || (wanted.length > 1 && industry.includes(wanted));
}

function isOverdue(lead: Lead, today: string): boolean {
  const day = dayOf(lead.next_contact_time);
  return day !== '' && day < today;
}

type Test = (lead: Lead) => boolean;

/**
 * Returns the test for the chosen region; null for any region. The picker returns "喀什地区疏勒县", but many leads
 * have only "疏勒县".
 */
function inRegion({ region, isRegionOfBar }: LeadFilter): Test | null {
  if (!region) return null;
  if (isRegionOfBar) return (lead) => trimmedText(lead.region) === region;
  const isThere = regionTest(region);
  return (lead) =>
    text(lead.region).includes(region) || isThere({ route: lead.region, address: lead.address });
}

function followupTest(chosen: FollowupWindow, summary: FollowupSummary): Test {
  const followKey = (lead: Lead) => {
    const [recorded, own] = [summary.leadLastFollowups.get(lead.id)?.date ?? '', lastContactDay(lead)];
    return recorded > own ? recorded : own;
  };
  const hasFollow = (lead: Lead) => followKey(lead) !== '' || summary.leadFollowupKinds.has(lead.id);
  if (chosen === 'none') return (lead) => !hasFollow(lead);
  const window = periodWindow(chosen);
  return (lead) => isInWindow(followKey(lead), window);
}

/** Returns the matching leads in the given order. Without a `summary`, the follow-up filter has no effect. */
export function filterLeads(
  leads: readonly Lead[],
  filter: LeadFilter,
  summary: FollowupSummary | null,
  people: PeopleShown | null,
): Lead[] {
  const { power, status, entry, tag, usage, overdue, followup } = filter;
  const [keyword, industry, today] = [filter.keyword.toLowerCase(), normName(filter.industry), todayKey()];
  const wanted: (Test | '' | false | null)[] = [
    people && !people.isEverybody && people.isOwnerShown,
    !!keyword.trim() && ((lead) => hasKeyword(lead, keyword)),
    inRegion(filter),
    !!power && ((lead) => trimmedText(lead.power_station) === power),
    !!filter.industry && ((lead) => isOfIndustry(lead, industry)),
    !!status && ((lead) => lead.customer_status === status),
    !!entry && ((lead) => leadEntryStatus(lead, '') === entry),
    !!tag && ((lead) => parseTags(lead.follow_up_tag).includes(tag)),
    !!usage && ((lead) => leadUsageBucket(lead) === usage),
    quoteRangeTest(filter.lowestPrice, filter.highestPrice),
    overdue && ((lead) => isOverdue(lead, today)),
    followup && summary && followupTest(followup, summary),
  ];
  const tests = wanted.filter((test) => typeof test === 'function');
  return leads.filter((lead) => tests.every((test) => test(lead)));
}

/** Returns the power stations and industries of the leads in the chosen region, sorted. */
export function optionsIn(
  leads: readonly Lead[],
  filter: LeadFilter,
): Record<'power' | 'industry', string[]> {
  const here = leads.filter(inRegion(filter) ?? (() => true));
  const distinct = (values: string[]) => [...new Set(values)].filter(Boolean).sort();
  return {
    power: distinct(here.map((lead) => trimmedText(lead.power_station))),
    industry: distinct(here.map((lead) => trimmedText(lead.industry_type))),
  };
}

/** Clears a power station or industry that is no longer offered. */
export function withoutStaleOptions(filter: LeadFilter, leads: readonly Lead[]): LeadFilter {
  if (!filter.power && !filter.industry) return filter;
  const options = optionsIn(leads, filter);
  const offered = (name: 'power' | 'industry') => (options[name].includes(filter[name]) ? filter[name] : '');
  return { ...filter, power: offered('power'), industry: offered('industry') };
}
