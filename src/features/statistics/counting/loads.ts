import { todayKey } from '@/core/lib/dateKeys';
import type { DayWindow } from '@/core/lib/dayWindows';

import type { SpanStats } from './figures';
import { describeVisitPeriod, rangeFor, type VisitSpan } from './periods';
import { countRegions } from './regions';
import { passing, type Sources } from './sources';
import { countAdded, countStatuses } from './statusStats';
import { visitList, visitRows, type VisitTypeFilter } from './visitRows';

/** The four things that the tab counts, each for the picked people. */

export async function loadStatusStats(sources: Sources, days: DayWindow | null) {
  const [{ customers, isWhole }, isPicked, leads, visits] = await Promise.all([
    sources.customerOutlines(),
    sources.byPickedForCustomers(),
    sources.leads(),
    days ? sources.visits() : { entries: [], isWhole: true },
  ]);
  const records = [...passing(customers, isPicked), ...passing(leads.leads, sources.byPicked())];
  return {
    ...countStatuses(records, visits.entries, days),
    isWhole: isWhole && leads.isWhole && visits.isWhole,
    hasStatuses: isWhole || customers.length > 0,
  };
}

export async function loadVisitList(sources: Sources, span: VisitSpan, filter: VisitTypeFilter) {
  const [{ customers, isWhole }, { entries, isWhole: hasAllVisits }, isPicked] = await Promise.all([
    sources.customers(),
    sources.visits(),
    sources.byPickedForVisits(),
  ]);
  const visits = isPicked ? entries.filter(({ visit }) => isPicked(visit)) : entries;
  return {
    ...visitList(visitRows(visits, customers, rangeFor(span), filter)),
    spanText: describeVisitPeriod(span),
    isWhole: isWhole && hasAllVisits,
    hasVisits: true,
  };
}

/** For what is sent to others: the counts of the same days as its visits. */
export async function loadSpanStats(sources: Sources, span: VisitSpan): Promise<SpanStats> {
  const days = rangeFor(span);
  const [{ statusStats, signedThisPeriod }, { customers }, isPicked] = await Promise.all([
    loadStatusStats(sources, days),
    sources.customerOutlines(),
    sources.byPickedForCustomers(),
  ]);
  return {
    spanStats: { ...statusStats, signed: signedThisPeriod },
    added: countAdded(passing(customers, isPicked), days),
  };
}

export async function loadRegions(sources: Sources) {
  const [{ all }, isPicked] = await Promise.all([sources.customers(), sources.byPickedForCustomers()]);
  return { regions: countRegions(passing(all, isPicked)) };
}

export async function loadRemindersOfToday(sources: Sources) {
  const pending = passing(await sources.reminders('pending'), sources.byPicked());
  const today = todayKey();
  return { remindersToday: pending.filter(({ appointment_date }) => appointment_date === today).length };
}
