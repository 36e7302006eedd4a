/**
 * Measures times for benchmarks. A benchmark prints ratios of times that were measured alternately in one run, and
 * never passes or fails.
 */

type Work = () => unknown;

export function percentile(values: readonly number[], fraction: number): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * fraction))] ?? Number.NaN;
}

export function median(values: readonly number[]): number {
  return percentile(values, 0.5);
}

/** How long the work takes, in milliseconds. */
export async function time(work: Work): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/**
 * The median time of each contender. They run alternately, after a first round that isn't measured, so that other load
 * affects all of them equally.
 */
export async function sideBySide<Name extends string>(
  rounds: number,
  contenders: Record<Name, Work>,
): Promise<Record<Name, number>> {
  const runs = Object.entries<Work>(contenders).map(([name, work]) => ({ name, work, times: [] as number[] }));
  for (let round = 0; round <= rounds; round++) {
    for (const { work, times } of runs) times.push(await time(work));
  }
  return Object.fromEntries(runs.map(({ name, times }) => [name, median(times.slice(1))])) as Record<Name, number>;
}

export function printRatio(what: string, measured: number, against: string, baseline: number, unit = "ms"): void {
  const amount = (value: number) => `${value.toFixed(value < 10 ? 2 : 0)} ${unit}`;
  // There is no ratio to a time that is too short to be measured.
  const ratio = baseline > 0 ? `${(measured / baseline).toFixed(2)} × ${against}` : `beside ${against}`;
  console.log(`${what}: ${ratio} (${amount(measured)} against ${amount(baseline)})`);
}
