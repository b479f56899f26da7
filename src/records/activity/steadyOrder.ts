import { presentId } from '@/records/queue';

/**
 * Keeps a list steady on the screen. Its rows are sorted when they are loaded. Once the user has touched the
 * list, they stay where they are, so that the next tap doesn't hit another row because new ones have arrived.
 */
export class SteadyOrder<Item extends { id: string }> {
  private shown: readonly Item[] = [];
  private isSorted = true;
  isTouched = false;

  /** Touch handler for a view around the list. Returns false, so that the view doesn't capture the touch. */
  readonly noteTouch = (): false => {
    this.isTouched = this.shown.length > 0;
    return false;
  };

  /** Call this when the rows are loaded again. Returns whether the displayed rows have to be sorted. */
  release(): boolean {
    this.isTouched = false;
    return !this.isSorted;
  }

  /** Takes the sorted items and returns them in the order to display. */
  arrange(sorted: readonly Item[]): readonly Item[] {
    this.isSorted = !this.isTouched;
    this.shown = this.isTouched ? this.inPlace(sorted) : sorted;
    return this.shown;
  }

  /** Puts each new item before the first displayed one that follows it in the sorted list. */
  private inPlace(sorted: readonly Item[]): Item[] {
    const places = new Map(this.shown.map(({ id }, place) => [presentId(id), place]));
    const ranked = sorted.map((item, rank) => ({ item, rank, place: places.get(presentId(item.id)) }));
    const added = ranked.filter(({ place }) => place === undefined);
    const kept = ranked.filter(({ place }) => place !== undefined).sort((a, b) => a.place! - b.place!);
    let next = 0;
    const placed = kept.flatMap((card) => {
      const first = next;
      while (next < added.length && added[next]!.rank < card.rank) next++;
      return [...added.slice(first, next), card];
    });
    return [...placed, ...added.slice(next)].map(({ item }) => item);
  }
}
