type Text = string | null;
type Amount = string | number | null;

/**
 * A telephone lead in the app's form: the columns of the phone's table and what only the backend supplies. It is open,
 * as customers are.
 */
export interface Lead {
  /** `outcall_` made on the phone, `pending_lead_` waiting to be made on the backend, anything else the backend's. */
  id: string;
  /** The name shown, always equal to `name`. */
  customer_name: string;
  name: string;
  /** The registered name. */
  company_name?: Text;
  phone: string;
  address?: Text;
  region?: Text;
  contact_person?: Text;
  legal_person?: Text;
  latitude?: Amount;
  longitude?: Amount;

  customer_status?: Text;
  /** Always equal to `market_status`. */
  entry_status?: Text;
  market_status?: Text;
  /** A JSON list of tags; older rows hold separated words. */
  follow_up_tag?: Text;
  last_note?: Text;
  remark?: Text;
  notes?: Text;

  meter_number?: Text;
  power_station?: Text;
  industry_type?: Text;
  /** A bucket of the vocabulary, or as it was typed. */
  electricity_usage?: Amount;
  /** kWh over `usage_period`. */
  usage_raw_kwh?: Amount;
  usage_monthly_kwh?: Amount;
  usage_period?: Text;

  /** "固定价" or "峰平谷". */
  price_mode?: Text;
  fixed_price?: Amount;
  peak_price?: Amount;
  flat_price?: Amount;
  valley_price?: Amount;

  /** The call status of older leads, as are their notes. */
  status?: Text;
  followup_notes?: Text;
  last_contact_time?: Text;
  next_contact_time?: Text;
  appointment_date?: Text;
  visit_type?: Text;

  owner_user_id?: string | number | null;
  owner_name?: Text;
  created_by?: Text;
  created_at?: Text;
  updated_at?: Text;
  /** The customer made from this lead, and when. */
  converted_to?: Text;
  converted_at?: Text;

  credit_code?: Text;
  registered_capital?: Amount;
  registered_address?: Text;
  lead_status?: Text;
  source?: Text;
  team_id?: string | number | null;
  group_id?: string | number | null;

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

/** Fields of a lead that make sense only together. */
export const LEAD_FIELDS_TOGETHER = [
  ['price_mode', 'fixed_price', 'peak_price', 'flat_price', 'valley_price'],
  ['electricity_usage', 'usage_period', 'usage_raw_kwh', 'usage_monthly_kwh'],
  // Screens show the last note as the remark.
  ['remark', 'last_note'],
];

/** What people call a lead's fields. */
export const LEAD_FIELD_TITLES: Readonly<Record<string, string>> = {
  name: '客户名称',
  company_name: '工商全称',
  contact_person: '联系人',
  phone: '联系电话',
  region: '地区',
  address: '地址',
  latitude: '位置',
  longitude: '位置',
  legal_person: '法人',
  customer_status: '客户状态',
  entry_status: '入市状态',
  follow_up_tag: '跟进标签',
  last_note: '备注',
  remark: '备注',
  meter_number: '电表户号',
  power_station: '供电所',
  industry_type: '行业类别',
  electricity_usage: '用电量',
  usage_monthly_kwh: '月电量(度)',
  price_mode: '计价方式',
  fixed_price: '固定价',
  peak_price: '峰价',
  flat_price: '平价',
  valley_price: '谷价',
  next_contact_time: '下次跟进',
};
