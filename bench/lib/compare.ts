/** One line of a benchmark: how long the app takes, and the same work done in the barest way. */
export interface Comparison {
  name: string;
  app: () => unknown;
  bare: () => unknown;
}

const RUNS = 15;

/**
 * Runs both sides by turns, so that whatever else the machine does slows them alike, and prints the medians.
 * `settle` finishes, outside the measured time, what the run before left to be done.
 */
export function compare(comparisons: Comparison[], settle: () => void): void {
  const rows = comparisons.map(({ name, app, bare }) => {
    const times = { app: [] as number[], bare: [] as number[] };
    app();
    bare();
    for (let run = 0; run < RUNS; run += 1) {
      settle();
      times.app.push(timed(app));
      settle();
      times.bare.push(timed(bare));
    }
    const [appTime, bareTime] = [median(times.app), median(times.bare)];
    return {
      '': name,
      'app (ms)': appTime.toFixed(2),
      'bare (ms)': bareTime.toFixed(2),
      ratio: (appTime / bareTime).toFixed(2),
    };
  });
  printTable(rows);
}

export function timed(work: () => unknown): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

export function median(times: number[]): number {
  return times.sort((a, b) => a - b)[times.length >> 1]!;
}

/** The first column is aligned to the left, the others to the right. */
export function printTable(rows: Record<string, string>[]): void {
  const names = Object.keys(rows[0] ?? {});
  const lines = [names, ...rows.map((row) => names.map((name) => row[name] ?? ''))];
  const widths = names.map((_, column) => Math.max(...lines.map((line) => line[column]!.length)));
  for (const line of lines) {
    const cells = line.map((cell, column) =>
      column === 0 ? cell.padEnd(widths[column]!) : cell.padStart(widths[column]!),
    );
    console.log(cells.join('   '));
  }
}
