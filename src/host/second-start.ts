import { stat } from 'node:fs/promises';
import { connect } from 'node:net';
import { type Envelope, errorMetadata, type FailureRecord } from '../contracts/failure.js';
import { programFile } from '../kernel/program-file.js';

interface RunningApplication {
  /** The application is older than its programs: it goes on with what it has loaded, and may fail at the rest. */
  readonly isOutdated: boolean;
  /** Why the application's window does not come. */
  readonly obstacle: string | undefined;
}

/**
 * Asks the application that listens at one of the paths to show its window, and waits until it has answered. Undefined when it
 * is ending.
 */
export async function showRunning(paths: readonly string[]): Promise<RunningApplication | undefined> {
  for (const path of paths) {
    const answer = await show(path);
    if (answer) return { isOutdated: await isOutdated(path), obstacle: answer.error && reasonOf(answer.error) };
  }
  return undefined;
}

/** The message of a failure without the words that all of its kind have. */
const reasonOf = ({ code, message }: FailureRecord): string => message.replace(errorMetadata[code].message, '').trim();

async function isOutdated(path: string): Promise<boolean> {
  const [address, program] = await Promise.all([
    stat(path).catch(() => undefined), // Windows has no file for it
    stat(programFile('host.js', import.meta.url)),
  ]);
  return !!address?.birthtimeMs && address.birthtimeMs < program.mtimeMs;
}

/** Undefined when nobody is there who stays. */
function show(path: string): Promise<{ readonly error?: FailureRecord } | undefined> {
  return new Promise((resolve) => {
    let reply = '';
    const socket = connect(path).setEncoding('utf8');
    socket.on('data', (text) => {
      reply += text;
      if (reply.endsWith('\n')) socket.destroy();
    });
    socket.on('error', () => {}); // it has just ended
    socket.on('close', () => {
      const envelope: Envelope | undefined = reply.endsWith('\n') ? JSON.parse(reply) : undefined;
      const error = envelope?.ok === false ? envelope.error : undefined;
      resolve(envelope && error?.code !== 'APP_UNAVAILABLE' ? { error } : undefined);
    });
    socket.setTimeout(5_000, () => {
      resolve({}); // it is starting, or busy
      socket.destroy();
    });
    // Not ended: Windows closes such a pipe after 50 ms, and a closed window takes longer to come.
    socket.write(`${JSON.stringify({ operation: 'desktop.show' })}\n`);
  });
}
