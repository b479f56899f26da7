import { monthWindow } from '@/core/lib/dayWindows';
import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import type { NetCustomerFilters } from '@/records/customers';

import { type CustomerFilter, NOT_RENEWED, NOT_SIGNED, UNCLASSIFIED } from './filter';

const unless = (value: string, none: string) => (value === none ? '' : value);

/** Returns the part of the filter that the backend can apply, so that less is loaded; null if there is none. */
export function backendFilter(filter: CustomerFilter): NetCustomerFilters | null {
  const fields: NetCustomerFilters = {
    status: filter.status,
    businessType: unless(filter.businessType, UNCLASSIFIED),
    renewalStatus: unless(filter.renewalStatus, NOT_RENEWED),
    contractProcess: unless(filter.contractProgress, NOT_SIGNED),
    ...contractExpiry(filter.contractExpiry),
    ...renewalDate(filter.renewalDate),
  };
  return Object.values(fields).some(Boolean) ? fields : null;
}

function contractExpiry(expiry: string): NetCustomerFilters {
  const days = { '7天内到期': 7, '30天内到期': 30 }[expiry];
  if (days) return { contractExpiryFrom: todayKey(), contractExpiryTo: todayKeyPlus(days) };
  return expiry === '已过期' ? { contractExpiryTo: todayKeyPlus(-1) } : {};
}

function renewalDate(renewal: string): NetCustomerFilters {
  const months = { 本月续约: 0, 下月续约: 1 }[renewal];
  if (months === undefined) return renewal === '已续约' ? { renewalDateTo: todayKeyPlus(-1) } : {};
  const [renewalDateFrom, renewalDateTo] = monthWindow(months);
  return { renewalDateFrom, renewalDateTo };
}
