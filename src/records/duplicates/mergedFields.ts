import { todayKey } from '@/core/lib/dateKeys';
import { positionOf } from '@/core/location/positionOf';
import { customerFields, pricingModeWith } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import { refuseSealedText } from '@/records/base/sealedText';
import { readSitePhotos } from '@/records/base/sitePhotos';
import { dayIn } from '@/records/base/times';
import type { Customer, CustomerFields } from '@/records/base/types';
import { laterTime } from '@/records/customers';

/** Determines which fields the kept customer takes over from the other. */

/** Fields that are merged separately below. */
const ON_THEIR_OWN = ['latitude', 'longitude', 'site_photos'];

/**
 * Each field with all names under which records may contain it. If any of them has a value, the field isn't
 * taken over.
 */
const FILLED = customerFields
  .filter(([name, { isOfRecord }]) => !isOfRecord && !ON_THEIR_OWN.includes(name))
  .map(([name, { twins = [] }]) => [name, ...twins]);

/** Offered to features; none reads it. */
export const MERGE_FILL_FIELDS: readonly string[] = FILLED.flat();

const NOTES = ['notes', 'remark'];
const MARK = '[合并自另一客户]';

/**
 * Joins both texts. Returns null when there is nothing to add, also because an earlier attempt has joined them.
 */
function joined(own: unknown, other: unknown): string | null {
  if (!own || !other || own === other) return null;
  refuseSealedText([own, other]);
  const addition = `${MARK} ${String(other)}`;
  const isThere = String(own).includes(addition) || String(own).startsWith(`${String(other)}\n${MARK}`);
  return isThere ? null : `${String(own)}\n${addition}`;
}

/**
 * Returns the other customer's phone number and the contact's name when the kept one has a different number.
 */
function secondContact(kept: Customer, dropped: Customer): string | null {
  const [own, other] = [kept, dropped].map(({ phone }) => bareNumber(trimmedText(phone)));
  if (!own || !other || own === other) return null;
  const contact = [dropped.contact_name || dropped.contactPerson, dropped.phone].map(trimmedText);
  refuseSealedText([own, contact]);
  return contact.filter(Boolean).join(' ');
}

const hasPosition = ({ latitude, longitude }: Customer) => positionOf(latitude, longitude) !== null;

/**
 * Returns the changes for the kept customer. Values in `overrides` take precedence. `isSettled`: the kept
 * customer's own follow-up is done. Throws rather than join text that can't be decrypted. For site photos, see
 * `photosOfBoth`.
 */
export function mergedFields(
  kept: Customer,
  dropped: Customer,
  overrides: CustomerFields = {},
  isSettled = false,
): CustomerFields {
  const changes: CustomerFields = {};
  for (const names of FILLED) {
    const isThere = names.some((name) => kept[name]);
    for (const name of names) {
      const value = overrides[name] || (!isThere && dropped[name]);
      if (value) changes[name] = value;
    }
  }
  const [own, other] = [kept, dropped].map(({ follow_up_date }) => dayIn(follow_up_date));
  // If the kept customer's follow-up is done or past, the other's upcoming one must not be lost.
  if (!overrides.follow_up_date && own && (isSettled || own < todayKey()) && other! >= todayKey()) {
    changes.follow_up_date = dropped.follow_up_date;
    changes.follow_up_time = dropped.follow_up_time ?? null;
  }
  const mode = pricingModeWith(kept, dropped);
  if (mode && mode !== kept.pricing_mode && !overrides.pricing_mode) changes.pricing_mode = mode;
  for (const field of NOTES) {
    if (overrides[field] || !(kept[field] || dropped[field])) continue;
    // A `remark` hides the `notes` of an imported customer everywhere, so these are added to it.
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

/** Returns the kept customer's site photos, and those that only the other one has. */
export function photosOfBoth(kept: Customer, dropped: Customer): { own: string[]; added: string[] } {
  const own = readSitePhotos(kept.site_photos);
  return { own, added: readSitePhotos(dropped.site_photos).filter((address) => !own.includes(address)) };
}
