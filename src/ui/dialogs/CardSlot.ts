/**
 * The one card of a dialog facility. It shows the item held last; letting that go fades the card out, and an item
 * held meanwhile is shown when the fade ends.
 */
export class CardSlot<Item> {
  private item: Item | null = null;
  private fading = false;

  /** `draw` puts an item on the card, or takes the card away. */
  constructor(
    private readonly draw: (item: Item | null) => void,
    private readonly fadeMs: number,
  ) {}

  /** The item on the card, or accepted to be shown. */
  get held(): Item | null {
    return this.item;
  }

  hold(item: Item): void {
    this.item = item;
    if (!this.fading) this.draw(item);
  }

  /** `then` runs at the end of the fade. */
  letGo(then: () => void): void {
    this.item = null;
    this.fading = true;
    this.draw(null);
    setTimeout(() => {
      this.fading = false;
      if (this.item) this.draw(this.item);
      then();
    }, this.fadeMs);
  }
}
