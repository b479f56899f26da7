/** One measurement in a table. */
export interface Figure {
  what: string;
  /** One time, or those of several runs: then their median is judged, and the worst is printed beside it. */
  ms: number | readonly number[];
  /** Maximum time in milliseconds. */
  limit?: number;
  note?: string;
}

/** Measures `work` several times. */
export const timed = (
  work: () => unknown,
  count = 3,
  before: () => unknown = () => undefined,
): Promise<number[]> =>
  runs(async () => {
    await before();
    const start = performance.now();
    await work();
    return performance.now() - start;
  }, count);

/** Repeats a measurement, because a single short time can vary by half. */
export async function runs(measure: () => Promise<number>, count = 3): Promise<number[]> {
  const times: number[] = [];
  while (times.length < count) times.push(await measure());
  return times;
}

/** Returns the median; of an even number of times, the greater of the two in the middle. */
export function median(ms: Figure['ms']): number {
  const times = [ms].flat().sort((a, b) => a - b);
  return times[Math.floor(times.length / 2)] ?? Number.NaN;
}

const milliseconds = (value: number) => `${value < 10 ? value.toFixed(1) : Math.round(value)} ms`;

export function printFigures(title: string, figures: readonly Figure[]): void {
  const lines = figures.map(({ what, ms, limit, note = '' }) => {
    const middle = median(ms);
    const times = [ms].flat();
    const remarks = [
      limit !== undefined && `${middle <= limit ? 'ok  ' : 'SLOW'} (limit ${milliseconds(limit)})`,
      times.length > 1 && `worst ${milliseconds(Math.max(...times))}`,
      note,
    ];
    return `  ${what.padEnd(58)}${milliseconds(middle).padStart(9)}  ${remarks.filter(Boolean).join('  ')}`.trimEnd();
  });
  process.stdout.write(`\n${title}\n${lines.join('\n')}\n`);
}
