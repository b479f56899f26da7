/** The ticked rows of a list, by id and in the order in which they were ticked. A change gives a new set. */
type Ids = ReadonlySet<string>;

/** With the id when it was missing, else without it. */
export function toggled(selected: Ids | null, id: string): Ids {
  const next = new Set(selected);
  if (!next.delete(id)) next.add(id);
  return next;
}

/** False when none is wanted: an empty page is not ticked. */
export const hasEach = (selected: Ids, wanted: readonly string[]): boolean =>
  wanted.length > 0 && wanted.every((id) => selected.has(id));

/** Takes them all in or, when they all are, out. */
export function toggledAll(selected: Ids, wanted: readonly string[]): Ids {
  if (!hasEach(selected, wanted)) return new Set([...selected, ...wanted]);
  const next = new Set(selected);
  for (const id of wanted) next.delete(id);
  return next;
}
