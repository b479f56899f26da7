/** Ids of the selected rows of a list, in the order in which they were selected. Changes return a new set. */
type Ids = ReadonlySet<string>;

/** Adds the id if it is missing, else removes it. */
export function toggled(selected: Ids | null, id: string): Ids {
  const next = new Set(selected);
  if (!next.delete(id)) next.add(id);
  return next;
}

/** Tells whether all of these rows are selected; false for an empty page. */
export const hasEach = (selected: Ids, wanted: readonly string[]): boolean =>
  wanted.length > 0 && wanted.every((id) => selected.has(id));

/** Selects all of these rows, or deselects them if all are selected. */
export function toggledAll(selected: Ids, wanted: readonly string[]): Ids {
  if (!hasEach(selected, wanted)) return new Set([...selected, ...wanted]);
  const next = new Set(selected);
  for (const id of wanted) next.delete(id);
  return next;
}
