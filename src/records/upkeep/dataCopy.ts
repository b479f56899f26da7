import { NoAnswerError } from '@/core/backend/apiClient';
import { getAppMode } from '@/core/session/connectionMode';
import { type Fields, firstTruthy } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { stampOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { readLocalCustomersRaw, saveLocalCustomers, storedCustomers } from '@/records/customers';
import { type FuelRecord, readFuelRecords, saveFuelRecords } from '@/records/driving';
import { readLocalOutcallCustomers, saveLocalOutcallCustomers } from '@/records/leads';
import { readReminders, type Reminder, saveReminders } from '@/records/reminders';

/**
 * Copies chosen kinds of records into one plain object, and back to the phone. Offered to features; none
 * calls it.
 */
interface Lists {
  customers: Customer[];
  /** Telephone leads. */
  outcall: Lead[];
  reminders: Reminder[];
  /** Driving costs. */
  fuel: FuelRecord[];
}

type DataKind = keyof Lists;

interface DataCopy extends Partial<Lists> {
  version: string;
  /** ISO time. */
  exportTime: string;
}

/**
 * Reads all customers of the edition, including unfinished changes. Fails if the phone's storage or the backend
 * can't be read.
 */
export async function readCustomers(): Promise<Customer[]> {
  if ((await getAppMode()) === 'offline') return readLocalCustomersRaw();
  const { customers, isWhole } = await storedCustomers.readCustomerList(undefined, {
    waits: true,
    unfinishedChanges: true,
  });
  if (!isWhole) throw new NoAnswerError();
  return customers;
}

/** `read` fails if the records can't be read, so that they aren't mistaken for an empty list. */
const STORES: {
  [Kind in DataKind]: { read(): Promise<Lists[Kind]>; save(list: Lists[Kind]): Promise<void> };
} = {
  customers: { read: readCustomers, save: saveLocalCustomers },
  outcall: { read: readLocalOutcallCustomers, save: saveLocalOutcallCustomers },
  reminders: { read: readReminders, save: saveReminders },
  fuel: { read: readFuelRecords, save: saveFuelRecords },
};
const KINDS = Object.keys(STORES) as DataKind[];

/** Copies the chosen kinds of records from the present edition. */
export async function exportData(wanted: readonly (DataKind | 'all')[]): Promise<DataCopy> {
  const copy: DataCopy = { version: '2.0.0', exportTime: new Date().toISOString() };
  for (const kind of KINDS) {
    if (wanted.includes('all') || wanted.includes(kind)) {
      Object.assign(copy, { [kind]: await STORES[kind].read() });
    }
  }
  return copy;
}

/** Copies the customers, leads and reminders that this person has created. */
export async function filterDataByCreator(name: string): Promise<DataCopy> {
  const copy = await exportData(['customers', 'outcall', 'reminders']);
  const isTheirs = ({ created_by }: { created_by?: unknown }) => created_by === name;
  return {
    ...copy,
    customers: copy.customers?.filter(isTheirs),
    outcall: copy.outcall?.filter(isTheirs),
    reminders: copy.reminders?.filter(isTheirs),
  };
}

const changedAt = (record: Fields): number =>
  stampOf(firstTruthy(record, 'updated_at', 'updatedAt', 'created_at', 'createdAt'));

type Outcome = 'added' | 'updated' | 'unchanged' | 'skipped';
type ImportCounts = Record<Outcome, number>;

/**
 * Decides about an imported record. Of two records with the same id, the newer one is kept. With "append",
 * records are only added.
 */
function outcomeOf(record: Fields, present: Fields | undefined, mode?: string): Outcome {
  if (!record.id) return 'skipped';
  if (!present) return 'added';
  if (mode === 'append') return 'skipped';
  return changedAt(record) > changedAt(present) ? 'updated' : 'unchanged';
}

async function importList(kind: DataKind, incoming: readonly Fields[], mode?: string): Promise<ImportCounts> {
  const counts: ImportCounts = { added: 0, updated: 0, unchanged: 0, skipped: 0 };
  const { read, save } = STORES[kind] as { read(): Promise<Fields[]>; save(list: Fields[]): Promise<void> };
  const local = mode === 'overwrite' ? [] : await read();
  const records = new Map(local.map((record) => [String(record.id), record]));
  for (const record of incoming) {
    const id = String(record.id);
    const outcome = outcomeOf(record, records.get(id), mode);
    if (outcome === 'added' || outcome === 'updated') records.set(id, record);
    counts[outcome]++;
  }
  await save([...records.values()]);
  return counts;
}

/**
 * Imports a copy into the phone's lists. "overwrite" replaces each list that the copy has, "append" only adds
 * records, anything else merges them. In the network edition all records are skipped, since they aren't stored
 * on the phone.
 */
export async function importData(
  copy: Partial<DataCopy>,
  mode?: string,
): Promise<Partial<Record<DataKind, ImportCounts>>> {
  const isHere = (await getAppMode()) === 'offline';
  const result: Partial<Record<DataKind, ImportCounts>> = {};
  for (const kind of KINDS) {
    const incoming: unknown = copy[kind];
    if (!Array.isArray(incoming)) continue;
    result[kind] = isHere
      ? await importList(kind, incoming as Fields[], mode)
      : { added: 0, updated: 0, unchanged: 0, skipped: incoming.length };
  }
  return result;
}
