import { mapInPool } from '@/core/lib/async';
import {
  addressInRegion,
  addressToGeocode,
  type GeocodeOutcome,
  geocodeOutcome,
  type MapPosition,
} from '@/features/maps';
import { placeLocalOutcallCustomer, readLead } from '@/records/leads';

import { type MapLead, toMapLead } from '../mapLead';
import { type AddressCache, openAddressCache } from './addressCache';

/** Positions by the ids of their leads. */
export type Positions = ReadonlyMap<string, MapPosition>;
type Report = (found: Positions) => void;

const GROUP = 8;
/** Minimum time between reports, since each makes the map filter and redraw its leads. */
const REPORT_GAP_MS = 800;
const SAVES_AT_ONCE = 4;
/** Limits the retries: the key may stay busy, and the run continues after its screen is closed. */
const MOST_ROUNDS = 5;

const hasAddressAlone = ({ latitude, longitude, address }: MapLead) =>
  !latitude && !longitude && address !== '';

const textOf = ({ address, region }: MapLead) => addressInRegion(address, region);

/**
 * Finds the positions of leads that have only an address, in the cache or with the geocoder, and saves them.
 * Never fails. Continues after the screen is closed, but not after a sign-out.
 */
export async function geocodeLeads(leads: readonly MapLead[], report: Report): Promise<void> {
  const candidates = leads.filter(hasAddressAlone);
  if (candidates.length === 0) return;
  try {
    const cache = await openAddressCache();
    if (cache.isDropped) return;
    const known = new Map<MapLead, MapPosition>();
    const unknown: MapLead[] = [];
    for (const lead of candidates) {
      const position = cache.getCachedCoords(textOf(lead));
      if (position) known.set(lead, position);
      else if (cache.getGeoCache(textOf(lead))?.status !== 'fail') unknown.push(lead);
    }
    if (known.size > 0) report(new Map([...known].map(([{ id }, position]) => [id, position])));
    await Promise.all([
      mapInPool([...known], SAVES_AT_ONCE, ([lead, position]) => save(lead, position, cache)),
      askInGroups(unknown, cache, report),
    ]);
  } catch (error) {
    console.warn('[OutcallMap] 后台地理编码异常:', error);
  }
}

/** Saves a position, unless the lead has got another address or a position meanwhile: a run takes minutes. */
async function save(asked: MapLead, { lat, lng }: MapPosition, cache: AddressCache): Promise<void> {
  if (cache.isDropped) return;
  try {
    const { lead, isReached } = await readLead(asked.id, { waits: true });
    const present = isReached && lead ? toMapLead(lead) : null;
    if (cache.isDropped || !present || !hasAddressAlone(present)) return;
    if (textOf(present) !== textOf(asked)) return;
    await placeLocalOutcallCustomer(asked.id, { latitude: lat, longitude: lng });
  } catch {
    // The position is in the cache, and is saved the next time the map opens.
  }
}

async function askInGroups(unknown: readonly MapLead[], cache: AddressCache, report: Report): Promise<void> {
  const leads = [...unknown];
  let batch = new Map<string, MapPosition>();
  let reportedAt = Date.now();
  for (let start = 0; start < leads.length; start += GROUP) {
    const group = leads.slice(start, start + GROUP);
    const outcomes = await Promise.all(group.map((lead) => ask(lead, cache)));
    await cache.store();
    if (cache.isDropped) return;
    if (outcomes.every(({ kind }) => kind === 'noAnswer' || kind === 'refused')) break;
    // The key's rate limit was reached, as colleagues use the same key: try these leads again.
    if (leads.length < MOST_ROUNDS * unknown.length)
      leads.push(...group.filter((_, at) => outcomes[at]!.kind === 'busy'));
    outcomes.forEach(({ position }, at) => position && batch.set(group[at]!.id, position));
    if (batch.size > 0 && Date.now() - reportedAt >= REPORT_GAP_MS) {
      report(batch);
      [batch, reportedAt] = [new Map(), Date.now()];
    }
  }
  if (batch.size > 0) report(batch);
}

/** Geocodes a lead. Only an unknown address is cached as failed; other errors are tried again next time. */
async function ask(lead: MapLead, cache: AddressCache): Promise<GeocodeOutcome> {
  const text = textOf(lead);
  try {
    const outcome = await geocodeOutcome(addressToGeocode(text));
    if (outcome.kind === 'notFound') cache.setGeoCacheFail(text);
    if (outcome.kind === 'found') {
      await save(lead, outcome.position, cache);
      cache.setGeoCacheOk(text, outcome.position.lat, outcome.position.lng);
    }
    return outcome;
  } catch (error) {
    console.warn(`[OutcallMap] 地理编码失败 ${lead.name}:`, error);
    return { kind: 'noAnswer', position: null };
  }
}
