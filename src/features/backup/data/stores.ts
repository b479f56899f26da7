import { isRecord } from '@/core/lib/json';
import { mergeLocalMessages, readLocalMessages, saveLocalMessages } from '@/features/reminders';
import type { Fields } from '@/records/base/fields';
import {
  addListedLines,
  changeLocalCustomers,
  forgetListedLines,
  prepareRestoredVisits,
  readListedLines,
  readLocalCustomersRaw,
  readMarkedVisitsOnPhone,
  readVisitsWithMarks,
  readVisitsWithPlaces,
  saveLocalCustomers,
} from '@/records/customers';
import {
  getDeletedFuelRecords,
  readFuelDrivers,
  readFuelRecords,
  saveDeletedFuelRecords,
  saveFuelDrivers,
  saveFuelRecords,
} from '@/records/driving';
import { readFileLists, replaceFileLists, writeFileLists } from '@/records/files/fileLists';
import {
  addLocalOutcallCustomers,
  changeCachedFollowups,
  getAllOutcallFollowups,
  readCachedFollowups,
  readLocalAppointments,
  readLocalOutcallCustomers,
  saveCachedFollowups,
  saveLocalAppointments,
  saveLocalOutcallCustomers,
  saveOutcallFollowups,
} from '@/records/leads';
import {
  changePhotoRecords,
  readPhotoListing,
  readPhotoRecordsOnPhone,
  savePhotoRecords,
} from '@/records/photos';
import { addRestoredReminders, readReminders, saveReminders } from '@/records/reminders';
import { readCustomers } from '@/records/upkeep/dataCopy';
import { getDeletedRecords, getDrivingRecords, saveDrivingRecords } from '@/records/upkeep/drivingRecords';
import { readLocalBills, saveLocalBills } from '@/records/upkeep/localBills';

import type { Lists, Member } from './backupData';
import {
  addingNewFiles,
  addingNewLines,
  filledMessage,
  filledPhoto,
  incomingWins,
  newerWins,
  type Outcome,
  type Rule,
  storedWins,
} from './rules';

type Write = () => Promise<void>;

/** The change that an import makes to a store. */
export interface Change extends Pick<Outcome, 'list' | 'taken'> {
  /** The list that records are added to; undefined when it is replaced. */
  before?: readonly Fields[];
  /** Applies the change to the present list, which the user may have changed since the import began. */
  applyTo(list: readonly Fields[]): readonly Fields[];
  /** Reads the list again and applies the change to it. */
  afresh(): Promise<Pick<Outcome, 'list' | 'taken'>>;
  isNetwork: boolean;
}

/** One store as backups see it. Each has its own type of record; here they are all plain fields. */
interface Store {
  /** Name for the user. */
  label: string;
  /**
   * Reads the records of the edition, or throws. `earlier` has the lists of the backup that were read before.
   * `onCut` is called if only the newest records are available.
   */
  read(earlier: Lists, onCut?: () => void): Promise<readonly unknown[]>;
  /** Works like `read`, but for a file that is written with `withMarkedPictures`. */
  readMarked?(): Promise<readonly unknown[]>;
  /** Reads the list that an import adds to, if `read` returns something else. */
  readOwn?(incoming: readonly Fields[]): Promise<readonly unknown[]>;
  /** How long a snapshot waits for this store, in milliseconds. */
  limitMs?: number;
  /** Replaces the list. An import can't write a store that has neither `save` nor `prepare`. */
  save?(list: never): Promise<void>;
  /** Used instead of `save`: reads what else is needed, and returns the function that writes. */
  prepare?(change: Change): Promise<Write> | Write;
  /** Rule for merging. Without it, the store can only be overwritten. */
  merge?: Rule;
  /** Rule for adding records, if it isn't just to add those with new ids. */
  append?: Rule;
  /** For tables, which have one row per id: the columns for plain values. "!" marks those that are required. */
  columns?: string;
  /** In the network edition its save does nothing. */
  isOfflineOnly?: boolean;
}

const TABLE_MS = 5000;
export const LIST_MS = 8000;

const newerByCreation = newerWins((record) => record.created_at);

export const STORES: Readonly<Record<Member, Store>> = {
  customers: {
    label: '客户',
    read: readCustomers,
    readOwn: readLocalCustomersRaw,
    // Drafts have no other time of change.
    merge: newerWins(({ lastSavedAt }) => lastSavedAt),
    prepare: ({ before, list, applyTo }) =>
      before
        ? () => changeLocalCustomers((present) => applyTo(present) as never)
        : () => saveLocalCustomers(list as never),
  },
  visits: {
    label: '拜访记录',
    read: readVisitsWithPlaces,
    readMarked: readVisitsWithMarks,
    readOwn: readMarkedVisitsOnPhone,
    merge: newerByCreation,
    columns: `customer_id customerId customer_name customerName visit_date visitDate visit_type visitType content status
      market_status next_visit_date nextVisitDate created_by updated_by created_at createdAt updated_at updatedAt
      latitude longitude address`,
    prepare: ({ before, taken }) => prepareRestoredVisits(taken as never, before as never),
  },
  outcallCustomers: {
    label: '线索客户',
    read: readLocalOutcallCustomers,
    limitMs: TABLE_MS,
    merge: newerWins(),
    columns: '',
    prepare: ({ isNetwork, before, list, taken }) =>
      isNetwork || before ? () => addLocalOutcallCustomers(taken) : () => saveLocalOutcallCustomers(list),
  },
  outcallFollowups: {
    label: '线索通话记录',
    read: getAllOutcallFollowups,
    limitMs: TABLE_MS,
    save: saveOutcallFollowups,
    merge: newerByCreation,
    columns: `customer_id! contact_type! contact_time! followup_type contact_status content notes next_action
      next_contact_time created_at created_by`,
  },
  fuelRecords: {
    label: '油费记录',
    read: readFuelRecords,
    limitMs: TABLE_MS,
    save: saveFuelRecords,
    merge: newerByCreation,
    columns: `record_date! driver_id! mileage! driver_name note photo_uri photo_local_uri fuel_cost per_person_cost
      destination created_at created_by updated_at updated_by`,
    isOfflineOnly: true,
  },
  fuelDrivers: {
    label: '司机',
    read: readFuelDrivers,
    limitMs: TABLE_MS,
    save: saveFuelDrivers,
    merge: newerByCreation,
    columns: 'name!',
    isOfflineOnly: true,
  },
  fuelDeletedRecords: {
    label: '已删除的油费记录',
    read: getDeletedFuelRecords,
    save: saveDeletedFuelRecords,
    columns: 'deleted_at deleted_by',
    isOfflineOnly: true,
  },
  reminders: {
    label: '提醒',
    read: readReminders,
    limitMs: TABLE_MS,
    prepare:
      ({ before, list, afresh }) =>
      async () =>
        before ? addRestoredReminders((await afresh()).taken as never) : saveReminders(list as never),
    merge: newerByCreation,
    columns: `reminder_time! appointment_date! appointment_time! content! created_at! customer_id customer_name
      contact_name phone address note status effective_status updated_at created_by field_times`,
    isOfflineOnly: true,
  },
  drivingRecords: {
    label: '行车记录',
    read: getDrivingRecords,
    limitMs: TABLE_MS,
    save: saveDrivingRecords,
    merge: newerWins((record) => record.date || 0),
    columns: `start_time! end_time distance duration purpose status start_latitude start_longitude photo_uri created_at
      created_by updated_at updated_by`,
  },
  deletedDrivingRecords: { label: '已删除的行车记录', read: getDeletedRecords },
  photoRecords: {
    label: '拍照记录',
    async read(_, onCut) {
      const { records, isCut } = await readPhotoListing();
      if (isCut) onCut?.();
      return records;
    },
    readOwn: readPhotoRecordsOnPhone,
    limitMs: LIST_MS,
    prepare:
      ({ before, list, applyTo }) =>
      () =>
        before ? changePhotoRecords(applyTo as never) : savePhotoRecords(list as never),
    merge: storedWins(filledPhoto),
  },
  bills: {
    label: '账单',
    read: readLocalBills,
    limitMs: LIST_MS,
    save: saveLocalBills,
    merge: incomingWins,
  },
  messages: {
    label: '消息',
    read: readLocalMessages,
    limitMs: LIST_MS,
    prepare:
      ({ before, list, applyTo }) =>
      () =>
        before ? mergeLocalMessages(applyTo as never) : saveLocalMessages(list as never),
    merge: storedWins(filledMessage),
  },
  leadFollowups: {
    label: '线索跟进记录',
    read: readCachedFollowups,
    limitMs: LIST_MS,
    prepare:
      ({ before, list, applyTo }) =>
      () =>
        before ? changeCachedFollowups(applyTo as never) : saveCachedFollowups(list as never),
    merge: newerByCreation,
  },
  appointments: {
    label: '线索预约',
    read: readLocalAppointments,
    limitMs: LIST_MS,
    save: saveLocalAppointments,
    merge: newerByCreation,
  },
  /**
   * Rows of imported lists. Without them, importing a list again on a new phone would duplicate customers
   * that were corrected.
   */
  listedLines: {
    label: '导入名单的记录',
    read: readListedLines,
    merge: addingNewLines,
    append: addingNewLines,
    prepare:
      ({ before, taken }) =>
      async () => {
        if (!before) await forgetListedLines();
        await addListedLines((known) => addingNewLines(known as never, taken).taken as never);
      },
    isOfflineOnly: true,
  },
  customerFiles: {
    label: '电费账单和合同',
    read: ({ customers }) => readFileLists(isAmong(customers, 'id')),
    readOwn: (incoming) => readFileLists(isAmong(incoming, 'customerId')),
    limitMs: LIST_MS,
    merge: addingNewFiles,
    append: addingNewFiles,
    prepare:
      ({ before, afresh }) =>
      async () =>
        (before ? writeFileLists : replaceFileLists)((await afresh()).taken as never),
  },
};

export const MEMBERS = Object.keys(STORES) as Member[];

function isAmong(records: Lists[Member], field: string): (customerId: string) => boolean {
  const ids = new Set(records?.map((record) => String(record[field])));
  return (id) => ids.has(id);
}

/** Returns the records of a list; a damaged one may hold other things. */
export const recordsIn = (list: readonly unknown[]): Fields[] => list.filter(isRecord);
