import { afterAll } from 'vitest';

interface Row {
  measured: string;
  baseline: string;
  ratio?: string;
  budget: string;
}
const rows: Record<string, Row> = {};
afterAll(() => console.table(rows));

export const note = (path: string, row: Row): void => {
  rows[path] = row;
};

/** Work that knows better when its clock ran gives the milliseconds itself. */
export type Work = () => Promise<unknown>;

export async function millisecondsOf(work: Work): Promise<number> {
  const start = performance.now();
  const own = await work();
  return typeof own === 'number' ? own : performance.now() - start;
}

/** Notes the median of each. Both take turns, so that a busy moment strikes both. */
export async function compare(
  path: string,
  { measured, baseline, budget, rounds = 9 }: { measured: Work; baseline: Work; budget: string; rounds?: number },
): Promise<void> {
  const own: number[] = [];
  const other: number[] = [];
  for (let round = 0; round < rounds; round++) {
    own.push(await millisecondsOf(measured));
    other.push(await millisecondsOf(baseline));
  }
  noteMedians(path, own, other, budget);
}

export function noteMedians(path: string, own: readonly number[], other: readonly number[], budget: string): void {
  const ratio = (median(own) / median(other)).toFixed(2);
  note(path, { measured: shown(median(own)), baseline: shown(median(other)), ratio, budget });
}

const median = (times: readonly number[]): number =>
  times.toSorted((left, right) => left - right)[times.length >> 1] ?? Number.NaN;

const shown = (milliseconds: number): string => `${milliseconds.toFixed(milliseconds < 10 ? 1 : 0)} ms`;
