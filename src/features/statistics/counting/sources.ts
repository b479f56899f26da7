import { lastResult } from '@/core/lib/lastResult';
import { userName } from '@/core/session/signedIn';
import { firstText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { netListCacheEpoch } from '@/records/base/networkListCache';
import type { Customer, Visit } from '@/records/base/types';
import {
  isOffline,
  readAllVisitsCached,
  readKnownVisits,
  type VisitView,
  visitView,
} from '@/records/customers';
import { askAuthorNames } from '@/records/people/authorNames';
import { consumeOutcallDirty, readLeadList } from '@/records/leads';
import { pickedCreators } from '@/records/people/filter';
import { readRemindersOf, type Reminder } from '@/records/reminders';

import {
  type CountedCustomers,
  eachOnce,
  readCountedCustomers,
  readCountedOutlines,
  readCustomersKeptApart,
} from './customers';
import {
  authorTest,
  customerTest,
  memberTest,
  scopeTest,
  type Selection,
  selectionKey,
  type Test,
} from './scope';

/** The loads of one moment share the ids of what lies within the scope. */
const MEMBERS_MS = 1500;

export const passing = <Item extends object>(records: readonly Item[], test: Test | null): readonly Item[] =>
  test ? records.filter((record) => test(record as Parameters<Test>[0])) : records;

interface CountedVisits {
  visits: readonly Visit[];
  /** False when the backend did not answer: they are those that were read last. */
  isWhole: boolean;
}

interface CountedLeads {
  leads: readonly Lead[];
  isWhole: boolean;
}

/** Fails when none can be read and none are known: that is no day without visits. */
export async function readCountedVisits(): Promise<CountedVisits> {
  try {
    return { visits: await readAllVisitsCached(), isWhole: true };
  } catch (error) {
    const visits = (await isOffline()) ? null : await readKnownVisits();
    if (!visits) throw error;
    return { visits, isWhole: false };
  }
}

/** What the loads, exports and shares of the tab have in common from one full load to the next. */
export class RunCache {
  private customerRun: Promise<CountedCustomers> | null = null;
  private leadRun: Promise<CountedLeads> | null = null;
  private visitRun: { epoch: number; visits: Promise<CountedVisits> } | null = null;
  private nameRun: Promise<ReadonlyMap<string, string>> | null = null;
  private members: { key: string; startedAt: number; ids: Promise<ReadonlySet<string>> } | null = null;
  /** As they were answered last: they serve without network. */
  private readonly knownReminders = new Map<string | undefined, readonly Reminder[]>();
  private knownNames: ReadonlyMap<string, string> = new Map();

  /** Asked for the same records again, these answer as before: a chip reads and converts nothing anew. */
  readonly viewsOf = lastResult((visits: readonly Visit[]) => visits.map(visitView));
  readonly keptApartFrom = lastResult(readCustomersKeptApart);

  empty(): void {
    this.customerRun = this.leadRun = this.visitRun = this.nameRun = this.members = null;
  }

  /** An answer that failed or is not whole serves only those who have waited for it. */
  customers(): Promise<CountedCustomers> {
    if (this.customerRun) return this.customerRun;
    const run = (this.customerRun = readCountedCustomers());
    const drop = () => void (this.customerRun === run && (this.customerRun = null));
    run.then(({ isWhole }) => isWhole || drop(), drop);
    return run;
  }

  /** The phone's own serve until one is written; the backend's only those who ask at the same time. */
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
    const run = (this.leadRun = this.readLeads());
    void run.then(({ isWhole }) => {
      if (this.leadRun === run && (isNetwork || !isWhole)) this.leadRun = null;
    });
    return run;
  }

  private async readLeads(): Promise<CountedLeads> {
    const answer = await readLeadList({}, { counts: true }).catch(() => null);
    return { leads: eachOnce(answer?.leads ?? []), isWhole: answer?.isWhole ?? false };
  }

  async reminders(status?: string): Promise<readonly Reminder[]> {
    try {
      this.knownReminders.set(status, await readRemindersOf(status));
    } catch (error) {
      console.warn('Failed to fetch reminders:', error);
    }
    return this.knownReminders.get(status) ?? [];
  }

  /** People's names by their telephone number. */
  authorNames(): Promise<ReadonlyMap<string, string>> {
    return (this.nameRun ??= askAuthorNames().then((names) => {
      if (!names) this.nameRun = null;
      return (this.knownNames = names ?? this.knownNames);
    }));
  }

  memberIds(key: string, gather: () => Promise<ReadonlySet<string>>): Promise<ReadonlySet<string>> {
    if (this.members?.key !== key || Date.now() - this.members.startedAt >= MEMBERS_MS) {
      this.members = { key, startedAt: Date.now(), ids: gather() };
    }
    return this.members.ids;
  }
}

/** The records within the scope of one selection. The picked people are left to the caller, with `byPicked…`. */
export class Sources {
  private readonly inScope: Test | null;

  constructor(
    private readonly cache: RunCache,
    private readonly selection: Selection,
  ) {
    this.inScope = scopeTest(selection);
  }

  /** `all` are followed by those that an older version kept apart. */
  async customers(): Promise<CountedCustomers & { all: readonly Customer[] }> {
    const { customers: found, isWhole } = await this.cache.customers();
    const customers = passing(found, this.inScope);
    const keptApart = passing(await this.cache.keptApartFrom(found), this.inScope);
    return { customers, all: keptApart.length > 0 ? [...customers, ...keptApart] : customers, isWhole };
  }

  /** For figures that need no personal data. */
  async customerOutlines(): Promise<CountedCustomers> {
    return (await readCountedOutlines()) ?? this.customers();
  }

  async leads(): Promise<CountedLeads> {
    const { leads, isWhole } = await this.cache.leads(this.selection.viewer.isNetwork);
    return { leads: passing(leads, this.inScope), isWhole };
  }

  /** With the entries that are no visits. */
  async visits(): Promise<{ entries: readonly VisitView[]; isWhole: boolean }> {
    const [{ visits, isWhole }, isMember] = await Promise.all([
      this.cache.visits(this.selection.viewer.isNetwork),
      this.memberTest(),
    ]);
    return { entries: this.cache.viewsOf(passing(visits, isMember)), isWhole };
  }

  async reminders(status?: string): Promise<readonly Reminder[]> {
    const [reminders, isMember] = await Promise.all([this.cache.reminders(status), this.memberTest()]);
    return passing(reminders, isMember);
  }

  /** For leads and reminders; null while nobody is picked, as are the next two. */
  byPicked(): Test | null {
    return authorTest(pickedCreators(this.selection.people));
  }

  async byPickedForCustomers(): Promise<Test | null> {
    if (!this.byPicked()) return null;
    return customerTest(this.selection, await userName.read());
  }

  async byPickedForVisits(): Promise<Test | null> {
    const { people, viewer } = this.selection;
    const picked = pickedCreators(people);
    if (picked.length === 0 || !viewer.isNetwork) return authorTest(picked);
    const names = await this.cache.authorNames();
    const nameOf = (phone: string) => names.get(phone) || (phone === viewer.phone && viewer.name) || phone;
    return authorTest([...picked, ...picked.map(nameOf)]);
  }

  private async memberTest(): Promise<Test | null> {
    if (!this.inScope) return null;
    const ids = await this.cache.memberIds(selectionKey(this.selection), async () => {
      const [customers, { leads }] = await Promise.all([this.customers().catch(() => null), this.leads()]);
      const members = [...(customers?.all ?? []), ...leads];
      return new Set(members.map((record) => firstText(record, 'id', 'customerId', 'customer_id')));
    });
    return memberTest(this.selection, ids);
  }
}
