import { presentId } from '@/records/queue';

/**
 * The order of a list on the screen: as it is sorted when its rows are asked for. Once a finger has been on them, each
 * stays where it is whatever else arrives, lest the next press meets another.
 */
export class SteadyOrder<Item extends { id: string }> {
  private shown: readonly Item[] = [];
  private isSorted = true;
  isTouched = false;

  /** For a view around the list; answers that this takes no touch for itself. */
  readonly noteTouch = (): false => {
    this.isTouched = this.shown.length > 0;
    return false;
  };

  /** The rows are asked for anew. Answers whether those that are shown have to be sorted for it. */
  release(): boolean {
    this.isTouched = false;
    return !this.isSorted;
  }

  /** Takes the items as they are sorted, and answers them as they are to be shown. */
  arrange(sorted: readonly Item[]): readonly Item[] {
    this.isSorted = !this.isTouched;
    this.shown = this.isTouched ? this.inPlace(sorted) : sorted;
    return this.shown;
  }

  /** What is new comes before the first card that it precedes in the sorted list. */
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
