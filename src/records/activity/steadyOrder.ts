import { presentId } from '@/records/queue';

/**
 * The order of a list on the screen: as it is sorted when its rows are asked for. Once a finger has been on them, each
 * stays where it is whatever else arrives, lest the next press meets another.
 */
export class SteadyOrder<Item extends { id: string }> {
  private shown: readonly Item[] = [];
  isTouched = false;

  constructor(private readonly activityTime: (item: Item) => number) {}

  /** For a view around the list; answers that this takes no touch for itself. */
  readonly noteTouch = (): false => {
    this.isTouched = this.shown.length > 0;
    return false;
  };

  /** The rows are asked for anew. Answers whether those that are shown may have to be sorted. */
  release(): boolean {
    const wasTouched = this.isTouched;
    this.isTouched = false;
    return wasTouched;
  }

  /** Takes the items as they are sorted, and answers them as they are to be shown. */
  arrange(sorted: readonly Item[]): readonly Item[] {
    this.shown = this.isTouched ? this.inPlace(sorted) : sorted;
    return this.shown;
  }

  /** What is new comes before the first that is older. */
  private inPlace(sorted: readonly Item[]): Item[] {
    const added = new Map(sorted.map((item) => [presentId(item.id), item]));
    const kept: Item[] = [];
    for (const { id } of this.shown) {
      const item = added.get(presentId(id));
      if (item && added.delete(presentId(id))) kept.push(item);
    }
    const rest = [...added.values()];
    const placed = kept.flatMap((item) => {
      const older = rest.findIndex((other) => this.activityTime(other) < this.activityTime(item));
      return [...rest.splice(0, older < 0 ? rest.length : older), item];
    });
    return [...placed, ...rest];
  }
}
