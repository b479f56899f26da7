import { getMapStatusColor } from '@/records/vocabulary/statusColors';
import { BUSINESS_TYPE_OPTIONS, FORMAL_CUSTOMER_STATUS_OPTIONS } from '@/records/vocabulary/vocabularies';

/** Value of a filter that isn't set. */
export const ALL = 'all';
/** Any status but the formal ones. */
export const OTHER_STATUS = '__other__';
export const EXPIRED = 'expired';

export const FORMAL_STATUS_VALUES: readonly string[] = FORMAL_CUSTOMER_STATUS_OPTIONS.map(
  ({ value }) => value,
);

export const STATUS_FILTER_OPTIONS = [
  { label: '全部', value: ALL },
  ...FORMAL_STATUS_VALUES.map((value) => ({ label: value, value })),
  { label: '其他', value: OTHER_STATUS },
].map((option) => ({ ...option, color: getMapStatusColor(option.value) }));

export const BUSINESS_FILTER_OPTIONS = [
  { label: '全部', value: ALL },
  ...BUSINESS_TYPE_OPTIONS.map(({ value }) => ({ label: value, value })),
];

const UNLIMITED = { label: '不限', value: ALL };

/** Kilometres from the user. */
export const DISTANCE_OPTIONS = [
  UNLIMITED,
  ...['1', '3', '5', '10', '20'].map((value) => ({ label: `${value}km内`, value })),
];

const dayOptions = (past: string, event: string) => [
  UNLIMITED,
  { label: past, value: EXPIRED },
  ...['7', '30', '90'].map((value) => ({ label: `${value}天内${event}`, value })),
];

export const EXPIRY_OPTIONS = dayOptions('已到期', '到期');
export const RENEWAL_OPTIONS = dayOptions('已过期', '续约');
