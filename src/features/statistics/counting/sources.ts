import { sharedRun } from '@/core/lib/async';
import { memoizeLast } from '@/core/lib/memoizeLast';
import { getAppMode } from '@/core/session/connectionMode';
import { type Fields, firstText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { netListCacheEpoch } from '@/records/base/answers/networkListCache';
import type { Customer, Visit } from '@/records/base/types';
import { readAllVisitsCached, readKnownVisits, type VisitView, visitView } from '@/records/customers';
import { consumeOutcallDirty, readLeadList } from '@/records/leads';
import { describePeople } from '@/records/people/describePeople';
import type { PeopleShown } from '@/records/people/peopleShown';
import { readRemindersOf, type Reminder } from '@/records/reminders';

import {
  type CountedCustomers,
  readCountedCustomers,
  readCountedOutlines,
  readLegacyCustomers,
  uniqueById,
} from './customers';

interface CountedVisits {
  visits: readonly Visit[];
  /** False when the backend didn't answer and these are the visits read last. */
  isWhole: boolean;
}

interface CountedLeads {
  leads: readonly Lead[];
  isWhole: boolean;
}

/**
 * Reads all visits, or those read last when the backend doesn't answer. Throws when there are none of these
 * either: an empty list would look like a day without visits.
 */
export async function readCountedVisits(): Promise<CountedVisits> {
  try {
    return { visits: await readAllVisitsCached(), isWhole: true };
  } catch (error) {
    const visits = (await getAppMode()) === 'offline' ? null : await readKnownVisits();
    if (!visits) throw error;
    return { visits, isWhole: false };
  }
}

async function readCountedLeads({ waits = true } = {}): Promise<CountedLeads> {
  const { leads, isWhole } = await readLeadList({}, { counts: true, waits });
  return { leads: uniqueById(leads), isWhole };
}

/** Records that the tab's loads, exports and shares have in common until the next full load. */
export class RecordCache {
  private customerRun: Promise<CountedCustomers> | null = null;
  private leadRun: Promise<CountedLeads> | null = null;
  private visitRun: { epoch: number; visits: Promise<CountedVisits> } | null = null;

  /**
   * These remember their last result, so that choosing another period doesn't convert the same records again.
   */
  readonly viewsOf = memoizeLast((visits: readonly Visit[]) => visits.map(visitView));
  readonly legacyCustomers = memoizeLast(readLegacyCustomers);

  /**
   * Cached records, for while the backend doesn't answer. Without any, these return null or wait for the
   * backend.
   */
  readonly cached = {
    customers: sharedRun(() => readCountedCustomers({ waits: false })),
    leads: sharedRun(() => readCountedLeads({ waits: false })),
    visits: sharedRun(async () => {
      const visits = await readKnownVisits();
      return visits && { visits, isWhole: false };
    }),
    reminders: async (status?: string) => this.knownReminders.get(status) ?? null,
  };

  /** `knownReminders` are those read last, which are still shown without network. */
  constructor(private readonly knownReminders = new Map<string | undefined, readonly Reminder[]>()) {}

  /** Returns a cache for the next full load, which keeps only the known reminders. */
  renewed(): RecordCache {
    return new RecordCache(this.knownReminders);
  }

  /** Reads the customers once. A failed or incomplete answer isn't cached: the next load asks again. */
  customers(): Promise<CountedCustomers> {
    if (this.customerRun) return this.customerRun;
    const run = (this.customerRun = readCountedCustomers());
    const drop = () => void (this.customerRun === run && (this.customerRun = null));
    run.then(({ isWhole }) => isWhole || drop(), drop);
    return run;
  }

  /**
   * Reads the visits. Offline they are cached until the next save; in the network edition only simultaneous
   * calls share a request.
   */
  visits(isNetwork: boolean): Promise<CountedVisits> {
    const epoch = netListCacheEpoch();
    if (this.visitRun?.epoch === epoch) return this.visitRun.visits;
    const visits = readCountedVisits();
    const run = (this.visitRun = { epoch, visits });
    const drop = () => void (this.visitRun === run && (this.visitRun = null));
    visits.then(() => isNetwork && drop(), drop);
    return visits;
  }

  /** Reads the leads, cached for as long as visits are. */
  leads(isNetwork: boolean): Promise<CountedLeads> {
    if (!consumeOutcallDirty(this) && this.leadRun) return this.leadRun;
    const run = (this.leadRun = readCountedLeads());
    const drop = () => void (this.leadRun === run && (this.leadRun = null));
    run.then(({ isWhole }) => (isWhole && !isNetwork) || drop(), drop);
    return run;
  }

  async reminders(status?: string): Promise<readonly Reminder[]> {
    try {
      this.knownReminders.set(status, await readRemindersOf(status));
    } catch (error) {
      console.warn('Failed to fetch reminders:', error);
    }
    return this.knownReminders.get(status) ?? [];
  }
}

export type Records = Pick<
  RecordCache,
  'customers' | 'visits' | 'leads' | 'reminders' | 'viewsOf' | 'legacyCustomers'
>;

/** Records of the people selected with the people button. */
export class Sources {
  constructor(
    private readonly cache: Records,
    private readonly people: PeopleShown,
  ) {}

  private get isNetwork(): boolean {
    return this.people.people.me.isNetwork;
  }

  /** Returns the names of these people for shared texts; empty when it is only the user. */
  readonly describePeople = (): Promise<string> => describePeople(this.people);

  private readonly ofShownOwners = <Item extends object>(records: readonly Item[], people = this.people) =>
    people.isEverybody ? records : records.filter((record) => people.isOwnerShown(record));

  /** Reads these people's customers. `all` also contains those that an older version stored separately. */
  async customers(people = this.people): Promise<CountedCustomers & { all: readonly Customer[] }> {
    const { customers: found, isWhole } = await this.cache.customers();
    const customers = this.ofShownOwners(found, people);
    const legacy = this.ofShownOwners(await this.cache.legacyCustomers(found), people);
    return { customers, all: legacy.length > 0 ? [...customers, ...legacy] : customers, isWhole };
  }

  /**
   * Returns the customers for spreadsheets, which cover the whole group or team even if single people are
   * picked.
   */
  readonly customersToExport = () => this.customers(this.people.withoutPicks());

  /** Reads the customers for figures that need no personal data. */
  async customerOutlines(): Promise<CountedCustomers> {
    const outlines = await readCountedOutlines();
    return outlines ? { ...outlines, customers: this.ofShownOwners(outlines.customers) } : this.customers();
  }

  /** Includes other people's customers, since the user may have visited a colleague's customer. */
  readonly everyCustomer = (): Promise<CountedCustomers> => this.cache.customers();

  async leads(): Promise<CountedLeads> {
    const { leads, isWhole } = await this.cache.leads(this.isNetwork);
    return { leads: this.ofShownOwners(leads), isWhole };
  }

  /** Includes entries that don't count as visits. */
  async visits(): Promise<{ entries: readonly VisitView[]; isWhole: boolean }> {
    const { visits, isWhole } = await this.cache.visits(this.isNetwork);
    return { entries: this.cache.viewsOf(await this.ofShownCreators(visits)), isWhole };
  }

  async reminders(status?: string): Promise<readonly Reminder[]> {
    return this.ofShownCreators(await this.cache.reminders(status));
  }

  /**
   * Keeps the records made by the selected people. One that names nobody counts as made by its customer's
   * owner.
   */
  private async ofShownCreators<Item extends object>(records: readonly Item[]): Promise<readonly Item[]> {
    if (this.people.isEverybody) return records;
    const { customers } = await readCountedOutlines()
      .then((outlines) => outlines ?? this.cache.customers())
      .catch(() => ({ customers: [] as readonly Customer[] }));
    const byId = new Map(customers.map((customer) => [String(customer.id), customer]));
    return records.filter((record) =>
      this.people.isCreatorShown(record, byId.get(firstText(record as Fields, 'customer_id', 'customerId'))),
    );
  }
}
