import { constants } from 'node:os';
import type { Disposal } from '../kernel/disposal.js';

const PART_MS = 3_000;
const QUIT_MS = 10_000;

export const closeParts = (parts: Disposal) => parts.close(PART_MS);

/** Closes everything and ends the process, with or without the parts that hang. */
export async function quit(parts: Disposal, exitCode = 0): Promise<never> {
  setTimeout(() => process.exit(1), QUIT_MS);
  const left = await closeParts(parts);
  for (const part of left) console.error(part.cause ? part : part.message);
  process.exit(exitCode || Number(left.length > 0));
}

const ECHO_MS = 500;

/** The first signal asks the application to quit, a second one no longer asks. */
export function quitOnSignals(parts: Disposal): void {
  let askedAt: number | undefined;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      if (askedAt === undefined) {
        askedAt = performance.now();
        void quit(parts);
      } else if (performance.now() - askedAt > ECHO_MS) {
        // Sooner it is the same Ctrl+C: npm passes on what the terminal has sent to us as well.
        process.exit(128 + constants.signals[signal]);
      }
    });
  }
}
