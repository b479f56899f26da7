import { DAY_MS } from '@/core/lib/dateKeys';
import type { MapPosition } from '@/features/maps';
import { timeOf } from '@/records/base/times';
import { LEAD_CUSTOMER_STATUSES } from '@/records/vocabulary/vocabularies';

import { entryStatusOf, kilometresTo, type MapLead } from '../mapLead';

export const ALL = 'all';
/** Any status that isn't in the list of lead statuses. */
export const OTHER_STATUS = '__other__';

export interface Conditions {
  status: string;
  entryStatus: string;
  visitType: string;
  region: string;
  /** Maximum distance from the user in kilometres. */
  distance: string;
  needsPhone: boolean;
  needsAddress: boolean;
  followup: '' | '未跟进' | '7天未跟进';
  sortsByDistance: boolean;
}

export const NO_CONDITIONS: Conditions = {
  status: ALL,
  entryStatus: ALL,
  visitType: ALL,
  region: ALL,
  distance: ALL,
  needsPhone: false,
  needsAddress: false,
  followup: '',
  sortsByDistance: false,
};

export const FIRST_CONDITIONS: Conditions = { ...NO_CONDITIONS, distance: '5' };

type LeadTest = (lead: MapLead) => boolean;

const WEEK_MS = 7 * DAY_MS;

function hasStatus({ customer_status }: MapLead, wanted: string): boolean {
  const status = customer_status.trim();
  return wanted === OTHER_STATUS
    ? status !== '' && !LEAD_CUSTOMER_STATUSES.includes(status)
    : status === wanted;
}

/** Returns a test for each active condition. A lead passes if its distance or time is unknown. */
function testsOf(conditions: Conditions, user: MapPosition | null): LeadTest[] {
  const { status, entryStatus, visitType, region, distance, needsPhone, needsAddress, followup } = conditions;
  const weekAgo = Date.now() - WEEK_MS;
  const tests: (LeadTest | false | null)[] = [
    status !== ALL && ((lead) => hasStatus(lead, status)),
    entryStatus !== ALL && ((lead) => entryStatusOf(lead) === entryStatus),
    visitType !== ALL && ((lead) => lead.visit_type === visitType),
    // Many leads have no region, and would be hidden when the map opens with the user's region.
    region !== ALL && ((lead) => (lead.region || lead.address).includes(region)),
    needsPhone && ((lead) => lead.phone.trim() !== ''),
    needsAddress && ((lead) => lead.address.trim() !== ''),
    followup === '未跟进' && ((lead) => !lead.last_contact_time),
    followup === '7天未跟进' && ((lead) => !(timeOf(lead.last_contact_time) >= weekAgo)),
    distance !== ALL && user && ((lead) => (kilometresTo(lead, user) ?? 0) <= Number(distance)),
  ];
  return tests.filter((test) => typeof test === 'function');
}

export const activeCount = (conditions: Conditions, user: MapPosition | null): number =>
  testsOf(conditions, user).length;

export function filterLeads(
  leads: readonly MapLead[],
  conditions: Conditions,
  user: MapPosition | null,
): MapLead[] {
  const tests = testsOf(conditions, user);
  const passing = leads.filter((lead) => tests.every((passes) => passes(lead)));
  if (!conditions.sortsByDistance || !user) return passing;
  return passing
    .map((lead) => ({ lead, distance: kilometresTo(lead, user) ?? Number.MAX_VALUE }))
    .sort((a, b) => a.distance - b.distance)
    .map(({ lead }) => lead);
}
