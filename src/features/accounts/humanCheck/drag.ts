/** A finished drag, as the backend wants to see it. */
export interface CaptchaAnswer {
  distance: number;
  durationMs: number;
  trackWidth: number;
  track: { x: number; t: number }[];
}

/** One sideways drag of a handle or piece: where it was at which moment. */
export class Drag {
  private isHeld = false;
  private startedAt = 0;
  private from = 0;
  private track: CaptchaAnswer['track'] = [];

  /** `page`: where on the page the finger is. */
  start(offset: number, page: number): void {
    this.isHeld = true;
    this.startedAt = Date.now();
    this.from = offset - page;
    this.track = [{ x: offset, t: 0 }];
  }

  /** Answers how far the piece has come, from 0 to `limit`; null when the drag has ended. */
  move(page: number, limit: number): number | null {
    if (!this.isHeld) return null;
    const x = Math.min(Math.max(0, this.from + page), Math.max(0, limit));
    this.track.push({ x, t: Date.now() - this.startedAt });
    return x;
  }

  /** Null when it had ended before. */
  end(): Pick<CaptchaAnswer, 'durationMs' | 'track'> | null {
    if (!this.isHeld) return null;
    this.isHeld = false;
    return { durationMs: Math.max(1, Date.now() - this.startedAt), track: this.track };
  }
}
