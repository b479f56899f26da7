import { holdsNumber } from '@/records/base/phoneSearch';

/** The fields that the search on a map needs. */
export interface Searchable {
  id: string;
  name: string;
  phone: string;
  address: string;
}

const MOST_RESULTS = 20;

/** Returns the first items that contain the text in their name, phone number or address, ignoring case. */
export function searchMap<Item extends Searchable>(items: readonly Item[], typed: string): Item[] {
  const wanted = typed.trim().toLowerCase();
  const found: Item[] = [];
  for (const item of wanted ? items : []) {
    const texts = [item.name, item.phone, item.address];
    if (holdsNumber(item.phone, wanted) || texts.some((text) => text.toLowerCase().includes(wanted)))
      found.push(item);
    if (found.length === MOST_RESULTS) break;
  }
  return found;
}
