/** Where a finger is on the page. */
export type Finger = { pageX?: number; pageY?: number };

export type Transform = { scale: number; x: number; y: number };

type ZoomSettings = {
  minScale: number;
  maxScale: number;
  onZoomChange?: (zoomed: boolean) => void;
};

/** From this scale on a picture counts as zoomed, and one finger moves it. */
const ZOOMED = 1.02;
/** Below this scale it snaps back when the fingers lift. */
const SETTLED = 1.05;
const DOUBLE_TAP_SCALE = 2.5;
/** Maximum time between the taps of a double tap. */
const DOUBLE_TAP_MS = 300;
/** Maximum horizontal and vertical movement during a tap, and between the taps of a double tap. */
const TAP_DISTANCE = 32;

/** Copies the position, because React Native reuses event objects. */
const pointOf = ({ pageX = 0, pageY = 0 }: Finger) => ({ pageX, pageY });

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);

const touchDistance = ([one, other]: readonly Finger[]): number =>
  one && other ? Math.hypot((one.pageX ?? 0) - (other.pageX ?? 0), (one.pageY ?? 0) - (other.pageY ?? 0)) : 0;

const isNear = (one: Finger, other: Finger): boolean =>
  Math.abs((one.pageX ?? 0) - (other.pageX ?? 0)) < TAP_DISTANCE &&
  Math.abs((one.pageY ?? 0) - (other.pageY ?? 0)) < TAP_DISTANCE;

type Tap = Finger & { at: number };
const NO_TAP: Tap = { at: 0 };

/**
 * Calculates a picture's scale and position while the user pinches, drags and taps. Independent of any view:
 * `draw` receives every new transform; `smoothly` is true when the change should be animated.
 */
export class Zoom {
  private transform: Transform = { scale: 1, x: 0, y: 0 };
  private settings: ZoomSettings = { minScale: 1, maxScale: 5 };
  private zoomed = false;
  private frame = { width: 0, height: 0 };

  /**
   * Number of fingers and position of the first one at the last event, and the scale and finger distance at the
   * start of the pinch.
   */
  private held = 0;
  private finger: Finger = {};
  private base = 1;
  private pinch = 0;

  private lastTap: Tap = NO_TAP;
  /** Where a single finger came down; null when there were more. */
  private down: Finger | null = null;

  constructor(private readonly draw: (transform: Transform, smoothly: boolean) => void) {}

  /** Resets the zoom for a new picture or new settings. */
  start(settings: ZoomSettings): void {
    this.settings = settings;
    this.settle(1, false);
  }

  layout(width: number, height: number): void {
    if (!width || !height) return;
    this.frame = { width, height };
    this.moveTo(this.transform.x, this.transform.y);
  }

  /** Returns whether a moving touch belongs to the picture; otherwise the surrounding pager handles it. */
  wants(fingers: number): boolean {
    return fingers > 1 || this.transform.scale > ZOOMED;
  }

  grab(fingers: readonly Finger[]): void {
    this.held = fingers.length;
    this.finger = pointOf(fingers[0] ?? {});
    this.base = this.transform.scale;
    this.pinch = touchDistance(fingers);
  }

  move(fingers: readonly Finger[]): void {
    // When a finger is added or lifted, the picture continues from its current position.
    if (fingers.length !== this.held) this.grab(fingers);
    else if (this.pinch > 0) this.scaleTo((this.base * touchDistance(fingers)) / this.pinch);
    else if (this.transform.scale > ZOOMED) this.drag(fingers[0] ?? this.finger);
  }

  release(): void {
    if (this.transform.scale < SETTLED) this.settle(1);
    else this.moveTo(this.transform.x, this.transform.y, true);
  }

  touchStart(fingers: readonly Finger[]): void {
    this.down = fingers[0] && fingers.length === 1 ? pointOf(fingers[0]) : null;
  }

  /** Returns whether a double tap zoomed in, or null when there was no double tap. */
  touchEnd(fingersLeft: number, finger: Finger | undefined, now: number): boolean | null {
    if (fingersLeft > 0) return null;
    const { down, lastTap } = this;
    this.down = null;
    if (!down || !finger || !isNear(down, finger)) return null;
    const isSecond = now - lastTap.at < DOUBLE_TAP_MS && isNear(lastTap, finger);
    this.lastTap = isSecond ? NO_TAP : { ...pointOf(finger), at: now };
    return isSecond ? this.doubleTap() : null;
  }

  private doubleTap(): boolean {
    const zoomsIn = this.transform.scale <= SETTLED;
    this.settle(zoomsIn ? Math.min(this.settings.maxScale, DOUBLE_TAP_SCALE) : 1);
    return this.transform.scale > ZOOMED;
  }

  private drag({ pageX = 0, pageY = 0 }: Finger): void {
    const { x, y } = this.transform;
    this.moveTo(x + pageX - (this.finger.pageX ?? 0), y + pageY - (this.finger.pageY ?? 0));
    this.finger = { pageX, pageY };
  }

  /** Changes the scale without a gesture. An unzoomed picture is centred. */
  private settle(scale: number, smoothly = true): void {
    if (scale <= SETTLED) this.transform = { ...this.transform, x: 0, y: 0 };
    this.scaleTo(scale, smoothly);
  }

  private scaleTo(wanted: number, smoothly = false): void {
    const { minScale, maxScale, onZoomChange } = this.settings;
    const scale = clamp(wanted, minScale, maxScale);
    this.transform = { ...this.transform, scale };
    this.draw(this.transform, smoothly);
    const zoomed = scale > ZOOMED;
    if (zoomed === this.zoomed) return;
    this.zoomed = zoomed;
    onZoomChange?.(zoomed);
  }

  /** Moves the picture, at most until its edge reaches the edge of the frame. */
  private moveTo(x: number, y: number, smoothly = false): void {
    const { scale } = this.transform;
    const most = (side: number) => Math.max(0, (side * (scale - 1)) / 2);
    const [sideways, upright] = [most(this.frame.width), most(this.frame.height)];
    this.transform = { scale, x: clamp(x, -sideways, sideways), y: clamp(y, -upright, upright) };
    this.draw(this.transform, smoothly);
  }
}
