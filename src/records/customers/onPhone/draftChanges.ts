import type { ListChange } from '@/records/base/changes';
import { withListChange } from '@/records/base/changes';
import { givenFields } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import { readSitePhotos, writeSitePhotos } from '@/records/base/sitePhotos';
import type { CustomerFields, CustomerFile } from '@/records/base/types';

/** A draft keeps it beside the customer's own fields, in `draft_rest`. */
export interface DraftRest {
  /** The telephone lead that becomes the customer. */
  leadId?: string;
  photoRecordId?: string;
  /** That of a note or photo in it, or one that was chosen; else its visit is of the day on which it is finished. */
  visitDate?: string;
  /** The status that the customer has, whatever the draft makes of it. */
  status?: string;
  /** Names of the fields that the user has changed of a customer that exists. */
  changed?: readonly string[];
  /** What would stand in the fields that the form has filled in by itself. */
  withoutSuggestions?: CustomerFields;
  sitePhotos?: ListChange<string>;
  /** Of a new customer: how the position was found, which the customer's own fields don't tell. */
  place?: Record<'latitude' | 'longitude' | 'reach', number | null> & { formerAddress: string | null };
  /** Those that the customer does not have yet. */
  bills: readonly CustomerFile[];
  contracts: readonly CustomerFile[];
  /** Bills and contracts that it is to lose, by id. */
  removed?: readonly string[];
  hasNewNote: boolean;
  hasPlanned?: boolean;
}

export const draftRest = ({ draft_rest }: CustomerFields): Partial<DraftRest> => draft_rest ?? {};

/** Further fields of a draft that belong to a changed one. */
const BELONGING: Readonly<Record<string, readonly string[]>> = {
  status: ['draft_intended_status'],
  route: ['custom_region'],
  // Another address is another place.
  address: ['latitude', 'longitude'],
};

const picked = (fields: CustomerFields, names: readonly string[]): CustomerFields =>
  Object.fromEntries(names.filter((name) => name in fields).map((name) => [name, fields[name]]));

/** What the user has changed in a draft: all of it where it doesn't tell, as one out of an older backup. */
function enteredIn(draft: CustomerFields): CustomerFields {
  const { changed = Object.keys(draft) } = draftRest(draft);
  return picked(
    draft,
    changed.flatMap((name) => [name, ...(BELONGING[name] ?? [])]),
  );
}

const joined = <Item>(one: readonly Item[] = [], other: readonly Item[] = []): Item[] => [...one, ...other];

/**
 * A later draft of a customer that has one already: the customer as it is by now, with what the user has entered in either.
 * What the form has filled in with a status stays if that status does.
 */
export function addedTo(earlier: CustomerFields, later: CustomerFields): CustomerFields {
  const [before, after] = [draftRest(earlier), draftRest(later)];
  if (!after.changed) return later;
  // Who notes another visit has not taken the first one back.
  const areNoted = before.hasNewNote && after.hasNewNote;
  const notes = areNoted && { remark: `${withoutSealed(earlier).remark}\n${later.remark}` };
  const entered = { ...enteredIn(earlier), ...enteredIn(later), ...notes };
  const withoutSuggestions = { ...later, ...after.withoutSuggestions, ...entered };
  const isEarlierStatus = 'status' in enteredIn(earlier) && !after.changed.includes('status');
  const suggesting = isEarlierStatus ? earlier : later;
  const suggested = Object.keys(draftRest(suggesting).withoutSuggestions ?? {});
  const photos = before.sitePhotos ?? { added: readSitePhotos(earlier.site_photos), removed: [] };
  const draft_rest: Partial<DraftRest> = {
    ...before,
    ...givenFields(after),
    changed: before.changed && joined(before.changed, after.changed),
    withoutSuggestions: picked(withoutSuggestions, suggested),
    sitePhotos: {
      added: joined(photos.added, after.sitePhotos?.added),
      removed: joined(photos.removed, after.sitePhotos?.removed),
    },
    bills: joined(before.bills, after.bills),
    contracts: joined(before.contracts, after.contracts),
    removed: joined(before.removed, after.removed),
    hasNewNote: before.hasNewNote === true || after.hasNewNote === true,
    hasPlanned: before.hasPlanned === true || after.hasPlanned === true,
  };
  return {
    ...withoutSuggestions,
    ...picked(suggesting, suggested),
    ...entered,
    site_photos: writeSitePhotos(withListChange(readSitePhotos(later.site_photos), photos, String)),
    draft_rest,
    lastSavedAt: later.lastSavedAt,
  };
}
