import type { CustomerVisitGroup, StatsVisitRow } from '../../counting/visitRows';

/**
 * A line of the visit card. Each is a list row of its own, so that even with a thousand open groups only
 * visible lines are drawn.
 */
export type ListItem = { key: string } & (
  | { kind: 'head'; group: CustomerVisitGroup; number: number; isOpen: boolean }
  | { kind: 'visit' | 'contact'; row: StatsVisitRow }
);

export function listItems(groups: readonly CustomerVisitGroup[], open: ReadonlySet<string>): ListItem[] {
  return groups.flatMap((group, index): ListItem[] => {
    const { customer_id: id, visits } = group;
    const isOpen = open.has(id);
    const head: ListItem = { kind: 'head', key: `head ${id}`, group, number: index + 1, isOpen };
    if (!isOpen) return [head];
    return [
      head,
      ...visits.map((row, place): ListItem => ({ kind: 'visit', key: `visit ${id} ${place}`, row })),
      { kind: 'contact', key: `contact ${id}`, row: visits[0] },
    ];
  });
}
