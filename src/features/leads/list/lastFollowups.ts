import { firstTruthy, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { dayOf, timeOf } from '@/records/base/times';

import type { VisibleFollowups } from '../history/visibleFollowups';

/** A lead's newest follow-up, as its card shows it. */
export interface LastFollowup {
  /** The local day as YYYY-MM-DD. */
  date: string;
  note: string;
}

/** The follow-ups on this phone, summarized by lead ID. */
export interface FollowupSummary {
  leadLastFollowups: ReadonlyMap<string, LastFollowup>;
  /** Kinds of follow-up, in order of first appearance. */
  leadFollowupKinds: ReadonlyMap<string, readonly string[]>;
}

export const NO_SUMMARY: FollowupSummary = { leadLastFollowups: new Map(), leadFollowupKinds: new Map() };

export const lastContactDay = (lead: Lead): string =>
  dayOf(firstTruthy(lead, 'last_contact_time', 'lastContactTime'));

/**
 * Summarizes the follow-ups on this phone. Colleagues' follow-ups aren't there, so for leads in `contacted`,
 * the lead's own last contact counts too.
 */
export function summarise({ cached, rows }: VisibleFollowups, contacted: readonly Lead[]): FollowupSummary {
  const newest = new Map<string, { time: unknown; moment: number; note: string }>();
  const considerLast = (leadId: string, time: unknown, text: unknown) => {
    if (!leadId || !time) return;
    const candidate = { time, moment: timeOf(time) || 0, note: trimmedText(text) };
    const { moment = -1 } = newest.get(leadId) ?? {};
    if (candidate.moment > moment || (candidate.moment === moment && candidate.note))
      newest.set(leadId, candidate);
  };

  const leadFollowupKinds = new Map<string, string[]>();
  for (const followup of cached) {
    const leadId = trimmedText(followup.customer_id);
    const kind = trimmedText(firstTruthy(followup, 'type', 'contact_type', 'followup_type'));
    const kinds = leadFollowupKinds.get(leadId) ?? [];
    if (leadId && kind && !kinds.includes(kind)) leadFollowupKinds.set(leadId, [...kinds, kind]);
    const note = firstTruthy(followup, 'content', 'notes', 'followup_notes');
    considerLast(leadId, followup.created_at || followup.updated_at, note);
  }
  for (const row of rows) {
    considerLast(trimmedText(row.customer_id), row.contact_time || row.created_at, row.content || row.notes);
  }

  const leadLastFollowups = new Map<string, LastFollowup>();
  for (const [leadId, { time, moment, note }] of newest) {
    leadLastFollowups.set(leadId, { date: moment ? dayOf(moment) : String(time).slice(0, 10), note });
  }
  for (const lead of contacted) {
    const date = lastContactDay(lead);
    if (date > (leadLastFollowups.get(lead.id)?.date ?? ''))
      leadLastFollowups.set(lead.id, { date, note: '' });
  }
  return { leadLastFollowups, leadFollowupKinds };
}

/** Adds a follow-up that was just stored, unless the lead has one from a later day. */
export function withFollowup(
  summary: FollowupSummary,
  [leadId, last]: [string, LastFollowup],
): FollowupSummary {
  if ((summary.leadLastFollowups.get(leadId)?.date ?? '') > last.date) return summary;
  return { ...summary, leadLastFollowups: new Map(summary.leadLastFollowups).set(leadId, last) };
}
