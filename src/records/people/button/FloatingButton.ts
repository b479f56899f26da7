import { Watched } from '@/core/lib/Watched';
import { jsonEntry } from '@/core/storage/jsonEntry';

/** Where the floating button is, how it is touched and when it makes itself small. The component draws it. */

export const BUTTON_SIZE = 52;
const MARGIN = 8;
const SHRINK_AFTER_MS = 3_500;
/** Fingers are never quite still: a shorter way, sideways and up or down together, is a tap. */
const DRAG_FROM = 5;

export interface Point {
  x: number;
  y: number;
}

interface Area {
  width: number;
  height: number;
}

/** How far the resting place of a new button is from the right and lower edges. */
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

/** At the nearer side, at its height. */
export const snapPlace = (place: Point, area: Area): Point => ({
  x: isOnLeft(place, area) ? MARGIN : farthest(area.width),
  y: place.y,
});

/** Moves what is on the screen. */
export interface ButtonMotion {
  put(place: Point): void;
  /** Calls back when it has arrived, not when something has held it up. */
  glide(place: Point, onArrival: () => void): void;
  /** Stops it; answers where it is. */
  hold(): Point;
}

export interface ButtonLook {
  /** Nothing is drawn before its place is known. */
  isPlaced: boolean;
  /** Where it rests, for the label beside it. */
  isOnLeft: boolean;
  isSmall: boolean;
  isHeld: boolean;
  /** The selector is open. */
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

  /** Answers what ends it. */
  start(): () => void {
    this.isGone = false;
    return () => {
      this.isGone = true;
      clearTimeout(this.shrinkTimer);
    };
  }

  /** The page has this size now; while it is hidden it has none. */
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
   * A dragged button lies at a side. Any other follows the page's corner, like the other buttons there: the same page
   * is higher without the tab bar, lower with the keyboard, and as wide as a browser's window is made.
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

  /** Where it is not stored, the button begins at home the next time. */
  private save(): void {
    void this.entry.write({ ...this.place, collapsed: this.current().isSmall }).catch(() => undefined);
  }
}
