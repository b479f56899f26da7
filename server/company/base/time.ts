export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

const two = (value: number) => String(value).padStart(2, '0');

/**
 * The service's clock and time zone. Its own timestamps are stored as epoch milliseconds and sent in the format
 * of `iso`; days are `YYYY-MM-DD` in the service's time zone.
 */
export class ServiceTime {
  private readonly parts: Intl.DateTimeFormat;

  constructor(
    readonly now: () => number,
    readonly zone: string,
  ) {
    this.parts = new Intl.DateTimeFormat('en-US', {
      timeZone: zone,
      hourCycle: 'h23',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
      hour: 'numeric',
      minute: 'numeric',
      second: 'numeric',
    });
  }

  /** Returns how far local time is ahead of UTC at that moment, in milliseconds. */
  private offset(ms: number): number {
    const part: Record<string, number> = {};
    for (const { type, value } of this.parts.formatToParts(ms)) part[type] = Number(value);
    const local = Date.UTC(part.year!, part.month! - 1, part.day!, part.hour!, part.minute!, part.second!);
    return local - Math.floor(ms / SECOND) * SECOND;
  }

  /** Formats a moment as `2026-03-06T02:30:00+08:00`. */
  iso(ms = this.now()): string {
    const offset = this.offset(ms);
    const minutes = Math.abs(offset) / MINUTE;
    const sign = offset < 0 ? '-' : '+';
    return `${new Date(ms + offset).toISOString().slice(0, 19)}${sign}${two(Math.floor(minutes / 60))}:${two(minutes % 60)}`;
  }

  /** Formats the day of a moment as `2026-03-06`. */
  day(ms = this.now()): string {
    return this.iso(ms).slice(0, 10);
  }

  /** Formats a moment as `2026-03-06 02:30`. */
  minute(ms = this.now()): string {
    return this.iso(ms).slice(0, 16).replace('T', ' ');
  }

  /** Parses a date to epoch milliseconds; null if invalid. The service's time zone is the default. */
  parse(text: unknown): number | null {
    if (typeof text !== 'string') return null;
    const match = /^(\d{4}-\d{2}-\d{2})(?:[T ](\d{2}:\d{2})(:\d{2}(?:\.\d+)?)?(Z|[+-]\d{2}:?\d{2})?)?$/i.exec(
      text.trim(),
    );
    if (!match) return null;
    const [, day, clock = '00:00', seconds = ':00', zone] = match;
    const midnight = Date.parse(`${day}T00:00Z`);
    const ms = Date.parse(`${day}T${clock}${seconds}${zone ?? 'Z'}`);
    // The built-in parser reads 30 February as 2 March.
    if (Number.isNaN(ms) || new Date(midnight).toISOString().slice(0, 10) !== day) return null;
    return zone ? ms : ms - this.offset(ms - this.offset(ms));
  }
}
