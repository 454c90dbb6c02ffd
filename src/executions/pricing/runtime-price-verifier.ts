import { randomUUID } from 'node:crypto';
import type { UsageSchema } from '../../contracts/executions/analysis.js';
import { AgentRuntime } from '../agent-runtime.js';
import type { Execution } from '../execution.js';
import type { WorkerHandle } from '../workers/worker-handle.js';

const LIMIT_MS = 90_000;

/** Asks a model. Gives its answer and what that has used. */
export type PriceVerifier = (
  prompt: string,
  profile: Execution['profile'],
  signal: AbortSignal,
) => Promise<{ readonly text: string; readonly usage: UsageSchema | null }>;

/** Each question has a runtime of its own: it is no execution of the user's, and nobody waits for its worker. */
export const runtimePriceVerifier =
  (fork: () => WorkerHandle): PriceVerifier =>
  async (prompt, profile, signal) => {
    const runtime = new AgentRuntime({ fork, timeoutMs: () => LIMIT_MS });
    const stop = () => void runtime.stopAll();
    signal.addEventListener('abort', stop, { once: true });
    try {
      const target = { id: `price-${randomUUID()}`, name: 'Price verification', kind: 'ask' } as const;
      const { outcome, text } = await runtime.run({ target, prompt, profile });
      if (outcome.status !== 'succeeded') throw new Error('Price verification did not complete.');
      return { text, usage: totalUsage(runtime.analysis(outcome.id)?.usage ?? []) };
    } finally {
      signal.removeEventListener('abort', stop);
      runtime.dispose();
    }
  };

const totalUsage = (rows: readonly UsageSchema[]): UsageSchema | null =>
  rows.length === 0
    ? null
    : rows.reduce((sum, row) => ({
        input: sum.input + row.input,
        output: sum.output + row.output,
        cacheRead: sum.cacheRead + row.cacheRead,
        cacheWrite: sum.cacheWrite + row.cacheWrite,
        totalTokens: sum.totalTokens + row.totalTokens,
        estimatedUSD:
          sum.estimatedUSD === null || row.estimatedUSD === null ? null : sum.estimatedUSD + row.estimatedUSD,
      }));
