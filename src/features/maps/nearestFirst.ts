/**
 * Sorts the items into a route that always goes on to the nearest one left. Of equally near ones, the earliest
 * in the list comes first.
 */
export function nearestFirst<Place, Item extends Place>(
  items: readonly Item[],
  start: Place,
  distance: (from: Place, to: Place) => number,
): { item: Item; leg: number }[] {
  const remaining = [...items];
  const way: { item: Item; leg: number }[] = [];
  while (remaining.length > 0) {
    const from = way.at(-1)?.item ?? start;
    let [nearest, leg] = [0, Infinity];
    remaining.forEach((item, index) => {
      const length = distance(from, item);
      if (length < leg) [nearest, leg] = [index, length];
    });
    way.push({ item: remaining.splice(nearest, 1)[0]!, leg });
  }
  return way;
}
