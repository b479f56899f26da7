import { hasEach, toggled, toggledAll } from '@/core/lib/selection';
import { presentId } from '@/records/queue';

/** Customers selected for a batch action, in the order of selection and across pages. */
interface Selection {
  ids: ReadonlySet<string>;
  /** Whether the checkboxes "选本页" and "全选所有页" are ticked. */
  hasPage: boolean;
  hasAll: boolean;
}

export const NOTHING_SELECTED: Selection = { ids: new Set(), hasPage: false, hasAll: false };

/** Selects or deselects one customer. */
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

/** Selects all `wanted` customers, or deselects them if all are selected. The other checkbox stays as it is. */
export function toggleMany(
  selection: Selection,
  mark: 'hasPage' | 'hasAll',
  wanted: readonly string[],
): Selection {
  const ids = toggledAll(selection.ids, wanted);
  return { ...selection, ids, [mark]: hasEach(ids, wanted) };
}

/** Removes deleted customers from the selection. */
export function deselect({ ids }: Selection, gone: readonly string[]): Selection {
  const left = new Set(ids);
  for (const id of gone) left.delete(id);
  return { ids: left, hasPage: false, hasAll: false };
}

/** Keeps a customer created offline selected when the backend has given it another id. */
export function withBackendIds(selection: Selection, listed: () => readonly string[]): Selection {
  const ids = [...selection.ids];
  if (ids.every((id) => presentId(id) === id)) return selection;
  const known = new Set(listed());
  return { ...selection, ids: new Set(ids.map((id) => (known.has(presentId(id)) ? presentId(id) : id))) };
}
