/**
 * The records that screens and stores exchange. They may have further fields, added by an import, a screen or
 * the backend, which are preserved. Reading an undeclared field therefore gives `unknown`.
 */

import type { DeclaredFields } from './customerFields';

type Text = string | null;
type Amount = string | number | null;

/** Site photos as stored; `sitePhotos.ts` reads and writes all formats. */
export type SitePhotos = string | readonly (string | { uri?: string })[] | null;

/** A customer in the app's format. */
export interface Customer extends Omit<DeclaredFields, 'site_photos' | 'created_by' | 'owner_user_id'> {
  /**
   * The prefix tells the origin: `local_` for the offline edition, `draft_` for a draft, `pending_` for a
   * customer not yet created on the backend. Any other id is the backend's.
   */
  id: string;
  name?: Text;
  custom_region?: Text;
  customerStatus?: Text;
  registered_name?: Text;

  site_photos?: SitePhotos;
  ownerUserId?: string | number | null;
  owner_user_id?: string | number | null;
  teamId?: string | number | null;
  groupId?: string | number | null;
  created_by?: string | number | null;
  createdBy?: string | number | null;
  last_edited_by?: Text;
  last_edited_at?: Text;
  created_at?: Text;
  createdAt?: Text;
  updated_at?: Text;
  updatedAt?: Text;

  /** Number of visits on site, updated by the visit store. */
  onsite_visit_count?: number;
  phone_visit_count?: number;
  last_visit_at?: Text;

  isDraft?: boolean;
  /** On drafts: the status that was chosen, restored when the draft is opened again. */
  draft_intended_status?: Text;
  lastSavedAt?: Text;
  /** On a draft with unfinished changes to an existing customer: that customer's id. */
  draft_of?: Text;
  /**
   * On a draft: the rest of the form's contents, as JSON. Files are stored in fields of their own, where
   * backups find them.
   */
  draft_form?: Text;
  draft_bills?: readonly CustomerFile[] | null;
  draft_contracts?: readonly CustomerFile[] | null;
  /** On a draft: the account that it belongs to. */
  account?: string;
  /** The customer is saved on the phone, but not yet uploaded. */
  _pendingSync?: boolean;

  [field: string]: unknown;
}

/** Fields to change, or those of a new customer; the store assigns the id. */
export type CustomerFields = Partial<Customer>;

/** A customer in the backend's format. */
export interface NetCustomer {
  id: string;
  shopSignName?: Text;
  name?: Text;
  companyName?: Text;
  contactName?: Text;
  contactPhone?: Text;
  address?: Text;
  region?: Text;
  customerStatus?: Text;
  businessType?: Text;
  source?: Text;
  lat?: Amount;
  lng?: Amount;
  sitePhotos?: SitePhotos;
  ownerUserId?: string | number | null;
  createdBy?: string | number | null;
  createdAt?: Text;
  updatedAt?: Text;
  [field: string]: unknown;
}

/** The body of a create or update. */
export type NetCustomerBody = Partial<NetCustomer>;

/**
 * One contact with a customer. Visits in a customer's list and from the backend have camel-case names (edited
 * ones and the backend's have both spellings), rows of the visit table snake-case names.
 */
export interface Visit {
  id: string;
  customerId?: string;
  customer_id?: string;
  customerName?: Text;
  customer_name?: Text;
  /** A day ("YYYY-MM-DD") or an ISO time. */
  visitDate?: Text;
  visit_date?: Text;
  visitType?: Text;
  visit_type?: Text;
  title?: Text;
  content?: Text;
  /** Image addresses; in the visit table, the JSON text of the list. */
  images?: readonly string[] | string | null;
  /** The customer status chosen with the visit. */
  status?: Text;
  market_status?: Text;
  nextVisitDate?: Text;
  next_visit_date?: Text;
  nextVisitContent?: Text;
  latitude?: Amount;
  longitude?: Amount;
  address?: Text;
  created_by?: Text;
  /** The author's id; only the backend's visits have it. */
  created_by_id?: Text;
  created_by_name?: Text;
  updated_by?: Text;
  createdAt?: Text;
  created_at?: Text;
  updatedAt?: Text;
  updated_at?: Text;
  [field: string]: unknown;
}

export type VisitFields = Partial<Visit>;

/** An entry of the backend's customer timeline. */
export interface NetTimeline {
  id: string;
  customerId: string;
  type?: Text;
  title?: Text;
  content?: Text;
  mediaUrls?: readonly string[] | null;
  visitResult?: Text;
  marketStatus?: Text;
  nextVisitDate?: Text;
  customerName?: Text;
  createdBy?: Text;
  createdByName?: Text;
  createdAt?: Text;
  updatedAt?: Text;
  [field: string]: unknown;
}

/** A bill, contract or site photo attached to a customer. */
export interface CustomerFile {
  id: string;
  customer_id: string;
  file_name: string;
  /** Address of a file on the phone or the backend, or a data URL. */
  file_uri: string;
  /** "image" or "pdf" if added in the app; otherwise the backend's own value. */
  file_type: string;
  /** Size in bytes; 0 when unknown. */
  file_size: number;
  created_at: string;
}
