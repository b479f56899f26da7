import { Watched } from '@/core/lib/Watched';
import { jsonEntry } from '@/core/storage/jsonEntry';

/** Position, touches and shrinking of the floating button. The component draws it. */

export const BUTTON_SIZE = 52;
const MARGIN = 8;
const SHRINK_AFTER_MS = 3_500;
/** Shorter movements, horizontal and vertical added up, count as a tap, since fingers are never quite still. */
const DRAG_FROM = 5;

export interface Point {
  x: number;
  y: number;
}

interface Area {
  width: number;
  height: number;
}

/** Distance of a new button from the right and bottom edges. */
interface Offsets {
  right: number;
  bottom: number;
}

const farthest = (length: number): number => Math.max(MARGIN, length - BUTTON_SIZE - MARGIN);
const within = (value: number, length: number): number => Math.min(Math.max(value, MARGIN), farthest(length));

export const clamp = ({ x, y }: Point, { width, height }: Area): Point => ({
  x: within(x, width),
  y: within(y, height),
});

export const homePlace = ({ right, bottom }: Offsets, area: Area): Point =>
  clamp({ x: area.width - BUTTON_SIZE - right, y: area.height - BUTTON_SIZE - bottom }, area);

const isOnLeft = ({ x }: Point, { width }: Area): boolean => x + BUTTON_SIZE / 2 < width / 2;

/** Returns the place at the nearer side, at the same height. */
export const snapPlace = (place: Point, area: Area): Point => ({
  x: isOnLeft(place, area) ? MARGIN : farthest(area.width),
  y: place.y,
});

/** Moves the button on the screen. */
export interface ButtonMotion {
  put(place: Point): void;
  /** Calls `onArrival` at the end, but not when the movement is interrupted. */
  glide(place: Point, onArrival: () => void): void;
  /** Stops the movement and returns the current position. */
  hold(): Point;
}

export interface ButtonLook {
  /** False until the position is known; nothing is drawn before. */
  isPlaced: boolean;
  /** Whether it rests on the left, so that its label goes on the right. */
  isOnLeft: boolean;
  isSmall: boolean;
  isHeld: boolean;
  /** Whether the selector is open. */
  isOpen: boolean;
}

interface StoredPlace extends Point {
  collapsed?: boolean;
}

const storedPlace = (pageKey: string) =>
  jsonEntry<StoredPlace | null>(`floating_filter_btn_pos_v2:${pageKey || 'default'}`, {
    empty: () => null,
    accepts: (value) => [Object(value).x, Object(value).y].every(Number.isFinite),
  });

export class FloatingButton extends Watched<ButtonLook> {
  private area: Area | null = null;
  private place: Point = { x: MARGIN, y: MARGIN };
  /** Where on the page the present touch began. */
  private touchedAt: Point = { x: 0, y: 0 };
  /** Where the button was when that touch became a drag. */
  private draggedFrom: Point | null = null;
  private isGone = false;
  private shrinkTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly entry;

  constructor(
    pageKey: string,
    private readonly offsets: Offsets,
    private readonly motion: ButtonMotion,
  ) {
    super({
      isPlaced: false,
      isOnLeft: false,
      isSmall: false,
      isHeld: false,
      isOpen: false,
    });
    this.entry = storedPlace(pageKey);
  }

  /** Returns a function that stops the button. */
  start(): () => void {
    this.isGone = false;
    return () => {
      this.isGone = true;
      clearTimeout(this.shrinkTimer);
    };
  }

  /** Fits the button into the page. Call this with each new size, which is 0 while the page is hidden. */
  async fit(area: Area): Promise<void> {
    if (area.width === 0 || area.height === 0) return;
    const isFirst = this.area === null;
    this.area = area;
    if (isFirst) await this.restore();
    else if (this.current().isPlaced) this.restIn(area, this.place);
  }

  private async restore(): Promise<void> {
    const stored = await this.entry.read();
    this.restIn(this.area!, stored);
    this.change({ isPlaced: true, isSmall: stored?.collapsed === true });
    this.shrinkLater();
  }

  /** `page`: where on the page the finger is. */
  touchStart(page: Point): void {
    clearTimeout(this.shrinkTimer);
    this.touchedAt = page;
    this.draggedFrom = null;
    this.change({ isHeld: true });
  }

  touchMove(page: Point): void {
    const way = { x: page.x - this.touchedAt.x, y: page.y - this.touchedAt.y };
    if (!this.draggedFrom) {
      if (Math.abs(way.x) + Math.abs(way.y) < DRAG_FROM) return;
      this.draggedFrom = this.motion.hold();
    }
    const { x, y } = this.draggedFrom;
    this.place = clamp({ x: x + way.x, y: y + way.y }, this.area!);
    this.motion.put(this.place);
  }

  /** `isReleased`: false when the system has taken the touch away. */
  touchEnd(isReleased: boolean): void {
    this.change({ isHeld: false });
    if (this.draggedFrom) this.snap();
    else if (isReleased) this.tap();
  }

  /** The first tap on a small button only brings it back. */
  tap(): void {
    if (!this.current().isSmall) return this.setOpen(!this.current().isOpen);
    this.change({ isSmall: false });
    this.save();
    this.shrinkLater();
  }

  setOpen(isOpen: boolean): void {
    clearTimeout(this.shrinkTimer);
    this.change(isOpen ? { isOpen, isSmall: false } : { isOpen });
    if (!isOpen) this.shrinkLater();
  }

  private snap(): void {
    this.settle(snapPlace(this.place, this.area!));
    this.motion.glide(this.place, () => this.save());
    this.shrinkLater();
  }

  /**
   * A button that was dragged stays at its side. Otherwise it follows the corner of the page, like the other
   * buttons there: the height changes with the tab bar and the keyboard, the width with the browser's window.
   */
  private restIn(area: Area, last: Point | null): void {
    const isAtSide = last !== null && last.x === snapPlace(last, area).x;
    const place = isAtSide ? clamp(last, area) : homePlace(this.offsets, area);
    this.settle(place);
    this.motion.put(place);
  }

  private settle(place: Point): void {
    this.place = place;
    this.change({ isOnLeft: isOnLeft(place, this.area!) });
  }

  private shrinkLater(): void {
    clearTimeout(this.shrinkTimer);
    if (this.isGone) return;
    this.shrinkTimer = setTimeout(() => {
      const { isOpen, isHeld, isSmall } = this.current();
      if (isOpen || isHeld || isSmall) return;
      this.change({ isSmall: true });
      this.save();
    }, SHRINK_AFTER_MS);
  }

  /** Errors are ignored: only the position for the next start is lost. */
  private save(): void {
    void this.entry.write({ ...this.place, collapsed: this.current().isSmall }).catch(() => undefined);
  }
}
