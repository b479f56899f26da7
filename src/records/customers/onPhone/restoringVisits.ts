import { grouped } from '@/core/lib/groups';
import { isRecord } from '@/core/lib/json';
import { getAppMode } from '@/core/session/connectionMode';
import { splitBySize } from '@/platform/sqlite/pieces';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import { hasValue, readStoredList } from '@/records/base/fields';
import { decryptList, encryptList } from '@/records/base/piiCrypto';
import { timeOf } from '@/records/base/times';
import type { Customer, Visit } from '@/records/base/types';

import { latestVisitTime } from '../visitRules/visitTime';
import { withMarks, withoutMarks } from './markedPictures';
import { changeLocalCustomers, readLocalCustomersRaw } from './storedList';
import { noteFinished, unfinishedVisits } from './unfinishedVisits';
import { visitCountsOf, inTurnOfAll } from './visits';
import {
  changeVisitList,
  hasImages,
  putVisitRows,
  readVisitList,
  readVisitRows,
  removeVisitListsOf,
  removeVisitRowsOf,
  replaceVisitRows,
  storedRowOf,
  visitLists,
  type VisitRow,
} from './visitStores';

/**
 * Restores visits from backups, which contain the rows of the visit table and the place of each visit. The
 * customers' screens read the customers' own lists, so these have to be updated as well.
 */

/** Where a visit took place. The table has no columns for this. */
type Place = Pick<Visit, 'id' | 'latitude' | 'longitude' | 'address'>;

const placesOf = (visits: readonly Visit[]): Place[] =>
  visits.flatMap(({ id, latitude, longitude, address }) => {
    const given = Object.entries({ latitude, longitude, address }).filter(([, value]) => hasValue(value));
    return given.length > 0 ? { id, ...Object.fromEntries(given) } : [];
  });

const byId = (places: readonly Place[]) => new Map(places.map((place) => [String(place.id), place]));

async function withPlaces(rows: readonly Visit[]): Promise<Visit[]> {
  const owners = new Set(rows.flatMap(({ customer_id }) => customer_id || []));
  const found: Place[] = [];
  // One by one, because the pictures in them don't fit into memory.
  await visitLists.each([...owners], { isStrict: false }, (_, list) =>
    found.push(...placesOf(list.filter(isRecord))),
  );
  const places = byId(await decryptList(found));
  return rows.map((row) => ({ ...places.get(String(row.id)), ...row }));
}

/**
 * Moves pictures into the table that are only in a customer's list. They are from an earlier version, and stay
 * there until the customer is opened.
 */
async function completeTable(): Promise<void> {
  const customers = await readLocalCustomersRaw().catch(() => []);
  const older: string[] = [];
  await visitLists.each(
    customers.map(({ id }) => id),
    { isStrict: false },
    (id, list) => void (list.some(hasImages) && older.push(id)),
  );
  for (const id of older) await readVisitList(id);
}

/** Reads the phone's visit table, in either edition. Fails if it can't be read. */
export async function readVisitsOnPhone(as?: (visit: Visit) => Visit): Promise<Visit[]> {
  await completeTable();
  return withPlaces(await readVisitRows({ withImages: true, as }));
}

/** Works like `readVisitsOnPhone`, with marks in place of the pictures. */
export const readMarkedVisitsOnPhone = (): Promise<Visit[]> => readVisitsOnPhone(withMarks);

/** Converts a restored row to an entry of its customer's list. What only the list stores is kept. */
function entryFrom(row: VisitRow, known: Partial<Visit> = {}): Visit {
  const { customer_id, visit_date, visit_type, next_visit_date, created_at, updated_at, ...own } = known;
  return {
    ...own,
    id: row.id,
    customerId: String(row.customer_id),
    visitDate: row.visit_date,
    visitType: row.visit_type,
    content: row.content,
    images: null,
    status: row.status,
    market_status: row.market_status,
    nextVisitDate: row.next_visit_date,
    created_by: row.created_by,
    updated_by: row.updated_by,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

/**
 * Reads the entries of these customers' lists, by visit id. Pictures and content are left out: they take much
 * memory, and the rows have them.
 */
async function readKnown(owners: readonly string[], isStrict: boolean): Promise<Map<string, Partial<Visit>>> {
  const known = new Map<string, Partial<Visit>>();
  await visitLists.each(owners, { isStrict }, (_, list) => {
    for (const { images, content, ...entry } of list.filter(isRecord)) known.set(String(entry.id), entry);
  });
  return known;
}

const CUSTOMERS_AT_ONCE = 100;

/**
 * Returns a function that stores these visits in the table and in their customers' lists. Fails if a list that
 * gets visits can't be read. `before` has the visits already in the table, since one may have belonged to
 * another customer. Without it, the given visits replace all others.
 */
export async function prepareRestoredVisits(
  visits: readonly Visit[],
  before?: readonly Pick<Visit, 'id' | 'customer_id'>[],
): Promise<() => Promise<void>> {
  const rows = new Map<string, VisitRow>();
  // A mark must never be stored: the picture that it stands for would be lost.
  for (const visit of visits) rows.set(String(visit.id), storedRowOf(await withoutMarks(visit)));
  const places = byId(await encryptList(placesOf(visits)));
  const isAdding = before !== undefined;

  const earlier = before?.filter(({ id }) => rows.has(id)) ?? [];
  const owned = new Map(
    [...rows.values(), ...earlier].flatMap(({ customer_id }) =>
      customer_id ? [[String(customer_id), [] as VisitRow[]]] : [],
    ),
  );
  // The table is read newest first, while lists grow at the end.
  for (const row of [...rows.values()].reverse()) owned.get(String(row.customer_id))?.push(row);
  const owners = [...owned.keys()];
  const lettersOf = (owner: string) =>
    owned.get(owner)!.reduce((sum, { images }) => sum + (images?.length ?? 0), 0);
  if (isAdding) await readKnown(owners, true);

  return async () => {
    // Reads the visits again, since one may have been added in the meantime.
    const known = await readKnown(owners, isAdding);
    const stays = (entry: Visit) => isAdding && isRecord(entry) && !rows.has(String(entry.id));
    for (const piece of splitBySize(owners, lettersOf, CUSTOMERS_AT_ONCE)) {
      const lists = await visitLists.read(piece, { isStrict: isAdding });
      for (const [owner, list] of lists) {
        const restored = owned
          .get(owner)!
          .map((row) => entryFrom(row, { ...known.get(row.id), ...places.get(row.id) }));
        lists.set(owner, [...list.filter(stays), ...restored]);
      }
      await visitLists.write(lists);
    }
    if (!isAdding) await visitLists.removeAll({ but: owned });
    invalidateVisitsCache();
    // The table is written last: if the import runs again, it shows what remains to be done.
    await (isAdding ? putVisitRows : replaceVisitRows)([...rows.values()]);
  };
}

/** Counts each customer's visits again, since a restored record may have the counts of another phone. */
export async function countVisitsAgain(): Promise<void> {
  const rows = await readVisitRows({ withImages: false });
  const visits = grouped(rows, ({ customer_id }) => String(customer_id));
  const counted = (customer: Customer): Customer => {
    const own = visits.get(customer.id) ?? [];
    const counts = visitCountsOf(customer, own);
    // Imports may set the date of the last visit without adding a visit.
    const hasCounted = own.length > 0 || Object.keys(counts).some((name) => customer[name]);
    const now = { ...customer, ...counts, ...(hasCounted && { last_visit_at: latestVisitTime(own) }) };
    return JSON.stringify(now) === JSON.stringify(customer) ? customer : now;
  };
  await changeLocalCustomers((list) => {
    const next = list.map(counted);
    return next.some((customer, index) => customer !== list[index]) ? next : list;
  });
}

async function finish(ids: readonly string[]): Promise<void> {
  const customers = new Set((await readLocalCustomersRaw()).map(({ id }) => id));
  const gone = ids.filter((id) => !customers.has(id));
  await removeVisitListsOf(gone);
  await removeVisitRowsOf(gone);

  const before = await readVisitRows({ withImages: false });
  const rows = new Map(before.map((row) => [row.id, row]));
  const isWhole = ({ id, images }: Visit) => images !== null || rows.has(id);
  const lists = new Map<string, Visit[]>();
  for (const id of ids.filter((id) => customers.has(id))) {
    // The app ended before the pictures of a new visit were stored. The user was never told that it was saved,
    // so it is removed.
    await changeVisitList(id, (list) => (list.slice(-1).every(isWhole) ? list : list.slice(0, -1)));
    lists.set(id, (await readVisitList(id)).filter(isWhole));
  }
  const found = new Map(
    before.filter(({ customer_id }) => lists.has(String(customer_id))).map((row) => [row.id, row]),
  );
  const listed = [...lists].flatMap(([customer_id, list]) =>
    list.map((entry): Visit => {
      const row = rows.get(entry.id);
      const isAhead = !row || timeOf(entry.updatedAt) > timeOf(row.updated_at);
      const latest = isAhead ? { ...row, ...entry } : row;
      // The pictures are in the row. Writing null keeps them.
      const images = readStoredList(entry.images)?.length ? entry.images : null;
      return { ...latest, images, customer_id };
    }),
  );
  for (const entry of listed) found.set(entry.id, entry);
  await (
    await prepareRestoredVisits([...found.values()], [...before, ...listed])
  )();
  await countVisitsAgain();
  await noteFinished(ids);
}

/**
 * Completes changes of visits that the end of the app has interrupted. Runs at each start of the offline
 * edition. In doubt, a visit is kept.
 */
export async function completeInterruptedVisits(): Promise<void> {
  const ids = (await unfinishedVisits.read()).filter(Boolean);
  // The user may already be saving another visit.
  if (ids.length > 0 && (await getAppMode()) === 'offline') await inTurnOfAll(ids, () => finish(ids));
}
