import { firstText } from '@/records/base/fields';
import type { LeadFollowup, LeadFollowupRow } from '@/records/base/leadTypes';
import { timeOf } from '@/records/base/times';
import {
  getAllCachedFollowups,
  getAllLocalFollowupRecords,
  getCachedFollowups,
  getLocalFollowupRecords,
} from '@/records/leads';
import { type FollowupType, normalizeFollowupType } from '@/records/vocabulary/followupTypes';

import { readAuthor } from './author';

/** The follow-ups on this phone that are not deleted. The cache and the older table may hold the same one. */
export interface VisibleFollowups {
  cached: LeadFollowup[];
  rows: LeadFollowupRow[];
  /** Deletion markers, which also hide the backend's copies. */
  marks: LeadFollowup[];
}

/**
 * Returns the follow-up with an ID, which some of the oldest lack: theirs is made from the content. If such a
 * follow-up is edited or deleted, the new version is stored with this ID, beside the original.
 */
function identified<Followup extends LeadFollowup | LeadFollowupRow>(followup: Followup): Followup {
  const { customer_id, created_at, content, notes } = followup;
  const id = String(followup.id || [customer_id, created_at, content ?? notes].join('_'));
  return id === followup.id ? followup : { ...followup, id };
}

/** Reads the follow-ups of one lead, or of all leads. A source that can't be read counts as empty. */
export async function readVisibleFollowups(leadId?: string): Promise<VisibleFollowups> {
  const [stored, storedRows, author] = await Promise.all([
    leadId === undefined ? getAllCachedFollowups() : getCachedFollowups(leadId),
    (leadId === undefined ? getAllLocalFollowupRecords() : getLocalFollowupRecords(leadId)).catch(() => []),
    readAuthor(),
  ]);
  const followups = stored.map(identified);
  const marks = followups.filter(({ _deleted }) => _deleted);
  const deleted = new Set(marks.map(({ id }) => id));
  const isVisible = ({ id }: { id: string }) => !deleted.has(id);
  // An edited version comes after its original, and replaces it.
  const cached = new Map(followups.filter(isVisible).map((followup) => [followup.id, followup]));
  const rows = storedRows.map((row) => identified(row));
  // Editing a follow-up deletes its row in the older table, unless the row has no ID to find it by.
  const isReplaced = (row: LeadFollowupRow, at: number) => !storedRows[at]!.id && cached.has(row.id);
  // Older versions stored an account's own follow-ups without their author.
  const isNameless = ({ created_by }: LeadFollowup) => !created_by && author.created_by_id !== undefined;
  return {
    cached: [...cached.values()].map((followup) =>
      isNameless(followup) ? { ...followup, ...author } : followup,
    ),
    rows: rows.filter((row, at) => isVisible(row) && !isReplaced(row, at)),
    marks,
  };
}

/** A follow-up from either source. Missing texts are empty. */
export interface FollowupView {
  id: string;
  leadId: string;
  leadName: string;
  /** Time of the contact, in the format in which it was stored. */
  time: string;
  /** `time` in milliseconds; 0 if it isn't a valid time. */
  moment: number;
  type: FollowupType;
  content: string;
  by: string;
  /** The author's account ID; empty when unknown. */
  byId: string;
  /** Not on the backend yet. */
  isWaiting: boolean;
  /** Refused by the backend, and left out of all statistics. */
  isRefused: boolean;
}

function viewOf(record: LeadFollowup | LeadFollowupRow): FollowupView {
  const text = (...fields: string[]) => firstText(record, ...fields);
  const time = text('contact_time', 'created_at');
  return {
    id: text('id'),
    leadId: text('customer_id'),
    leadName: text('customer_name'),
    time,
    moment: timeOf(time) || 0,
    type: normalizeFollowupType(text('type', 'followup_type', 'contact_type')),
    content: text('content', 'notes', 'followup_notes'),
    by: text('created_by'),
    byId: text('created_by_id'),
    isWaiting: record._pendingSync === true,
    isRefused: record._refused !== undefined,
  };
}

/** Returns the follow-ups of both sources, newest first; for equal times, cached ones first. */
export const followupViews = ({ cached, rows }: Omit<VisibleFollowups, 'marks'>): FollowupView[] =>
  [...cached, ...rows].map(viewOf).sort((a, b) => b.moment - a.moment);
