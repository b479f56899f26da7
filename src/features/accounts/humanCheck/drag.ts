/** A finished drag in the backend's format. */
export interface CaptchaAnswer {
  distance: number;
  durationMs: number;
  trackWidth: number;
  track: { x: number; t: number }[];
}

/** A horizontal drag of a handle or puzzle piece, with its positions over time. */
export class Drag {
  private isHeld = false;
  private startedAt = 0;
  private from = 0;
  private track: CaptchaAnswer['track'] = [];

  /** Begins a drag. `offset` is the position of the piece, `page` that of the finger on the page. */
  start(offset: number, page: number): void {
    this.isHeld = true;
    this.startedAt = Date.now();
    this.from = offset - page;
    this.track = [{ x: offset, t: 0 }];
  }

  /** Returns the position of the piece, from 0 to `limit`; null when the drag has ended. */
  move(page: number, limit: number): number | null {
    if (!this.isHeld) return null;
    const x = Math.min(Math.max(0, this.from + page), Math.max(0, limit));
    this.track.push({ x, t: Date.now() - this.startedAt });
    return x;
  }

  /** Returns null when the drag had already ended. */
  end(): Pick<CaptchaAnswer, 'durationMs' | 'track'> | null {
    if (!this.isHeld) return null;
    this.isHeld = false;
    return { durationMs: Math.max(1, Date.now() - this.startedAt), track: this.track };
  }
}
