import { connect } from 'node:net';

/** Asks the application that listens at `path` to show its window, and waits until it has answered. */
export function showRunning(path: string): Promise<void> {
  return new Promise((resolve) => {
    const socket = connect(path).resume();
    socket.on('error', () => {}); // it has just ended, which the user sees better than we could tell
    socket.on('close', () => resolve());
    socket.setTimeout(5_000, () => socket.destroy());
    socket.end(`${JSON.stringify({ operation: 'desktop.show' })}\n`);
  });
}
