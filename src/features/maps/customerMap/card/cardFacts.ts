import type { LastFollowup } from '@/records/activity/followupSnapshot';
import { type Fields, firstTruthy } from '@/records/base/fields';
import { readSitePhotos } from '@/records/base/sitePhotos';
import { dayOf } from '@/records/base/times';
import { getMapStatusColor } from '@/records/vocabulary/statusColors';

import { signNameOf, textOf } from '../../fields';
import { daysUntil } from '../filters/conditions';
import { formatAddressForDisplay, isAnySignedCustomer } from '../rows/pickers';
import { newerStatus } from './lastStatus';
import { type MapUser, ownerNameOf } from './rights';

const NONE = '—';
const URGENT_DAYS = 3;

const fmtDateOnly = (row: Fields, ...fields: string[]) => dayOf(firstTruthy(row, ...fields));

/** Returns the date of the last follow-up. `follow_up_date` isn't used: it is the date of the next one. */
const getFollowUpDate = (row: Fields) =>
  fmtDateOnly(row, 'last_visit_at', 'lastVisitAt') ||
  textOf(row, 'last_follow_up_at', 'lastFollowUpAt', 'last_visit_date').slice(0, 10);

function nextFollowUp(row: Fields): { text: string; isUrgent: boolean } {
  const date = textOf(row, 'next_follow_date', 'follow_up_date', 'followUpDate');
  const days = daysUntil(date);
  if (days === null || days > URGENT_DAYS) return { text: date, isUrgent: false };
  const when = days < 0 ? '已过期' : days === 0 ? '今天' : `${days}天后`;
  return { text: `${date} (${when})`, isUrgent: true };
}

function photosOf(row: Fields): string[] {
  const photos = readSitePhotos(row.site_photos);
  return photos.length > 0 ? photos : [textOf(row, 'shop_sign_image')].filter(Boolean);
}

/** Returns the contents of a customer's card, updated with the last follow-up. Empty texts aren't shown. */
export function cardFacts(row: Fields, followup: LastFollowup | undefined, user: MapUser) {
  const status = newerStatus(row, followup, user) || textOf(row, 'status', 'customer_status');
  const created = fmtDateOnly(row, 'created_at', 'createdAt');
  return {
    name: signNameOf(row) || '未命名',
    status: status === 'draft' ? '暂存' : status || '待跟进',
    color: getMapStatusColor(status),
    owner: ownerNameOf(row) || NONE,
    group: textOf(row, 'groupName', 'group_name') || NONE,
    businessType: textOf(row, 'business_type'),
    photos: photosOf(row),
    address: formatAddressForDisplay(row),
    contractEnd: isAnySignedCustomer({ status }) ? textOf(row, 'contract_expiry_date') : '',
    note: textOf({ note: followup?.note }, 'note') || textOf(row, 'remark', 'notes'),
    created: created || NONE,
    lastVisit: followup?.date || getFollowUpDate(row) || created || NONE,
    next: nextFollowUp(row),
    routeName: textOf(row, 'route_name'),
  };
}
