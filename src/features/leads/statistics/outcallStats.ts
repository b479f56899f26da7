import { todayKey } from '@/core/lib/dateKeys';
import { grouped } from '@/core/lib/groups';
import { type Fields, firstText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { dayOf } from '@/records/base/times';
import { isUnsent } from '@/records/people/peopleShown';
import { NOBODY, type Viewer } from '@/records/people/viewer';
import { normalizeFollowupType } from '@/records/vocabulary/followupTypes';

import type { VisibleFollowups } from '../history/visibleFollowups';
import { leadEntryStatus } from '../rules/nameAndStatus';
import { customerStatusOf, type Dimension, dimensionsOf, percentOf, type StatsDim } from './dimensions';
import { inRange, type StatsRange } from './ranges';

export interface OutcallStatsUser {
  key: string;
  name: string;
  /** Leads made in the range, and how many of them have entered the market or are interested. */
  total: number;
  marketed: number;
  interested: number;
  /** Follow-ups in the range; null for colleagues, whose follow-ups aren't on this phone. */
  phone: number | null;
  onsite: number | null;
  followups: number | null;
  /** Share of the leads that have entered the market, in whole percent. */
  rate: number;
}

export interface OutcallStats extends Record<Dimension, StatsDim[]> {
  /** Leads made in the range. */
  total: number;
  /** Follow-ups in the range, whenever the lead was created. `dueToday` and `overdue` ignore the range. */
  followups: Record<'total' | 'phone' | 'wechat' | 'onsite' | 'failed' | 'dueToday' | 'overdue', number>;
  users: OutcallStatsUser[];
  /** False in the network edition, where only this phone's follow-ups are counted. */
  hasAllFollowups: boolean;
}

type Followups = Pick<VisibleFollowups, 'rows' | 'cached'>;

/** The data of a follow-up that the statistics need. */
interface Contact {
  channel: string;
  isUnreached: boolean;
  /** The salesperson's key or name. */
  by: string;
}

const salespersonOf = (lead: Lead) =>
  firstText(lead, 'owner_user_id', 'owner_name', 'created_by') || 'unassigned';

/** Returns the follow-ups of known leads in the range. If one is in both sources, only the row counts. */
function contactsOf(
  leads: readonly Lead[],
  { rows, cached }: Followups,
  isInRange: (time: unknown) => boolean,
  { isNetwork }: Viewer,
): Contact[] {
  const author = isNetwork ? ['created_by_id', 'created_by'] : ['created_by'];
  const salespeople = new Map(leads.map((lead) => [String(lead.id), salespersonOf(lead)]));
  const seen = new Set<string>();
  const contacts: Contact[] = [];
  function add(record: Fields, channel: unknown, result: unknown): void {
    const id = String(record.id ?? '');
    if (seen.has(id)) return;
    if (id) seen.add(id);
    const salesperson = salespeople.get(firstText(record, 'customer_id', 'customerId'));
    if (!salesperson || !isInRange(record.contact_time || record.created_at)) return;
    contacts.push({
      channel: normalizeFollowupType(channel),
      isUnreached: /无法接通|^no_answer$|^failed$/.test(String(result)),
      by: firstText(record, ...author) || salesperson,
    });
  }
  for (const row of rows) add(row, row.contact_type || row.followup_type, row.contact_status);
  for (const followup of cached) add(followup, followup.visit_type || followup.type, followup.call_status);
  return contacts;
}

const countOf = <Item>(items: readonly Item[], counts: (item: Item) => boolean) =>
  items.filter(counts).length;
const countByChannel = (contacts: readonly Contact[], wanted: string) =>
  countOf(contacts, ({ channel }) => channel === wanted);

/** Gives all leads of the signed-in user the same owner, including those that wait for upload. */
function withMe(leads: readonly Lead[], { id, name }: Viewer): readonly Lead[] {
  const isMine = (lead: Lead) => isUnsent(lead) || [id, name].includes(salespersonOf(lead));
  return leads.map((lead) => (isMine(lead) ? { ...lead, owner_user_id: id, owner_name: name } : lead));
}

function usersOf(leads: readonly Lead[], contacts: readonly Contact[], me: Viewer): OutcallStatsUser[] {
  const leadsOf = grouped(leads, salespersonOf);
  const contactsBy = grouped(contacts, ({ by }) => by);
  const users = [...leadsOf].map(([key, own]) => {
    const name = firstText(own[0]!, 'owner_name', 'created_by', 'owner_user_id') || '未分配';
    // The backend's leads name their owner by ID, but follow-ups name their author by name.
    const underName = leadsOf.has(name) ? undefined : contactsBy.get(name);
    const ownContacts = (contactsBy.get(key) ?? []).concat(underName ?? []);
    const marketed = countOf(own, (lead) => leadEntryStatus(lead) === '已入市');
    const known = (count: number) => (!me.isNetwork || key === me.id ? count : null);
    return {
      key,
      name,
      total: own.length,
      marketed,
      interested: countOf(own, (lead) => customerStatusOf(lead) === '有意向'),
      phone: known(countByChannel(ownContacts, '电话')),
      onsite: known(countByChannel(ownContacts, '实地拜访')),
      followups: known(ownContacts.length),
      rate: percentOf(marketed, own.length),
    };
  });
  return users.sort((a, b) => b.total - a.total);
}

export function computeOutcallStats(
  all: readonly Lead[],
  followups: Followups,
  range: StatsRange,
  me = NOBODY,
): OutcallStats {
  const isInRange = inRange(range);
  const leads = me.isNetwork ? withMe(all, me) : all;
  const newLeads = leads.filter(({ created_at }) => isInRange(created_at));
  const contacts = contactsOf(leads, followups, isInRange, me);
  const dueDays = leads.flatMap(({ next_contact_time: next }) => (next && dayOf(next)) || []);
  const today = todayKey();
  return {
    total: newLeads.length,
    ...dimensionsOf(newLeads),
    followups: {
      total: contacts.length,
      phone: countByChannel(contacts, '电话'),
      wechat: countByChannel(contacts, '微信'),
      onsite: countByChannel(contacts, '实地拜访'),
      failed: countOf(contacts, ({ isUnreached }) => isUnreached),
      dueToday: countOf(dueDays, (day) => day === today),
      overdue: countOf(dueDays, (day) => day < today),
    },
    users: usersOf(newLeads, contacts, me),
    hasAllFollowups: !me.isNetwork,
  };
}
