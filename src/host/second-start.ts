import { stat } from 'node:fs/promises';
import { connect } from 'node:net';
import { programFile } from '../kernel/program-file.js';

/**
 * Asks the application that listens at one of the paths to show its window, and waits until it has answered. Gives whether
 * it is older than its programs: it goes on with what it has loaded, and may fail at the rest.
 */
export async function showRunning(paths: readonly string[]): Promise<{ isOutdated: boolean }> {
  for (const path of paths) if (await show(path)) return { isOutdated: await isOutdated(path) };
  return { isOutdated: false };
}

async function isOutdated(path: string): Promise<boolean> {
  const [address, program] = await Promise.all([
    stat(path).catch(() => undefined), // Windows has no file for it
    stat(programFile('host.js', import.meta.url)),
  ]);
  return !!address?.birthtimeMs && address.birthtimeMs < program.mtimeMs;
}

/** Gives whether anybody was there. */
function show(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    let isServed = false;
    const socket = connect(path, () => {
      isServed = true;
    }).resume();
    socket.on('error', () => {}); // it has just ended, which the user sees better than we could tell
    socket.on('close', () => resolve(isServed));
    socket.setTimeout(5_000, () => socket.destroy());
    socket.end(`${JSON.stringify({ operation: 'desktop.show' })}\n`);
  });
}
