import { todayKey } from '@/core/lib/dateKeys';

import { describeVisitPeriod, rangeFor, type StatusPeriod, type VisitSpan } from './periods';
import { countRegions } from './regions';
import type { Sources } from './sources';
import { countStatuses } from './statusStats';
import { visitList, visitRows, type VisitTypeFilter } from './visitRows';

/** The four things that the tab counts. */

export async function loadStatusStats(sources: Sources, period: StatusPeriod) {
  const [{ customers, isWhole }, leads, visits] = await Promise.all([
    sources.customerOutlines(),
    sources.leads(),
    period === 'all' ? { entries: [], isWhole: true } : sources.visits(),
  ]);
  return {
    ...countStatuses([...customers, ...leads.leads], visits.entries, period),
    isWhole: isWhole && leads.isWhole && visits.isWhole,
    hasStatuses: isWhole || customers.length > 0,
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

export async function loadRegions(sources: Sources) {
  return { regions: countRegions((await sources.customers()).all) };
}

export async function loadRemindersOfToday(sources: Sources) {
  const today = todayKey();
  const pending = await sources.reminders('pending');
  return { remindersToday: pending.filter(({ appointment_date }) => appointment_date === today).length };
}
