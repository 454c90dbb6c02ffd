import { stat } from 'node:fs/promises';
import { connect } from 'node:net';
import { programFile } from '../kernel/program-file.js';

/**
 * Asks the application that listens at one of the paths to show its window, and waits until it has answered. Gives whether
 * it is older than its programs: it goes on with what it has loaded, and may fail at the rest. Undefined when it is ending.
 */
export async function showRunning(paths: readonly string[]): Promise<{ isOutdated: boolean } | undefined> {
  for (const path of paths) if (await show(path)) return { isOutdated: await isOutdated(path) };
  return undefined;
}

async function isOutdated(path: string): Promise<boolean> {
  const [address, program] = await Promise.all([
    stat(path).catch(() => undefined), // Windows has no file for it
    stat(programFile('host.js', import.meta.url)),
  ]);
  return !!address?.birthtimeMs && address.birthtimeMs < program.mtimeMs;
}

/** Gives whether anybody is there and stays. */
function show(path: string): Promise<boolean> {
  return new Promise((resolve) => {
    let reply = '';
    const socket = connect(path).setEncoding('utf8');
    socket.on('data', (text) => {
      reply += text;
      if (reply.endsWith('\n')) socket.destroy();
    });
    socket.on('error', () => {}); // it has just ended
    socket.on('close', () => resolve(reply !== '' && !reply.includes('"APP_UNAVAILABLE"')));
    socket.setTimeout(5_000, () => {
      reply = 'none yet'; // it is starting, or busy
      socket.destroy();
    });
    // Not ended: Windows closes such a pipe after 50 ms, and a closed window takes longer to come.
    socket.write(`${JSON.stringify({ operation: 'desktop.show' })}\n`);
  });
}
