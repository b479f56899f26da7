/** One line of a table of figures. */
export interface Figure {
  what: string;
  ms: number;
  /** The most it may take. */
  limit?: number;
  note?: string;
}

/** The best of a few runs: what else the machine does only ever adds time. */
export async function timed(
  work: () => unknown,
  runs = 3,
  before: () => unknown = () => undefined,
): Promise<number> {
  let best = Infinity;
  for (let run = 0; run < runs; run++) {
    await before();
    const start = performance.now();
    await work();
    best = Math.min(best, performance.now() - start);
  }
  return best;
}

const milliseconds = (value: number) => `${value < 10 ? value.toFixed(1) : Math.round(value)} ms`;

export function printFigures(title: string, figures: readonly Figure[]): void {
  const lines = figures.map(({ what, ms, limit, note = '' }) => {
    const judged =
      limit === undefined ? '' : `${ms <= limit ? 'ok ' : 'SLOW'}  (limit ${milliseconds(limit)})`;
    return `  ${what.padEnd(58)}${milliseconds(ms).padStart(9)}  ${judged} ${note}`.trimEnd();
  });
  process.stdout.write(`\n${title}\n${lines.join('\n')}\n`);
}
