import type { Visit } from '@/records/base/types';

import { type VisitView, visitView } from '../counting/visitView';

export function visitsByCustomer(visits: readonly Visit[]): ReadonlyMap<string, VisitView[]> {
  const groups = new Map<string, VisitView[]>();
  for (const visit of visits) {
    const view = visitView(visit);
    const group = groups.get(view.customerId);
    if (group) group.push(view);
    else if (view.customerId) groups.set(view.customerId, [view]);
  }
  return groups;
}

/** A customer may have had visits of both kinds. */
export const hasVisitOf = (kind: '实地' | '电话', visits: readonly VisitView[] = []): boolean =>
  visits.some(({ type }) => type.includes(kind));
