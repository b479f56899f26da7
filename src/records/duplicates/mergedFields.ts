import { trimmedText } from '@/records/base/fields';
import { refuseSealedText } from '@/records/base/sealedText';
import { readSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields } from '@/records/base/types';
import { laterTime } from '@/records/customers';

/** What the kept customer of a pair gains from the other. */

export const MERGE_FILL_FIELDS = [
  'notes',
  'address',
  'route',
  'business_type',
  'businessType',
  'contact_name',
  'contactPerson',
  'legal_person_name',
  'legal_person_phone',
  'pricing_mode',
  'peak_price',
  'flat_price',
  'valley_price',
  'monthly_volume',
  'contract_date',
  'contract_price',
  'contract_expiry_date',
  'competitor_price',
  'competitor_expiry_date',
  'competitor_info',
  'follow_up_date',
  'follow_up_time',
] as const;

const FILLED = [
  ...MERGE_FILL_FIELDS,
  'remark',
  'phone',
  'company_name',
  'shop_sign_name',
  'account_number',
  'wechat',
  'renewal_date',
  'renewal_status',
  'contract_process',
  'contract_process_date',
  'start_date',
];

/** One thing under two names: who has it under either needs nothing of the other customer. */
const TWINS = [
  ['business_type', 'businessType'],
  ['contact_name', 'contactPerson'],
  ['route', 'region'],
  ['competitor_info', 'competitor_name'],
  ['contract_process_date', 'start_date'],
];

const has = (customer: Customer, field: string): boolean =>
  (TWINS.find((twins) => twins.includes(field)) ?? [field]).some((name) => Boolean(customer[name]));

const NOTES = ['notes', 'remark'];
const MARK = '[合并自另一客户]';

/** Both texts, unless they are alike or the merge is being repeated. */
function joined(own: unknown, other: unknown): string | null {
  if (!own || !other || own === other) return null;
  refuseSealedText([own, other]);
  const addition = `${MARK} ${String(other)}`;
  const isThere = String(own).includes(addition) || String(own).startsWith(`${String(other)}\n${MARK}`);
  return isThere ? null : `${String(own)}\n${addition}`;
}

/** The other customer's number with its contact's name, where the kept one has a number of its own. */
function secondContact(kept: Customer, dropped: Customer): string | null {
  const [own, other] = [kept, dropped].map(({ phone }) => trimmedText(phone).replace(/[\s-]/g, ''));
  if (!own || !other || own === other) return null;
  const contact = [dropped.contact_name || dropped.contactPerson, dropped.phone].map(trimmedText);
  refuseSealedText([own, contact]);
  return contact.filter(Boolean).join(' ');
}

const hasPosition = ({ latitude, longitude }: Customer): boolean =>
  Boolean(Number(latitude) && Number(longitude));

/**
 * The changes of the kept customer; a value in `overrides` wins over both. Fails rather than join a sealed text. Site
 * photos: see `joinedPhotos`.
 */
export function mergedFields(
  kept: Customer,
  dropped: Customer,
  overrides: CustomerFields = {},
): CustomerFields {
  const changes: CustomerFields = {};
  for (const field of FILLED) {
    if (overrides[field]) changes[field] = overrides[field];
    else if (!has(kept, field) && dropped[field]) changes[field] = dropped[field];
  }
  for (const field of NOTES) {
    if (overrides[field] || !(kept[field] || dropped[field])) continue;
    // A remark hides the `notes` of an imported customer wherever they are shown, so it takes them in.
    const both = joined(kept[field] || kept.notes, dropped[field] || dropped.notes);
    if (both) changes[field] = both;
  }
  const contact = secondContact(kept, dropped);
  if (contact) {
    const noted = NOTES.filter((field) => changes[field] || kept[field]);
    for (const field of noted.length > 0 ? noted : ['remark']) {
      const note = changes[field] || kept[field];
      const both = note ? joined(note, contact) : `${MARK} ${contact}`;
      if (both) changes[field] = both;
    }
  }
  if (!hasPosition(kept) && hasPosition(dropped)) {
    changes.latitude = dropped.latitude;
    changes.longitude = dropped.longitude;
  }
  const latest = laterTime(kept.last_visit_at, dropped.last_visit_at);
  if (latest && latest !== kept.last_visit_at) changes.last_visit_at = latest;
  return changes;
}

/** The site photos of both; null when the kept customer has them all. */
export function joinedPhotos(kept: Customer, dropped: Customer): string[] | null {
  const own = readSitePhotos(kept.site_photos);
  const added = readSitePhotos(dropped.site_photos).filter((address) => !own.includes(address));
  return added.length > 0 ? [...own, ...added] : null;
}
