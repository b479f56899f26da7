/** Filters of the customer list; an empty text doesn't filter. */
export interface CustomerFilter {
  /** The search that is applied, not the text in the search box. */
  keyword: string;
  status: string;
  /** A county, city or region, like the customers' field of the same name. */
  route: string;
  /** "未分类" stands for customers without one. */
  businessType: string;
  visitType: string;
  /** One of `VISIT_TIMES`. */
  time: string;
  /** Day keys, used when `time` is "自定义". */
  customStartDate: string;
  customEndDate: string;
  /** "未续约" stands for customers without one. */
  renewalStatus: string;
  /** "未签约" stands for customers without one. */
  contractProgress: string;
  contractExpiry: string;
  renewalDate: string;
  /** The least number of visits; "0": never visited. */
  visitCount: string;
  /** Text to find in the notes of visits. */
  visitNote: string;
}

/** Empty values of the filters in the expandable rows. */
export const NO_ADVANCED_FILTER = {
  renewalStatus: '',
  contractProgress: '',
  contractExpiry: '',
  renewalDate: '',
  visitCount: '',
  visitNote: '',
} satisfies Partial<CustomerFilter>;

/**
 * Empty values of the filters by personal fields, which `personalTest` applies. The region is among them
 * because it is also searched for in the address.
 */
export const NO_PERSONAL_FILTER = { keyword: '', route: '' } satisfies Partial<CustomerFilter>;

export const NO_FILTER: CustomerFilter = {
  ...NO_PERSONAL_FILTER,
  status: '',
  businessType: '',
  visitType: '',
  time: '',
  customStartDate: '',
  customEndDate: '',
  ...NO_ADVANCED_FILTER,
};

export const CUSTOM_TIME = '自定义';
export const VISIT_TIMES = ['今日', '昨天', '本周', '本月', '上月', CUSTOM_TIME] as const;
export const CONTRACT_EXPIRIES = ['7天内到期', '30天内到期', '已过期'] as const;
export const RENEWAL_DATES = ['本月续约', '下月续约', '已续约'] as const;

/** Values that stand for customers without one; the backend knows none of them. */
export const UNCLASSIFIED = '未分类';
export const NOT_RENEWED = '未续约';
export const NOT_SIGNED = '未签约';

/** Tells whether any of the fields in `none` has a value in the filter. */
export const isFilterSet = (filter: Partial<CustomerFilter>, none: Partial<CustomerFilter>): boolean =>
  (Object.keys(none) as (keyof CustomerFilter)[]).some((field) => Boolean(filter[field]));
