import type { DeclaredLeadFields } from './leadFields';

type Text = string | null;

/**
 * A telephone lead in the app's form: the columns of the phone's table and what only the backend supplies. It is open,
 * as customers are.
 */
export interface Lead extends DeclaredLeadFields {
  /** `outcall_` made on the phone, `pending_lead_` waiting to be made on the backend, anything else the backend's. */
  id: string;
  customer_name: string;
  name: string;
  phone: string;

  /** Another group's lead, which the backend answers for maps alone and without its details. */
  restricted?: boolean;
  /** On a new lead: "self" stays on this phone, "group" is for the user's group. */
  visibility?: 'self' | 'group' | null;
  /** Something of it is saved on the phone and waits to reach the backend. */
  _pendingSync?: boolean;
  /** Why the backend has refused something of it. */
  _refused?: string;

  [field: string]: unknown;
}

/** The backend's lead, camel case; older data snake case. */
export type NetLead = Readonly<Record<string, unknown>>;

/** One follow-up of a lead, as the phone keeps it. */
export interface LeadFollowup {
  /** `followup_` made on the phone, `srv_` and the backend's id for one that came from there. */
  id: string;
  customer_id: string;
  customer_name?: Text;
  /** Any spelling; `followupTypes.ts` reads it. */
  type?: Text;
  visit_type?: Text;
  /** The contact's result. */
  call_status?: Text;
  content?: Text;
  /** The new tags of a change of tags, joined by "、". */
  tag?: Text;
  next_action?: Text;
  location_address?: Text;
  /** The backend's id once it is there. */
  server_id?: string | number | null;
  created_at?: Text;
  updated_at?: Text;
  created_by?: Text;
  /** The author's account; those written before it was kept, and the offline edition's, have the name alone. */
  created_by_id?: Text;
  /** Stays as a mark, so that the backend's copy is not shown again. */
  _deleted?: boolean;
  _from_server?: boolean;
  /** Saved on the phone, waiting to reach the backend. */
  _pendingSync?: boolean;
  /** Why the backend has refused it. */
  _refused?: string;

  [field: string]: unknown;
}

/** The older form of a lead's follow-up: a row of the phone's table. */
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
