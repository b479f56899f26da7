import { sharedRun } from '@/core/lib/async';
import { lastResult } from '@/core/lib/lastResult';
import { getAppMode } from '@/core/session/connectionMode';
import { type Fields, firstText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { netListCacheEpoch } from '@/records/base/answers/networkListCache';
import type { Customer, Visit } from '@/records/base/types';
import { readAllVisitsCached, readKnownVisits, type VisitView, visitView } from '@/records/customers';
import { consumeOutcallDirty, readLeadList } from '@/records/leads';
import { peopleNamed } from '@/records/people/peopleNamed';
import type { PeopleShown } from '@/records/people/peopleShown';
import { readRemindersOf, type Reminder } from '@/records/reminders';

import {
  type CountedCustomers,
  eachOnce,
  readCountedCustomers,
  readCountedOutlines,
  readCustomersKeptApart,
} from './customers';

interface CountedVisits {
  visits: readonly Visit[];
  /** False when the backend did not answer: they are those that were read last. */
  isWhole: boolean;
}

interface CountedLeads {
  leads: readonly Lead[];
  isWhole: boolean;
}

/** Fails when none can be read and none were read before: an empty list would pass for a day without visits. */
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
  return { leads: eachOnce(leads), isWhole };
}

/** What the loads, exports and shares of the tab have in common from one full load to the next. */
export class RunCache {
  private customerRun: Promise<CountedCustomers> | null = null;
  private leadRun: Promise<CountedLeads> | null = null;
  private visitRun: { epoch: number; visits: Promise<CountedVisits> } | null = null;

  /** For the same records these answer what they made before: a tap on another period converts nothing anew. */
  readonly viewsOf = lastResult((visits: readonly Visit[]) => visits.map(visitView));
  readonly keptApartFrom = lastResult(readCustomersKeptApart);

  /** What the phone holds while the backend does not answer. Where it holds nothing: null, or the answer after all. */
  readonly held = {
    customers: sharedRun(() => readCountedCustomers({ waits: false })),
    leads: sharedRun(() => readCountedLeads({ waits: false })),
    visits: sharedRun(async () => {
      const visits = await readKnownVisits();
      return visits && { visits, isWhole: false };
    }),
    reminders: async (status?: string) => this.knownReminders.get(status) ?? null,
  };

  /** The reminders are as they were answered last: they serve without network. */
  constructor(private readonly knownReminders = new Map<string | undefined, readonly Reminder[]>()) {}

  /** For the next full load. */
  renewed(): RunCache {
    return new RunCache(this.knownReminders);
  }

  /** An answer that failed or came only in part doesn't serve the next load, which asks anew. */
  customers(): Promise<CountedCustomers> {
    if (this.customerRun) return this.customerRun;
    const run = (this.customerRun = readCountedCustomers());
    const drop = () => void (this.customerRun === run && (this.customerRun = null));
    run.then(({ isWhole }) => isWhole || drop(), drop);
    return run;
  }

  /** Offline one reading serves until a visit is written; the backend is asked once by all who ask at the same time. */
  visits(isNetwork: boolean): Promise<CountedVisits> {
    const epoch = netListCacheEpoch();
    if (this.visitRun?.epoch === epoch) return this.visitRun.visits;
    const visits = readCountedVisits();
    const run = (this.visitRun = { epoch, visits });
    const drop = () => void (this.visitRun === run && (this.visitRun = null));
    visits.then(() => isNetwork && drop(), drop);
    return visits;
  }

  /** They serve as long as visits do. */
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
  RunCache,
  'customers' | 'visits' | 'leads' | 'reminders' | 'viewsOf' | 'keptApartFrom'
>;

/** The records of those whom the people button names. */
export class Sources {
  constructor(
    private readonly cache: Records,
    private readonly people: PeopleShown,
  ) {}

  private get isNetwork(): boolean {
    return this.people.people.me.isNetwork;
  }

  /** In a line for others; the empty text when they are the user alone. */
  readonly peopleNamed = (): Promise<string> => peopleNamed(this.people);

  private readonly owned = <Item extends object>(records: readonly Item[], people = this.people) =>
    people.isEverybody ? records : records.filter((record) => people.owned(record));

  /** `all` are followed by those that an older version kept apart. */
  async customers(people = this.people): Promise<CountedCustomers & { all: readonly Customer[] }> {
    const { customers: found, isWhole } = await this.cache.customers();
    const customers = this.owned(found, people);
    const keptApart = this.owned(await this.cache.keptApartFrom(found), people);
    return { customers, all: keptApart.length > 0 ? [...customers, ...keptApart] : customers, isWhole };
  }

  /** Spreadsheets hold a group or team as a whole, whoever of it is picked. */
  readonly customersToExport = () => this.customers(this.people.withoutPicks());

  /** For figures that need no personal data. */
  async customerOutlines(): Promise<CountedCustomers> {
    const outlines = await readCountedOutlines();
    return outlines ? { ...outlines, customers: this.owned(outlines.customers) } : this.customers();
  }

  /** Also of other people: a visit may be made for a colleague. */
  readonly everyCustomer = (): Promise<CountedCustomers> => this.cache.customers();

  async leads(): Promise<CountedLeads> {
    const { leads, isWhole } = await this.cache.leads(this.isNetwork);
    return { leads: this.owned(leads), isWhole };
  }

  /** With the entries that are no visits. */
  async visits(): Promise<{ entries: readonly VisitView[]; isWhole: boolean }> {
    const { visits, isWhole } = await this.cache.visits(this.isNetwork);
    return { entries: this.cache.viewsOf(await this.made(visits)), isWhole };
  }

  async reminders(status?: string): Promise<readonly Reminder[]> {
    return this.made(await this.cache.reminders(status));
  }

  /** A visit or reminder that names nobody counts as made by the owner of its customer. */
  private async made<Item extends object>(records: readonly Item[]): Promise<readonly Item[]> {
    if (this.people.isEverybody) return records;
    const { customers } = await readCountedOutlines()
      .then((outlines) => outlines ?? this.cache.customers())
      .catch(() => ({ customers: [] as readonly Customer[] }));
    const byId = new Map(customers.map((customer) => [String(customer.id), customer]));
    return records.filter((record) =>
      this.people.made(record, byId.get(firstText(record as Fields, 'customer_id', 'customerId'))),
    );
  }
}
