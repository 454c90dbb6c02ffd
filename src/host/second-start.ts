import { connect } from 'node:net';

/** Asks the application that listens at one of the paths to show its window, and waits until it has answered. */
export async function showRunning(paths: readonly string[]): Promise<void> {
  for (const path of paths) if (await show(path)) return;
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
