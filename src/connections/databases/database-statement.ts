import { isMainThread, Worker, workerData } from 'node:worker_threads';
import { CollectedRows } from './statement/collected-rows.js';
import type { Fault } from './statement/failure.js';
import { type Statement, StatementError, type StatementReply, type StatementRequest } from './statement/statement.js';

// The program of a process that runs one statement, answers, and ends.

interface Engine {
  /** SQLite holds the thread and hears no signal: the host ends its process. */
  run(statement: Statement<never>, found: CollectedRows, cancelled: AbortSignal): Promise<void> | void;
  failureOf(error: { code?: unknown }, sql: string): Fault;
}

/** Only one of the clients is loaded: they take longer than many a statement. */
const engines: Readonly<Record<Statement['config']['engine'], () => Promise<Engine>>> = {
  sqlite: () => import('./statement/sqlite.js'),
  postgresql: () => import('./statement/postgresql.js'),
  mssql: () => import('./statement/sql-server.js'),
};
const cancelled = new AbortController();
/** Later than every limit of the host's own. */
const SPARE_MS = 15_000;
const MAX_MEMORY = 512 * 2 ** 20;

if (isMainThread) {
  process.once('disconnect', () => process.exit());
  process.on('message', async (request: StatementRequest) => {
    if ('cancel' in request) return cancelled.abort();
    const limits: Limits = { host: process.ppid, timeoutMs: request.timeoutMs + SPARE_MS };
    new Worker(new URL(import.meta.url), { workerData: limits }).unref();
    const answer = await replyTo(request);
    const reply: StatementReply = cancelled.signal.aborted ? { ok: false, code: 'cancelled' } : answer;
    process.send?.(reply, () => process.exit()); // whatever is still open
  });
} else {
  keepWithin(workerData);
}

async function replyTo(statement: Statement): Promise<StatementReply> {
  const found = new CollectedRows(statement.maxRows);
  const engine = await engines[statement.config.engine]();
  if (cancelled.signal.aborted) return { ok: false, code: 'cancelled' }; // nobody hears of it any more
  try {
    await engine.run(statement as Statement<never>, found, cancelled.signal);
    const { columns, rows, truncated } = found;
    return { ok: true, columns, rows, truncated };
  } catch (error) {
    const isOurs = error instanceof StatementError;
    return { ok: false, ...(isOurs ? { code: error.code } : engine.failureOf(Object(error), statement.sql)) };
  }
}

interface Limits {
  readonly host: number;
  readonly timeoutMs: number;
}

/**
 * In a thread of its own, since a busy one notices neither that the host is gone nor how much memory a single value takes.
 */
function keepWithin({ host, timeoutMs }: Limits): void {
  const end = performance.now() + timeoutMs;
  setInterval(() => {
    const isOver = performance.now() > end || process.ppid !== host || process.memoryUsage.rss() > MAX_MEMORY;
    if (isOver) process.kill(process.pid, 'SIGKILL');
  }, 50);
}
