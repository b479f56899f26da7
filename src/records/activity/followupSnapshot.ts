import { toLocalDateKey } from '@/core/lib/dateKeys';
import { type Fields, firstNonNull, trimmedText } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import { BOUND_PHOTO_NOTE, STATUS_ENTRY } from '@/records/customers';

/** Summary of a customer's follow-ups for a map card. */
export interface LastFollowup {
  /** Day of the latest one, in the phone's time zone. */
  date: string;
  /** Latest note, not counting recorded changes of status and tags. */
  note: string;
  status: string;
}

/** The summaries by customer id. */
export type LastFollowupSnapshot = Record<string, LastFollowup>;

/** Follow-ups by store. Of two equally recent ones, the one from the store listed first counts as newer. */
export interface FollowupSources {
  cachedFollowups: readonly Fields[];
  followupRows: readonly Fields[];
  visits: readonly Fields[];
}

interface Entry {
  customerId: string;
  day: string;
  /** When it was recorded, to order the entries of one day. */
  recordedAt: number;
  note: string;
  status: string;
}

/** The names of the fields in each store. */
interface Names {
  customerId: string[];
  time: string[];
  recorded: string[];
  note: string[];
  status: string[];
  type?: string[];
}

const CACHED_FOLLOWUP: Names = {
  customerId: ['customer_id', 'customerId'],
  time: ['created_at', 'updated_at'],
  recorded: ['created_at'],
  note: ['content', 'notes'],
  status: ['customer_status', 'customerStatus'],
  type: ['type', 'followup_type'],
};

const FOLLOWUP_ROW: Names = {
  ...CACHED_FOLLOWUP,
  time: ['contact_time', 'created_at'],
  type: ['followup_type', 'contact_type'],
};

const VISIT: Names = {
  customerId: ['customerId', 'customer_id', 'customer_local_id'],
  time: ['visitDate', 'visit_date', 'created_at', 'createdAt'],
  recorded: ['created_at', 'createdAt'],
  note: ['notes', 'content', 'remark'],
  status: ['status', 'customer_status'],
  type: ['visitType', 'visit_type'],
};

/** Text of a status change, for records without a status field. */
const STATUS_NOTE = /^客户状态[^\S\r\n]*[:：][^\S\r\n]*(?:.+→[^\S\r\n]*)?(.+)$/;

/** Types of entries whose text is written by the app. */
const UNWRITTEN_TYPES = [STATUS_ENTRY, '标签'];

function readEntry(record: Fields, names: Names): Entry | null {
  const text = (sources: string[]) => trimmedText(firstNonNull(record, ...sources));
  const customerId = text(names.customerId);
  if (!customerId || record._deleted) return null;

  const recorded = timeOf(firstNonNull(record, ...names.recorded));
  const time = timeOf(firstNonNull(record, ...names.time));
  const day = toLocalDateKey(time) || toLocalDateKey(recorded);
  if (!day) return null;

  const type = names.type ? text(names.type) : '';
  const note = text(names.note);
  const noted = type === STATUS_ENTRY ? STATUS_NOTE.exec(note)?.[1] : undefined;
  return {
    customerId,
    day,
    recordedAt: Number.isNaN(recorded) ? time : recorded,
    note: UNWRITTEN_TYPES.includes(type) || note === BOUND_PHOTO_NOTE ? '' : note,
    status: text(names.status) || trimmedText(noted),
  };
}

const isNewer = (entry: Entry, other: Entry | undefined): boolean =>
  !other || entry.day > other.day || (entry.day === other.day && entry.recordedAt > other.recordedAt);

/** Returns each customer's latest day, note and status, which may come from different entries. */
export function condenseFollowups(sources: FollowupSources): LastFollowupSnapshot {
  const latest = new Map<string, { entry: Entry; noted?: Entry; rated?: Entry }>();
  const gather = (records: readonly Fields[], names: Names) => {
    for (const record of records) {
      const entry = readEntry(record, names);
      if (!entry) continue;
      const known = latest.get(entry.customerId) ?? { entry };
      if (isNewer(entry, known.entry)) known.entry = entry;
      if (entry.note && isNewer(entry, known.noted)) known.noted = entry;
      if (entry.status && isNewer(entry, known.rated)) known.rated = entry;
      latest.set(entry.customerId, known);
    }
  };
  gather(sources.cachedFollowups, CACHED_FOLLOWUP);
  gather(sources.followupRows, FOLLOWUP_ROW);
  gather(sources.visits, VISIT);

  return Object.fromEntries(
    [...latest].map(([customerId, { entry, noted, rated }]) => [
      customerId,
      { date: entry.day, note: noted?.note ?? '', status: rated?.status ?? '' },
    ]),
  );
}
