/** Progress of a running download. */
export interface TransferProgress {
  /** Progress from 0 to 100; stays 0 while the total is unknown. */
  percent: number;
  speedBps: number;
  writtenBytes: number;
  /** Size of the whole file; 0 when unknown. */
  totalBytes: number;
  /** Remaining time; infinite when it can't be worked out. */
  etaSeconds: number;
}

/** Minimum time over which the speed is measured, and the weight of a new measurement in the average. */
const SAMPLE_SECONDS = 0.3;
const NEW_SAMPLE_WEIGHT = 0.4;
/** Minimum time between two reports, to keep them readable. Near the end, each step is reported. */
const REPORT_EVERY_MS = 150;
const END_PERCENT = 99.5;

/** Returns a function that turns download events into progress reports; null for an event without one. */
export function transferMeter(startedAt: number) {
  let sample = { at: startedAt, bytes: 0 };
  let speedBps = 0;
  let reportedAt = -Infinity;

  return (writtenBytes: number, announcedBytes: number, now: number): TransferProgress | null => {
    const seconds = (now - sample.at) / 1000;
    if (seconds >= SAMPLE_SECONDS) {
      const rate = (writtenBytes - sample.bytes) / seconds;
      speedBps = speedBps === 0 ? rate : speedBps * (1 - NEW_SAMPLE_WEIGHT) + rate * NEW_SAMPLE_WEIGHT;
      sample = { at: now, bytes: writtenBytes };
    }
    const totalBytes = Math.max(0, announcedBytes);
    const percent = totalBytes > 0 ? Math.min(100, (writtenBytes / totalBytes) * 100) : 0;
    if (now - reportedAt < REPORT_EVERY_MS && percent < END_PERCENT) return null;
    reportedAt = now;
    const remaining = totalBytes > 0 ? totalBytes - writtenBytes : 0;
    const etaSeconds = remaining > 0 && speedBps > 0 ? remaining / speedBps : Infinity;
    return { percent, speedBps, writtenBytes, totalBytes, etaSeconds };
  };
}

const MEGABYTE = 1024 * 1024;

export function fmtMB(bytes?: number): string {
  if (!bytes || bytes < 0) return '0';
  const megabytes = bytes / MEGABYTE;
  return megabytes.toFixed(megabytes >= 100 ? 0 : 1);
}

export const fmtSpeed = (bytesPerSecond: number): string =>
  bytesPerSecond > 0 ? `${(bytesPerSecond / MEGABYTE).toFixed(1)} MB/s` : '—';

export function fmtEta(seconds: number): string {
  if (!Number.isFinite(seconds) || seconds <= 0) return '—';
  if (seconds < 60) return `${Math.ceil(seconds)} 秒`;
  const whole = Math.round(seconds);
  const rest = whole % 60;
  return `${Math.floor(whole / 60)} 分${rest > 0 ? ` ${rest} 秒` : ''}`;
}
