import { fileURLToPath } from 'node:url';
import { closeOf, killGroup, startGroup } from '../../kernel/process-group.js';
import { ConnectionReadError } from '../errors.js';
import { DatabaseError } from './database-error.js';
import type { Statement, StatementReply, StatementRequest, StatementResult } from './statement/statement.js';

/** How long a server has to confirm that it has ended a statement. */
const CANCEL_MS = 5_000;
/** For the clients of servers. SQLite may need more for one large value. */
const MEMORY_MB = 64;

/** Runs one statement in a process of its own, which has ended when this returns. */
export async function runStatement(program: URL, statement: Statement, signal: AbortSignal): Promise<StatementResult> {
  const isFile = statement.config.engine === 'sqlite';
  const limits = isFile ? [] : [`--max-old-space-size=${MEMORY_MB}`];
  const child = startGroup(process.execPath, [...limits, fileURLToPath(program)], { env: process.env, messages: true });
  child.stdout.resume();
  child.stderr.resume();
  const closed = closeOf(child);
  const send = (request: StatementRequest) => child.connected && child.send(request, () => {}); // its end tells

  const settled = new AbortController();
  let grace: NodeJS.Timeout | undefined;
  try {
    return await new Promise<StatementResult>((resolve, reject) => {
      const stop = () => {
        if (isFile) return reject(stoppedFor(signal.reason));
        send({ cancel: true });
        grace = setTimeout(() => reject(new DatabaseError('cancellation-unconfirmed')), CANCEL_MS);
      };
      child.once('message', (reply: StatementReply) =>
        reply.ok ? resolve(reply) : reject(new DatabaseError(reply.code, reply.name)),
      );
      child.once('error', () => reject(new DatabaseError('database-worker-failed')));
      void closed.then(() =>
        reject(new DatabaseError(`database-worker-${child.exitCode === 0 ? 'stopped' : 'failed'}`)),
      );
      send(statement);
      if (signal.aborted) stop();
      else signal.addEventListener('abort', stop, { once: true, signal: settled.signal });
    });
  } finally {
    settled.abort();
    clearTimeout(grace);
    killGroup(child);
    await closed;
  }
}

const stoppedFor = (reason: unknown): Error =>
  reason instanceof DOMException && reason.name === 'TimeoutError'
    ? new DatabaseError('timeout')
    : new ConnectionReadError('cancelled');
