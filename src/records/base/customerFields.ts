import { type Fields, firstNonEmpty, firstTruthy, trimmedText } from './fields';

/**
 * All fields of a customer, by the app's names. Everything that handles customers field by field is derived
 * from this table: their type, the backend format, encryption, merges, the import, spreadsheets and tables.
 * Start here to add a field; the compiler and `fieldRoundTrip.test.ts` then report each place that misses it.
 *
 * The order is that of the import template.
 */
interface CustomerField {
  /** The backend's name. */
  net: string;
  /** Other names under which records store the same value. */
  twins?: readonly string[];
  /** Names that older and imported records use. They are read, but never written. */
  older?: readonly string[];
  /**
   * All names in the order they are read, where it isn't the default: the app's, the backend's, twins, older
   * ones.
   */
  read?: readonly string[];
  /** Kind of value; text by default. */
  kind?: 'day' | 'time' | 'price' | 'amount' | 'position' | 'flag';
  /** Heading and column width in spreadsheets and tables. */
  column?: readonly [title: string, width: number];
  /** Whether the field is encrypted on the phone, under each of its names. */
  isPersonal?: true;
  /** Describes the record, not the customer. Merges don't copy it. */
  isOfRecord?: true;
}

const CUSTOMER_FIELDS = {
  shop_sign_name: { net: 'shopSignName', older: ['name'], column: ['门头名称', 26] },
  company_name: { net: 'companyName', column: ['工商全称', 30] },
  unified_social_credit_code: { net: 'creditCode', older: ['credit_code'], column: ['统一社会信用代码', 22] },
  contact_name: {
    net: 'contactName',
    twins: ['contactPerson'],
    older: ['contact_person'],
    column: ['联系人', 12],
    isPersonal: true,
  },
  phone: { net: 'contactPhone', older: ['contact_phone'], column: ['电话', 14], isPersonal: true },
  wechat: { net: 'wechat', column: ['微信', 14] },
  department: { net: 'department', column: ['部门', 10] },

  address: { net: 'address', column: ['地址', 35], isPersonal: true },
  latitude: { net: 'lat', column: ['纬度', 12], kind: 'position' },
  longitude: { net: 'lng', column: ['经度', 12], kind: 'position' },
  business_type: { net: 'businessType', twins: ['businessType'], column: ['经营类型', 12] },
  status: { net: 'customerStatus', older: ['customer_status'], column: ['客户状态', 12], isOfRecord: true },
  visit_type: { net: 'visitType', column: ['拜访类型', 10] },
  route: { net: 'region', twins: ['region'], read: ['region', 'route'], column: ['路线', 14] },
  account_number: { net: 'accountNumber', column: ['用电户号', 16] },
  remark: { net: 'remark', twins: ['notes'], column: ['备注', 30], isPersonal: true },
  pricing_mode: { net: 'pricingMode', column: ['计价方式', 16] },
  contract_price: { net: 'contractPrice', column: ['合同价格', 10], kind: 'price' },
  monthly_volume: { net: 'monthlyVolume', column: ['月用量', 10], kind: 'amount' },
  contract_date: { net: 'contractDate', column: ['签约日期', 12], kind: 'day' },
  contract_expiry_date: { net: 'contractExpiryDate', column: ['合同到期日期', 14], kind: 'day' },
  legal_person_name: {
    net: 'legalPerson',
    older: ['legal_person'],
    column: ['法人姓名', 12],
    isPersonal: true,
  },
  legal_person_phone: { net: 'legalPersonPhone', column: ['法人电话', 14], isPersonal: true },
  needs_green_power: { net: 'needsGreenPower', column: ['是否需要绿电', 14], kind: 'flag' },
  green_power_percent: { net: 'greenPowerPercent', column: ['绿电对接百分比(%)', 19], kind: 'amount' },
  sharp_peak_price: { net: 'sharpPeakPrice', column: ['尖峰价(元)', 11], kind: 'price' },
  peak_price: { net: 'peakPrice', column: ['峰价(元)', 10], kind: 'price' },
  flat_price: { net: 'flatPrice', column: ['平价(元)', 10], kind: 'price' },
  valley_price: { net: 'valleyPrice', column: ['谷价(元)', 10], kind: 'price' },
  deep_valley_price: { net: 'deepValleyPrice', column: ['深谷价(元)', 11], kind: 'price' },
  competitor_price: { net: 'competitorPrice', column: ['竞品价格', 10], kind: 'amount' },
  competitor_expiry_date: { net: 'competitorExpiryDate', column: ['竞品到期日期', 14], kind: 'day' },
  competitor_info: {
    net: 'competitorName',
    twins: ['competitor_name'],
    read: ['competitor_info', 'competitor_name', 'competitorName'],
    column: ['竞品信息', 20],
  },
  contract_process: { net: 'contractProcess', column: ['合同流程', 20] },
  renewal_status: { net: 'renewalStatus', column: ['续约状态', 16] },
  renewal_date: { net: 'renewalDate', column: ['续约日期', 12], kind: 'day' },
  follow_up_date: { net: 'followUpDate', column: ['下次跟进日期', 14], kind: 'day' },
  follow_up_time: { net: 'followUpTime', column: ['预约时间', 10], kind: 'time' },

  contract_process_date: {
    net: 'contractProcessDate',
    twins: ['start_date'],
    read: ['contract_process_date', 'start_date', 'contractProcessDate'],
    kind: 'day',
  },
  usage_kwh_raw: { net: 'usageKwhRaw', twins: ['usage_kwh'], kind: 'amount' },
  usage_tier: { net: 'usageTier' },
  registered_capital: { net: 'registeredCapital', kind: 'amount' },
  business_scope: { net: 'businessScope' },
  registration_address: { net: 'registeredAddress', older: ['registered_address'] },
  appointment_date: { net: 'appointmentDate', kind: 'day' },
  appointment_time: { net: 'appointmentTime', kind: 'time' },
  next_followup_date: { net: 'nextFollowupDate', kind: 'day' },
  market_status: { net: 'marketStatus' },
  shop_sign_image: { net: 'shopSignImage' },
  site_photos: { net: 'sitePhotos' },
  source: { net: 'source', isOfRecord: true },
  created_by: { net: 'createdBy', isOfRecord: true },
  last_edited_by: { net: 'lastEditedBy', isOfRecord: true },
  owner_user_id: { net: 'ownerUserId', read: ['ownerUserId', 'owner_user_id'], isOfRecord: true },
} as const satisfies Record<string, CustomerField>;

export type CustomerFieldName = keyof typeof CUSTOMER_FIELDS;

type ValueOf<Field> = Field extends { kind: 'amount' | 'price' | 'position' }
  ? string | number | null
  : Field extends { kind: 'flag' }
    ? boolean | string | number | null
    : string | null;
type NamesOf<Name extends CustomerFieldName> =
  | Name
  | ((typeof CUSTOMER_FIELDS)[Name] extends { twins: readonly (infer Twin extends string)[] } ? Twin : never);

/** Every field, under all names that records store it by. */
export type DeclaredFields = {
  [Name in CustomerFieldName as NamesOf<Name>]?: ValueOf<(typeof CUSTOMER_FIELDS)[Name]>;
};

export const customerFields = Object.entries(CUSTOMER_FIELDS) as [CustomerFieldName, CustomerField][];

/** Columns of the import template, the full spreadsheet export and the CSV export. */
export const customerColumns = customerFields.flatMap(([name, { column, kind }]) =>
  column ? [{ name, title: column[0], width: column[1], kind }] : [],
);

/** Returns all names of a field, in the order they are read. */
export const namesOf = (name: CustomerFieldName): string[] => {
  const { net, twins = [], older = [], read }: CustomerField = CUSTOMER_FIELDS[name];
  return [...new Set(read ?? [name, net, ...twins, ...older])];
};

/** Returns the customer's remark. Imports store it as `notes`, edits as `remark`. */
export const storedRemark = (customer: Fields): string =>
  String(firstNonEmpty(customer, ...namesOf('remark')) ?? '');

const FIELDS = new Map(customerFields.flatMap(([name]) => namesOf(name).map((one) => [one, name])));

/** Returns the app's name of a field, given any of its names. */
export const fieldNamed = (name: string): CustomerFieldName | undefined => FIELDS.get(name);

/**
 * Adds the other names under which the record stores the changed fields. Otherwise, a remark that an import has
 * stored as `notes` would show up again after the user has deleted it.
 */
export function underAllNames(record: Fields, changes: Fields): Fields {
  const all: Record<string, unknown> = { ...changes };
  for (const [name, value] of Object.entries(changes)) {
    const field = fieldNamed(name);
    for (const other of field ? namesOf(field) : [])
      if (other in record && !(other in changes)) all[other] = value;
  }
  return all;
}

const PRICES = customerFields.flatMap(([name, { kind }]) => (kind === 'price' ? [name] : []));
const TIME_PRICES = PRICES.filter((name) => name !== 'contract_price');

/** Tells whether the customer has any of these prices; 0 means no price. */
export const holdsPrice = (customer: Fields, names: readonly string[] = PRICES): boolean =>
  names.some((name) => Number(customer[name] ?? 0) !== 0);

/**
 * Returns the pricing mode that a customer's prices belong to, or '' when it is unknown. The form stores "tou"
 * if no price was entered, so that mode gives way to a fixed price imported later, which would otherwise stay
 * hidden. Any other mode was chosen by a user.
 */
export function pricingModeOf(customer: Fields): string {
  const stored = trimmedText(customer.pricing_mode);
  if (stored && stored !== 'tou') return stored;
  if (holdsPrice(customer, TIME_PRICES)) return 'tou';
  return holdsPrice(customer, ['contract_price', 'fixed_price']) ? 'fixed' : stored;
}

/**
 * Returns the pricing mode after a merge or import has added prices. A customer who already had a price keeps
 * the mode, so that the price stays visible.
 */
export const pricingModeWith = (customer: Fields, other: Fields): string =>
  pricingModeOf(!holdsPrice(customer) && holdsPrice(other) ? other : customer);

/**
 * Returns a price for spreadsheets and tables, or undefined if it belongs to the mode that isn't used. Imported
 * lists may have prices of both modes and name no mode; then all of them count.
 */
export function priceInUse(customer: Fields, name: string): unknown {
  const otherMode = name === 'contract_price' ? 'tou' : 'fixed';
  const isOther = customer.pricing_mode && pricingModeOf(customer) === otherMode;
  return isOther ? undefined : firstTruthy(customer, name);
}

/** The fields that each search covers. Add a new field to the searches that should find it. */
export const SEARCHED = {
  /** The customer list. `remark` means the result of `storedRemark`. */
  list: [
    'shop_sign_name',
    'name',
    'contact_name',
    'company_name',
    'phone',
    'address',
    'route',
    'business_type',
    'businessType',
    'status',
    'visit_type',
    'remark',
    'created_by',
  ],
  /** The export of the filtered customer list. */
  export: ['shop_sign_name', 'company_name', 'contact_name', 'address', 'phone'],
  /** The searches of `map` and `store` also find the typed text in the telephone number. */
  map: ['name', 'shop_sign_name', 'contact_name', 'address'],
  store: ['shop_sign_name', 'company_name', 'contact_name', 'address'],
  /** Price fields, which the customer list and the export also search. */
  prices: [
    'fixed_price',
    'fixedPrice',
    'flat_price',
    'flatPrice',
    'peak_price',
    'peakPrice',
    'valley_price',
    'valleyPrice',
    'contract_price',
    'contractPrice',
  ],
} as const;

/** Fields that are stored, exchanged and merged, but neither entered nor shown. */
const ONLY_KEPT = [
  'unified_social_credit_code',
  'usage_kwh_raw',
  'usage_tier',
  'registered_capital',
  'business_scope',
  'registration_address',
  'appointment_date',
  'appointment_time',
  'next_followup_date',
  'market_status',
  'source',
] as const;

/** The fields that a screen leaves out. `fieldRoundTrip.test.ts` requires every other field there. */
export const LEFT_OUT = {
  form: [...ONLY_KEPT, 'competitor_expiry_date', 'shop_sign_image'],
  detail: [...ONLY_KEPT, 'sharp_peak_price', 'deep_valley_price', 'renewal_date', 'owner_user_id'],
  /** The search of the customer list. */
  search: [
    ...ONLY_KEPT,
    'wechat',
    'department',
    'latitude',
    'longitude',
    'account_number',
    'pricing_mode',
    'monthly_volume',
    'contract_date',
    'contract_expiry_date',
    'legal_person_name',
    'legal_person_phone',
    'green_power_percent',
    'sharp_peak_price',
    'deep_valley_price',
    'competitor_price',
    'competitor_expiry_date',
    'competitor_info',
    'contract_process',
    'renewal_status',
    'renewal_date',
    'follow_up_date',
    'follow_up_time',
    'contract_process_date',
    'shop_sign_image',
    'site_photos',
    'last_edited_by',
    'owner_user_id',
  ],
} as const satisfies Record<string, readonly CustomerFieldName[]>;

/** Fields of a customer that make sense only together. */
export const FIELDS_TOGETHER = [
  ['follow_up_date', 'follow_up_time'],
  [
    ...['pricing_mode', 'contract_price'],
    ...['sharp_peak_price', 'peak_price', 'flat_price', 'valley_price', 'deep_valley_price'],
  ],
  ['latitude', 'longitude'],
];
