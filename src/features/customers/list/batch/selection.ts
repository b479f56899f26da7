import { hasEach, toggled, toggledAll } from '@/core/lib/selection';
import { presentId } from '@/records/queue';

/** Customers marked for a batch, in the order in which they were marked, also on other pages. */
interface Selection {
  ids: ReadonlySet<string>;
  /** The marks of "选本页" and "全选所有页". */
  hasPage: boolean;
  hasAll: boolean;
}

export const NOTHING_SELECTED: Selection = { ids: new Set(), hasPage: false, hasAll: false };

/** A tap on a card. */
export function toggleCustomer(
  { ids }: Selection,
  id: string,
  pageIds: readonly string[],
  allIds: readonly string[],
): Selection {
  const next = toggled(ids, id);
  return {
    ids: next,
    hasPage: hasEach(next, pageIds),
    hasAll: hasEach(next, allIds.length > 0 ? allIds : pageIds),
  };
}

/** A tap on one of the two marks: takes them all in or, when they all are, out. The other mark stays as it is. */
export function toggleMany(
  selection: Selection,
  mark: 'hasPage' | 'hasAll',
  wanted: readonly string[],
): Selection {
  const ids = toggledAll(selection.ids, wanted);
  return { ...selection, ids, [mark]: hasEach(ids, wanted) };
}

/** After some of them were deleted. */
export function without({ ids }: Selection, gone: readonly string[]): Selection {
  const left = new Set(ids);
  for (const id of gone) left.delete(id);
  return { ids: left, hasPage: false, hasAll: false };
}

/** One made without network stays marked when the list gets it under the backend's id. */
export function followSent(selection: Selection, listed: () => readonly string[]): Selection {
  const ids = [...selection.ids];
  if (ids.every((id) => presentId(id) === id)) return selection;
  const known = new Set(listed());
  return { ...selection, ids: new Set(ids.map((id) => (known.has(presentId(id)) ? presentId(id) : id))) };
}
