import { isDraftCustomer } from '@/records/activity/activityOrder';
import { type Fields, firstNonNull, trimmedText } from '@/records/base/fields';

import { looksEncrypted, textOf } from '../../fields';

/**
 * Functions that read records on the map, which come from three stores and have different field names. Missing
 * values are empty texts.
 */

/** A customer that has a place on the map. */
export type MapCustomer = Fields & {
  latitude: number;
  longitude: number;
  customerType: 'regular';
  /** From the list in which an older version kept customers created offline. */
  isOffline: boolean;
};

const CUSTOMER_MAP_ADDRESS_FIELDS = [
  'address',
  'shop_address',
  'shopAddress',
  'detailed_address',
  'detailedAddress',
  'addressText',
];
const CUSTOMER_MAP_NAME_FIELDS = [
  'shop_sign_name',
  'shopSignName',
  'shop_name',
  'shopName',
  'customer_name',
  'customerName',
  'name',
  'company_name',
  'companyName',
];
const CUSTOMER_MAP_PHONE_FIELDS = ['contact_phone', 'contactPhone', 'phone', 'mobile', 'tel'];

type Row = Fields | null | undefined;

const readable = (value: unknown) => (looksEncrypted(value) ? '' : trimmedText(value));
const withSingleBlanks = (value: unknown) => readable(value).replace(/\s+/g, ' ');
const withoutBlanks = (value: unknown) => readable(value).replace(/\s/g, '');

function pick(row: Row, fields: readonly string[], tidy: (value: unknown) => string, shortest = 1): string {
  for (const field of fields) {
    const text = row?.[field] == null ? '' : tidy(row[field]);
    if (text.length >= shortest) return text;
  }
  return '';
}

export const pickAddress = (row: Row): string => pick(row, CUSTOMER_MAP_ADDRESS_FIELDS, withSingleBlanks, 2);
export const pickCustomerName = (row: Row): string => pick(row, CUSTOMER_MAP_NAME_FIELDS, withoutBlanks);
export const pickCustomerPhone = (row: Row): string => pick(row, CUSTOMER_MAP_PHONE_FIELDS, withoutBlanks);

/** Returns the region. If `region` is present but empty, the other fields don't count. */
export const pickRegion = (row: Row): string =>
  withSingleBlanks(firstNonNull(row ?? {}, 'region', 'route', 'area'));

export function formatAddressForDisplay(row: Row): string {
  const region = pickRegion(row);
  return pickAddress(row) || (region ? `${region}（未填详细地址）` : '暂无地址');
}

export const idOf = (row: Fields): string => textOf(row, 'id');
export const ownerOf = (row: Fields): string => textOf(row, 'ownerUserId', 'owner_user_id');
export const groupOf = (row: Fields): string => textOf(row, 'groupId', 'group_id');
export const teamOf = (row: Fields): string => textOf(row, 'teamId', 'team_id', 'owner_team_id');
export const statusOf = (row: Fields): string =>
  textOf(row, 'status', 'customer_status', 'customerStatus').trim();

export const isAnySignedCustomer = (row: Fields): boolean =>
  ['我方已签约', '已签约', '已成交', '竞品已签约'].includes(statusOf(row));

export const isDraftRow = isDraftCustomer;

/** Returns whether this is another group's customer, which the backend returns without details. */
export const isRestrictedRow = (row: Fields): boolean =>
  ['restricted', 'is_restricted', '__crossGroup', '__cross_group'].some((mark) => row[mark] === true);
