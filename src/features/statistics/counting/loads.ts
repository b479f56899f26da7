import { todayKey } from '@/core/lib/dateKeys';
import type { DayWindow } from '@/core/lib/dayWindows';

import type { SpanStats } from './figures';
import { describeVisitPeriod, rangeFor, type VisitSpan } from './periods';
import { countRegions } from './regions';
import type { Sources } from './sources';
import { countAdded, countStatuses, latestEntries } from './statusStats';
import { visitList, visitRows, type VisitTypeFilter } from './visitRows';

/** Loaders for the figures of the statistics tab. */

/**
 * Counts customers by status, each only in the period of the last visit; with `anyVisit`, in every period with
 * a visit. Shared texts need that, as they list the customer in each of them.
 */
export async function loadStatusStats(sources: Sources, days: DayWindow | null, { anyVisit = false } = {}) {
  const [{ customers, isWhole }, leads, visits] = await Promise.all([
    sources.customerOutlines(),
    sources.leads(),
    days ? sources.visits() : { entries: [], isWhole: true },
  ]);
  return {
    ...countStatuses(
      [...customers, ...leads.leads],
      anyVisit ? visits.entries : latestEntries(visits.entries),
      days,
    ),
    isWhole: isWhole && leads.isWhole && visits.isWhole,
    hasStatuses: true,
  };
}

export async function loadVisitList(sources: Sources, span: VisitSpan, filter: VisitTypeFilter) {
  const [{ customers, isWhole }, { entries, isWhole: hasAllVisits }] = await Promise.all([
    sources.everyCustomer(),
    sources.visits(),
  ]);
  return {
    ...visitList(visitRows(entries, customers, rangeFor(span), filter)),
    spanText: describeVisitPeriod(span),
    isWhole: isWhole && hasAllVisits,
    hasVisits: true,
  };
}

/** Counts the customers for what is shared, on the same days as the visits listed there. */
export async function loadSpanStats(
  sources: Sources,
  span: VisitSpan,
): Promise<SpanStats & { isWhole: boolean }> {
  const days = rangeFor(span);
  const [{ statusStats, signedThisPeriod, isWhole }, { customers }] = await Promise.all([
    loadStatusStats(sources, days, { anyVisit: true }),
    sources.customerOutlines(),
  ]);
  return {
    spanStats: { ...statusStats, signed: signedThisPeriod },
    added: countAdded(customers, days),
    isWhole,
  };
}

export async function loadRegions(sources: Sources) {
  return { regions: countRegions((await sources.customers()).all) };
}

export async function loadRemindersOfToday(sources: Sources) {
  const today = todayKey();
  const pending = await sources.reminders('pending');
  return { remindersToday: pending.filter(({ appointment_date }) => appointment_date === today).length };
}
