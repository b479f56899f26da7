export const FRAME_MS = 16;

interface Timer {
  dueAt: number;
  everyMs?: number;
  isAlarm?: boolean;
  run(): void;
}

/** The phone's time. It stands still until it is moved, so a busy machine changes nothing of what happens. */
export class Clock {
  private readonly timers = new Map<number, Timer>();
  private lastId = 0;

  constructor(
    public now: number,
    private readonly onMove: (ms: number) => void,
  ) {}

  after(ms: number, run: () => void, everyMs?: number): number {
    this.timers.set(++this.lastId, { dueAt: this.now + Math.max(1, Math.round(ms) || 0), everyMs, run });
    return this.lastId;
  }

  cancel = (id: number): void => void this.timers.delete(id);

  /** Sets a timer of the system, which outlives the app. */
  alarm(time: number, run: () => void): void {
    this.timers.set(++this.lastId, { dueAt: Math.max(time, this.now), isAlarm: true, run });
  }

  cancelTimersOfApp(): void {
    for (const [id, { isAlarm }] of this.timers) if (!isAlarm) this.timers.delete(id);
  }

  /** Moves to the next timer and returns its function; if none is due before `limit`, moves there. */
  next(limit: number): (() => void) | null {
    let first: [number, Timer] | undefined;
    for (const entry of this.timers) if (!first || entry[1].dueAt < first[1].dueAt) first = entry;
    const time = Math.min(limit, first?.[1].dueAt ?? limit);
    this.onMove(time - this.now);
    this.now = time;
    if (!first || first[1].dueAt > limit) return null;
    const [id, timer] = first;
    if (timer.everyMs) timer.dueAt += timer.everyMs;
    else this.timers.delete(id);
    return timer.run;
  }

  /** Makes the timers and `Date` of a JavaScript realm use this clock. */
  installIn(global: typeof globalThis): void {
    type Work = (...args: unknown[]) => void;
    const startedAt = this.now;
    const sinceStart = () => this.now - startedAt;
    const { parse } = global.Date;
    const timeOf = (value: unknown) => (typeof value === 'string' ? parse(value) : value);
    global.Date.now = () => this.now;
    Object.assign(global, {
      Date: new Proxy(global.Date, {
        construct: (Original, args, target) =>
          Reflect.construct(Original, args.length > 0 ? args.map(timeOf) : [this.now], target),
      }),
      nativePerformanceNow: sinceStart,
      setTimeout: (run: Work, ms = 0, ...args: unknown[]) => this.after(ms, () => run(...args)),
      setInterval: (run: Work, ms = 0, ...args: unknown[]) =>
        this.after(ms, () => run(...args), Math.max(1, ms)),
      requestAnimationFrame: (run: Work) => this.after(FRAME_MS, () => run(sinceStart())),
      clearTimeout: this.cancel,
      clearInterval: this.cancel,
      cancelAnimationFrame: this.cancel,
    });
  }
}
