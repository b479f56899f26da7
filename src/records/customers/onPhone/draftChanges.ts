import type { ListChange } from '@/records/base/changes';
import { withListChange } from '@/records/base/changes';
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
  /** The fields that the form has filled in by itself, as they are without that. */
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

/** Fields of a draft that stand for one of another name. */
const STANDS_FOR: Readonly<Record<string, string>> = {
  draft_intended_status: 'status',
  custom_region: 'route',
};

const POSITION = ['latitude', 'longitude'];

const joined = <Item>(one: readonly Item[] = [], other: readonly Item[] = []): Item[] => [...one, ...other];

/**
 * A later draft of a customer that has one already: it adds its changes to those, and shows the rest of the customer as it
 * is by now.
 */
export function addedTo(earlier: CustomerFields, later: CustomerFields): CustomerFields {
  const [before, rest] = [draftRest(earlier), draftRest(later)];
  const { changed, sitePhotos = { added: [], removed: [] } } = rest;
  if (!changed) return later;
  const replaced = new Set(changed);
  // Another address is another place.
  if (replaced.has('address')) POSITION.forEach((name) => replaced.add(name));
  // A draft that names no changed fields has still to write all of them.
  const isHeld = (name: string) => !replaced.has(name) && (before.changed?.includes(name) ?? true);
  // What was filled in with a status stays where that status does.
  const isEarlierStatus = isHeld('status');
  const { withoutSuggestions: filled = {} } = isEarlierStatus ? before : rest;
  const left = Object.entries(filled).filter(([name]) => !replaced.has(name) && !isHeld(name));
  const withoutSuggestions = Object.fromEntries(left);
  const held = Object.entries(earlier).filter(
    ([name]) => isHeld(STANDS_FOR[name] ?? name) || (isEarlierStatus && name in withoutSuggestions),
  );
  const photos = before.sitePhotos
    ? withListChange(readSitePhotos(later.site_photos), before.sitePhotos, String)
    : withListChange(readSitePhotos(earlier.site_photos), sitePhotos, String);
  const draft_rest: Partial<DraftRest> = {
    ...before,
    ...rest,
    changed: before.changed && [...new Set([...before.changed, ...changed])],
    withoutSuggestions,
    sitePhotos: before.sitePhotos && {
      added: joined(before.sitePhotos.added, sitePhotos.added),
      removed: joined(before.sitePhotos.removed, sitePhotos.removed),
    },
    bills: joined(before.bills, rest.bills),
    contracts: joined(before.contracts, rest.contracts),
    removed: joined(before.removed, rest.removed),
    hasNewNote: before.hasNewNote === true || rest.hasNewNote === true,
    hasPlanned: before.hasPlanned === true || rest.hasPlanned === true,
  };
  const { lastSavedAt } = later;
  return {
    ...later,
    ...(isEarlierStatus && rest.withoutSuggestions),
    ...Object.fromEntries(held),
    site_photos: writeSitePhotos(photos),
    draft_rest,
    lastSavedAt,
  };
}
