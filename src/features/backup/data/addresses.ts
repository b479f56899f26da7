import { isRecord } from '@/core/lib/json';
import { type Fields, readStoredList } from '@/records/base/fields';

import type { Member } from './backupData';

/** Where records contain file addresses. `turnAddresses` is used to collect, replace and remove them. */

interface Places {
  single?: readonly string[];
  /** Fields with a list, or its JSON text, of addresses or of objects that contain one. */
  lists?: readonly string[];
}

const OF_TRIPS = { single: ['photo_uri', 'photo_local_uri'], lists: ['toll_photos'] };

export const PLACES: Partial<Record<Member, Places>> = {
  customers: {
    single: ['shop_sign_image', 'shopSignImage'],
    lists: ['site_photos', 'sitePhotos', 'draft_bills', 'draft_contracts'],
  },
  visits: { lists: ['images'] },
  fuelRecords: OF_TRIPS,
  fuelDeletedRecords: OF_TRIPS,
  drivingRecords: { single: ['photo_uri'] },
  photoRecords: { single: ['photoUri', 'remoteUri'] },
  bills: { single: ['file_uri', 'file_path'] },
  customerFiles: { lists: ['files'] },
};

/** Address fields of the objects in a list: site photos, and bills and contracts in either spelling. */
const IN_ENTRIES = ['uri', 'file_uri', 'fileUri'];

/** Returns the new address, or null to remove it. `index` counts all places of a list, including empty ones. */
type Turn = (address: string, field: string, index?: number) => string | null;

const isAddress = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

/** Returns the address in a list entry or field; null if there is none. */
export function addressIn(entry: unknown): string | null {
  if (isAddress(entry)) return entry;
  return isRecord(entry) ? (IN_ENTRIES.map((field) => entry[field]).find(isAddress) ?? null) : null;
}

const DROPPED = Symbol('dropped');

function turnEntry(entry: unknown, turn: (address: string) => string | null): unknown {
  if (isAddress(entry)) return turn(entry) ?? DROPPED;
  if (!isRecord(entry)) return entry;
  let turned = entry;
  for (const field of IN_ENTRIES) {
    const address = entry[field];
    const next = isAddress(address) ? turn(address) : undefined;
    if (next === null) return DROPPED;
    if (next !== undefined && next !== address) turned = { ...turned, [field]: next };
  }
  return turned;
}

/** Replaces addresses; returns the same object if none changes. A list stored as text remains text. */
export function turnAddresses(member: Member, record: Fields, turn: Turn): Fields {
  const { single = [], lists = [] } = PLACES[member] ?? {};
  let turned = record;
  for (const field of single) {
    const address = record[field];
    const next = isAddress(address) ? (turn(address, field) ?? '') : address;
    if (next !== address) turned = { ...turned, [field]: next };
  }
  for (const field of lists) {
    const entries = readStoredList(record[field]) ?? [];
    const next = entries.map((entry, index) => turnEntry(entry, (address) => turn(address, field, index)));
    if (next.every((entry, index) => entry === entries[index])) continue;
    const kept = next.filter((entry) => entry !== DROPPED);
    turned = { ...turned, [field]: typeof record[field] === 'string' ? JSON.stringify(kept) : kept };
  }
  return turned;
}

export function addressesOf(member: Member, record: Fields) {
  const found: { address: string; field: string; index?: number }[] = [];
  turnAddresses(member, record, (address, field, index) => {
    found.push({ address, field, index });
    return address;
  });
  return found;
}
