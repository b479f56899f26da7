/** What a map's search looks at. */
export interface Searchable {
  id: string;
  name: string;
  phone: string;
  address: string;
}

const MOST_RESULTS = 20;

/** The first few with the text in their name, telephone number or address, whatever its case. */
export function searchMap<Item extends Searchable>(items: readonly Item[], text: string): Item[] {
  const wanted = text.trim().toLowerCase();
  const found: Item[] = [];
  for (const item of wanted ? items : []) {
    if ([item.name, item.phone, item.address].some((field) => field.toLowerCase().includes(wanted))) {
      found.push(item);
    }
    if (found.length === MOST_RESULTS) break;
  }
  return found;
}
