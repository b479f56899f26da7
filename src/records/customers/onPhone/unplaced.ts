import { DAY_MS } from '@/core/lib/dateKeys';
import { isRecord, parseJson } from '@/core/lib/json';
import { accountList } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { decryptField, encryptField, preparePiiKey } from '@/records/base/piiCrypto';

/**
 * A customer whose address couldn't be looked up when it was saved, for example without signal. `sealedPlace`
 * contains the encrypted address.
 */
interface Unplaced {
  id: string;
  keptAt: number;
  sealedPlace: string;
}

/** After this time, the map platform evidently doesn't know the address, or refuses its service. */
const LIFE_MS = 7 * DAY_MS;

const stored = accountList(jsonList<Unplaced>('unplaced_customers', { unreadableIsEmpty: true }));

export async function keepUnplaced(id: string, place: object): Promise<void> {
  if (!(await preparePiiKey())) return;
  const sealedPlace = encryptField(JSON.stringify(place));
  await stored.change((all) => [
    ...all.filter((one) => one.id !== id && Date.now() - one.keptAt < LIFE_MS),
    { id, keptAt: Date.now(), sealedPlace },
  ]);
}

export async function readUnplaced<Place extends object>(): Promise<{ id: string; place: Place }[]> {
  const all = (await stored.read()).filter(({ keptAt }) => Date.now() - keptAt < LIFE_MS);
  if (all.length === 0 || !(await preparePiiKey())) return [];
  return all.flatMap(({ id, sealedPlace }) => {
    // If the phone has lost its key, these entries can't be read, but later ones can.
    const place = parseJson(decryptField(sealedPlace));
    return isRecord(place) ? [{ id, place: place as Place }] : [];
  });
}

export const dropUnplaced = (id: string): Promise<unknown> =>
  stored.change((all) => (all.some((one) => one.id === id) ? all.filter((one) => one.id !== id) : all));

export const forgetUnplaced = (): Promise<void> => stored.write([]);
