/**
 * Shows one dialog card at a time. A new item replaces the current one; an item that arrives while the card
 * fades out is shown after the fade.
 */
export class CardSlot<Item> {
  private item: Item | null = null;
  private fading = false;

  /** `draw` puts an item on the card, or takes the card away. */
  constructor(
    private readonly draw: (item: Item | null) => void,
    private readonly fadeMs: number,
  ) {}

  /** The item on the card, or the one that is shown after the fade. */
  get held(): Item | null {
    return this.item;
  }

  hold(item: Item): void {
    this.item = item;
    if (!this.fading) this.draw(item);
  }

  /** Fades the card out, then calls `then`. */
  fadeOut(then: () => void): void {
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
