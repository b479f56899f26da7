import type { DeclaredLeadFields } from './leadFields';

type Text = string | null;

/**
 * A telephone lead in the app's format: the columns of the phone's table and the fields that only the backend
 * has. Like customers, leads may have further fields.
 */
export interface Lead extends DeclaredLeadFields {
  /**
   * Starts with `outcall_` if created on the phone, or with `pending_lead_` until it is created on the backend.
   * Any other id is the backend's.
   */
  id: string;
  customer_name: string;
  name: string;
  phone: string;

  /** A lead of another group. The backend sends these only for maps, and without details. */
  restricted?: boolean;
  /** For a new lead: "self" keeps it on this phone, "group" shares it with the user's group. */
  visibility?: 'self' | 'group' | null;
  /** The lead has changes on this phone that haven't reached the backend yet. */
  _pendingSync?: boolean;
  /** Why the backend refused a change of this lead. */
  _refused?: string;

  [field: string]: unknown;
}

/** A lead as the backend sends it, in camel case; older data is in snake case. */
export type NetLead = Readonly<Record<string, unknown>>;

/** A follow-up of a lead, as stored on the phone. */
export interface LeadFollowup {
  /**
   * Starts with `followup_` if created on the phone. One from the backend has the backend's id after `srv_`.
   */
  id: string;
  customer_id: string;
  customer_name?: Text;
  /** Type in any spelling; `followupTypes.ts` interprets it. */
  type?: Text;
  visit_type?: Text;
  /** The contact's result. */
  call_status?: Text;
  content?: Text;
  /** The new tags after a change of tags, joined by "、". */
  tag?: Text;
  next_action?: Text;
  location_address?: Text;
  /** The backend's id, once the follow-up has been uploaded. */
  server_id?: string | number | null;
  created_at?: Text;
  updated_at?: Text;
  created_by?: Text;
  /** The author's account. Missing in the offline edition and in older follow-ups, which have only the name. */
  created_by_id?: Text;
  /** Marks a deleted follow-up, which is kept so that the backend's copy isn't shown again. */
  _deleted?: boolean;
  _from_server?: boolean;
  /** The follow-up is saved on the phone, but not yet uploaded. */
  _pendingSync?: boolean;
  /** Why the backend has refused it. */
  _refused?: string;

  [field: string]: unknown;
}

/** The older format of a lead's follow-up: a row of the phone's table. */
export interface LeadFollowupRow {
  id: string;
  customer_id: string;
  contact_type: string;
  contact_time: string;
  followup_type?: Text;
  contact_status?: Text;
  content?: Text;
  notes?: Text;
  next_action?: Text;
  next_contact_time?: Text;
  created_at: string;
  created_by?: Text;

  [field: string]: unknown;
}
