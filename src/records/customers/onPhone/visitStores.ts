import { keyValue } from '@/platform/keyValue';
import { insertRows, readInPieces, storeDatabase } from '@/core/storage/database';
import { listFamily } from '@/core/storage/listFamily';
import { textEntry } from '@/core/storage/textEntry';
import { isRecord } from '@/core/lib/json';
import { splitBySize } from '@/platform/sqlite/pieces';
import type { SqliteDatabase, SqlValue } from '@/platform/sqlite/types';
import { invalidateVisitsCache } from '@/records/base/answers/networkListCache';
import { readStoredList } from '@/records/base/fields';
import { decryptList, encryptList, fieldMemory } from '@/records/base/piiCrypto';
import type { Visit } from '@/records/base/types';

/**
 * The offline edition stores each visit twice: in its customer's own list, for the customer's screens, and as a
 * row of a table, for lists, statistics and backups. Only the row has the pictures, while the list has null for
 * them: the list is rewritten with every visit, and years of pictures don't fit into memory.
 */
const COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  customer_id: 'TEXT',
  customer_name: 'TEXT',
  visit_date: 'TEXT',
  visit_type: 'TEXT',
  content: 'TEXT',
  images: 'TEXT',
  created_by: 'TEXT',
  updated_by: 'TEXT',
  created_at: 'TEXT',
  updated_at: 'TEXT',
  status: 'TEXT',
  market_status: 'TEXT',
  next_visit_date: 'TEXT',
} as const;

export type VisitRow = Record<keyof typeof COLUMNS, string | null> & { id: string };

/** Converts a visit in either spelling to a row of the table. */
export const storedRowOf = (visit: Visit): VisitRow => ({
  id: visit.id,
  customer_id: visit.customer_id || visit.customerId || null,
  customer_name: visit.customer_name || visit.customerName || null,
  visit_date: visit.visit_date || visit.visitDate || null,
  visit_type: visit.visit_type || visit.visitType || null,
  content: visit.content || null,
  images:
    (typeof visit.images === 'string' ? visit.images : visit.images && JSON.stringify(visit.images)) || null,
  created_by: visit.created_by || '',
  updated_by: visit.updated_by || visit.created_by || '',
  created_at: visit.created_at || visit.createdAt || null,
  updated_at: visit.updated_at || visit.updatedAt || new Date().toISOString(),
  status: visit.status || null,
  market_status: visit.market_status || null,
  next_visit_date: visit.next_visit_date || visit.nextVisitDate || null,
});

const database = storeDatabase(
  'customers.db',
  {
    visits: {
      columns: COLUMNS,
      indexes: ['customer_id', 'visit_date', 'created_at'].map(
        (column) => `CREATE INDEX IF NOT EXISTS idx_visits_${column} ON visits (${column})`,
      ),
    },
  },
  { timeoutText: 'Database open timeout' },
);

/**
 * All columns but the pictures. These lie between the others in the table, so reading visits without them needs
 * an index.
 */
const SHORT = ['created_at', ...Object.keys(COLUMNS).filter((one) => !/^(images|created_at)$/.test(one))];
let indexed: SqliteDatabase | null = null;

async function openVisits(): Promise<SqliteDatabase> {
  try {
    const visits = await database.open();
    if (indexed !== visits) {
      indexed = visits;
      // Not awaited: with years of pictures, creating the index once takes too long for a list. Without it,
      // reading is only slower.
      visits
        .exec(`CREATE INDEX IF NOT EXISTS idx_visits_short ON visits (${SHORT.join(', ')})`)
        .catch((error: unknown) => console.info('[localCustomer]', error));
    }
    return visits;
  } catch (error) {
    console.error('[localCustomer] Failed to open database:', error);
    throw error;
  }
}

/**
 * Reads the visits of all or some customers, newest first. Leave the pictures out where possible, since they
 * may be many times larger than everything else.
 */
export async function readVisitRows({
  withImages,
  of,
  as = (visit) => visit,
}: {
  withImages: boolean;
  of?: readonly string[];
  /** Converts each visit as soon as it is read, before many are in memory. */
  as?: (visit: Visit) => Visit;
}): Promise<Visit[]> {
  const columns = Object.keys(COLUMNS).filter((column) => withImages || column !== 'images');
  const among = of ? 'WHERE customer_id IN (SELECT value FROM json_each(?))' : '';
  return readInPieces(
    await openVisits(),
    { columns, rest: `FROM visits ${among} ORDER BY created_at DESC` },
    of ? [JSON.stringify(of)] : [],
    (row: VisitRow) => {
      row.created_by ||= '';
      row.updated_by ||= row.created_by;
      return as(row as Visit);
    },
  );
}

/** Returns the number of pictures of each visit, without reading the pictures. */
export async function countRowImages(ids: readonly string[]): Promise<Map<string, number>> {
  const rows = await (
    await openVisits()
  ).all<{ id: string; count: number }>(
    `SELECT id, json_array_length(images) AS count FROM visits
     WHERE id IN (SELECT value FROM json_each(?)) AND json_valid(images)`,
    [JSON.stringify(ids)],
  );
  return new Map(rows.map(({ id, count }) => [id, count]));
}

/** Reads one picture of a visit; '' if there is none. */
export async function readImageAt(id: string, place: number): Promise<string> {
  const [row] = await (
    await openVisits()
  ).all<{ image: string | null }>('SELECT json_extract(images, ?) AS image FROM visits WHERE id = ?', [
    `$[${place}]`,
    id,
  ]);
  return row?.image ?? '';
}

/** Lists a visit's pictures in SQL. Text that isn't a JSON list counts as one address. */
const EACH_IMAGE = 'json_each(CASE WHEN json_valid(images) THEN images ELSE json_array(images) END)';

/** Returns the addresses of all visits' pictures in this folder. */
export async function readVisitImagesIn(folder: string): Promise<string[]> {
  const visits = await openVisits();
  const sizes = await visits.all<{ row: number; bytes: number }>(
    'SELECT rowid AS row, octet_length(images) AS bytes FROM visits',
  );
  const found: string[] = [];
  // Searching all pictures takes a while, so other queries get their turn in between.
  for (const piece of splitBySize(sizes, ({ bytes }) => bytes)) {
    const rows = await visits.all<{ address: string }>(
      `SELECT value AS address FROM visits, ${EACH_IMAGE}
       WHERE visits.rowid IN (SELECT value FROM json_each(?)) AND instr(images, ?) AND instr(value, ?)`,
      [JSON.stringify(piece.map(({ row }) => row)), folder, folder],
    );
    found.push(...rows.map(({ address }) => address));
  }
  return found;
}

/** Adds the pictures to visits. Those of a single customer may already be more than fits into memory. */
export async function addImages(visits: readonly Visit[]): Promise<Visit[]> {
  const rows = await readInPieces(
    await openVisits(),
    {
      columns: ['id', 'images'],
      rest: 'FROM visits WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id',
    },
    [JSON.stringify(visits.map(({ id }) => String(id)))],
    ({ id, images }: VisitRow) => [id, readStoredList(images) as string[] | null] as const,
  );
  const found = new Map(rows);
  return visits.map((visit) => ({ ...visit, images: found.get(String(visit.id)) ?? visit.images ?? [] }));
}

export async function findVisitRow(id: string): Promise<VisitRow | null> {
  return (await (await openVisits()).all<VisitRow>('SELECT * FROM visits WHERE id = ?', [id]))[0] ?? null;
}

/** Reads only what is needed to count a customer's visits and to find the latest. */
export async function visitDatesOf(customerId: string): Promise<Visit[]> {
  return (await openVisits()).all(
    'SELECT id, visit_date, visit_type, created_at FROM visits WHERE customer_id = ?',
    [customerId],
  );
}

async function changeRows(work: (visits: SqliteDatabase) => Promise<unknown>): Promise<void> {
  await work(await openVisits());
  invalidateVisitsCache();
}

export const replaceVisitRows = (rows: readonly VisitRow[]): Promise<void> =>
  changeRows(() => database.replaceAll('visits', rows));

export const insertVisitRow = (row: VisitRow): Promise<void> =>
  changeRows((visits) => insertRows(visits, 'visits', [row], 'INSERT OR REPLACE'));

const OVER_EARLIER = `ON CONFLICT (id) DO UPDATE SET ${Object.keys(COLUMNS)
  .map((column) =>
    column === 'images' ? 'images = ifnull(excluded.images, images)' : `${column} = excluded.${column}`,
  )
  .join(', ')}`;

/**
 * Stores all rows or none. They replace rows with the same id; a row without pictures keeps the stored ones.
 */
export const putVisitRows = (rows: readonly VisitRow[]): Promise<void> =>
  changeRows((visits) =>
    visits.transaction((runner) => insertRows(runner, 'visits', rows, 'INSERT', OVER_EARLIER)),
  );

export function patchVisitRow(id: string, patch: Partial<Record<keyof VisitRow, SqlValue>>): Promise<void> {
  const columns = Object.keys(patch).map((column) => `${column} = ?`);
  return changeRows((visits) =>
    visits.run(`UPDATE visits SET ${columns.join(', ')} WHERE id = ?`, [...Object.values(patch), id]),
  );
}

export const moveVisitRows = (fromCustomerId: string, toCustomerId: string): Promise<void> =>
  changeRows((visits) =>
    visits.run('UPDATE visits SET customer_id = ? WHERE customer_id = ?', [toCustomerId, fromCustomerId]),
  );

export const removeVisitRow = (id: string): Promise<void> =>
  changeRows((visits) => visits.run('DELETE FROM visits WHERE id = ?', [id]));

/**
 * Deletes the visits of these customers. The ids are passed as one value, because the number of parameters is
 * limited.
 */
export const removeVisitRowsOf = (customerIds: readonly string[]): Promise<void> =>
  changeRows((visits) =>
    visits.run('DELETE FROM visits WHERE customer_id IN (SELECT value FROM json_each(?))', [
      JSON.stringify(customerIds),
    ]),
  );

/** The customers' visit lists as stored, with encrypted personal fields. */
export const visitLists = listFamily<Visit>('local_visits_');

/** The entry in which an older version kept all visits. Nothing reads it. */
export const olderVisits = textEntry('local_all_visits');

/**
 * Updates only the pictures of an existing row. If it already has pictures, those of the later change are kept.
 */
const IMAGES_ALONE = `ON CONFLICT (id) DO UPDATE SET images = excluded.images
  WHERE ifnull(images, '') IN ('', '[]')
    OR images <> excluded.images AND ifnull(updated_at, '') <= excluded.updated_at`;

export const hasImages = (visit: unknown): visit is Visit =>
  isRecord(visit) && visit.id != null && !!readStoredList(visit.images)?.length;

/** Returns a visit as its customer's list stores it, without pictures. */
const asListed = (visit: Visit): Visit => (hasImages(visit) ? { ...visit, images: null } : visit);

/**
 * Moves pictures from a list to the table. Earlier versions wrote them to both, and sometimes only to the list.
 */
async function handImagesOver(customerId: string, list: Visit[]): Promise<Visit[]> {
  if (!list.some(hasImages)) return list;
  const visits = await openVisits();
  for (const visit of list.filter(hasImages)) {
    const row = storedRowOf({ customerId, ...visit });
    await insertRows(visits, 'visits', [row], 'INSERT', IMAGES_ALONE);
  }
  invalidateVisitsCache();
  return list.map(asListed);
}

/** Reads a customer's visits without their pictures. `addImages` adds these. */
export async function readVisitList(customerId: string): Promise<Visit[]> {
  const list = await visitLists.of(customerId).change(
    (stored) => handImagesOver(customerId, stored).catch(() => stored),
    // Even if the phone is full, the visits can be shown.
    (key, text) => keyValue.set(key, text).catch(() => undefined),
  );
  return decryptList(list);
}

/**
 * Changes a customer's visit list. Pictures aren't stored, as they belong in the table. Returns a function that
 * undoes the change.
 */
export async function changeVisitList(
  customerId: string,
  work: (list: Visit[]) => Visit[],
): Promise<() => Promise<void>> {
  const entry = visitLists.of(customerId);
  const memory = fieldMemory();
  let stored: Visit[] = [];
  await entry.change(async (list) => {
    stored = await handImagesOver(customerId, list);
    const before = await decryptList(stored, memory);
    const after = work(before);
    return after === before ? stored : encryptList(after.map(asListed), memory);
  });
  invalidateVisitsCache();
  return () => entry.write(stored);
}

export async function removeVisitListsOf(customerIds: readonly string[]): Promise<void> {
  await visitLists.remove(customerIds);
  invalidateVisitsCache();
}

/** Removes the visit lists of all customers, and that of an older version. */
export async function removeAllVisitLists(): Promise<void> {
  await visitLists.removeAll();
  await olderVisits.remove();
  invalidateVisitsCache();
}
