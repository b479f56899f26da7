/** What the customer list is narrowed to; the empty text is no narrowing. */
export interface CustomerFilter {
  /** The search that is applied, not what stands in the search box. */
  keyword: string;
  status: string;
  /** A county, city or region; the customers' field of the same name holds theirs. */
  route: string;
  /** Or "未分类": none. */
  businessType: string;
  visitType: string;
  /** A window of `VISIT_TIMES`. */
  time: string;
  /** Day keys for the window "自定义". */
  customStartDate: string;
  customEndDate: string;
  /** Or "未续约": none. */
  renewalStatus: string;
  /** Or "未签约": none. */
  contractProgress: string;
  contractExpiry: string;
  renewalDate: string;
  /** The least number of visits; "0": never visited. */
  visitCount: string;
  /** Part of what was noted at a visit. */
  visitNote: string;
}

/** The filters of the row that opens beneath the others. */
export const NO_ADVANCED_FILTER = {
  renewalStatus: '',
  contractProgress: '',
  contractExpiry: '',
  renewalDate: '',
  visitCount: '',
  visitNote: '',
} satisfies Partial<CustomerFilter>;

/** The filters that look at personal fields: `personalTest` has their tests. A region is also looked for in the address. */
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

/** Whether one of the fields that `none` names holds something else. */
export const isFilterSet = (filter: Partial<CustomerFilter>, none: Partial<CustomerFilter>): boolean =>
  (Object.keys(none) as (keyof CustomerFilter)[]).some((field) => Boolean(filter[field]));
