import {
  type AgentSession,
  createAgentSession,
  type Model,
  SessionManager,
  type StreamOptions,
} from '@ulmira/pi-runtime';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import type { CacheSettingsSchema } from '../contracts/models/cache.js';
import { layRequests } from './request-layers.js';
import { retainCache, SessionCache } from './session-cache.js';

const model: Model = {
  provider: 'anthropic',
  id: 'm',
  name: 'M',
  api: 'anthropic-messages',
  baseUrl: 'https://example.com',
  input: ['text'],
  reasoning: false,
  contextWindow: 1000,
  maxTokens: 100,
  cost: { input: 1, output: 1, cacheRead: 0, cacheWrite: 1 },
  promptCache: { short: 300, long: 3600 },
};

let session: AgentSession;
let manager: SessionManager;
let sent: WorkerEvent[];
let asked: StreamOptions[];
beforeEach(async () => {
  vi.useFakeTimers();
  sent = [];
  asked = [];
  manager = SessionManager.inMemory('/');
  const deredUrezuvo = { getAuth: async () => undefined };
  ({ session } = await createAgentSession({ model, deredUrezuvo, sessionManager: manager }));
  session.agent.streamFunction = (_model, _context, options) => {
    asked.push(options);
    return new ReadableStream();
  };
});
afterEach(() => {
  session.dispose();
  vi.useRealTimers();
});

function bind(settings: Partial<CacheSettingsSchema> = {}): SessionCache {
  const complete: CacheSettingsSchema = { retention: 'long', warming: 'idle', showNotices: false, ...settings };
  return new SessionCache(session, complete, 'one', (event) => sent.push(event));
}
const states = () => sent.flatMap((event) => (event.type === 'cache_status' ? [event.state] : []));

test('the state is told once for each change and each execution', () => {
  const cache = bind();
  vi.advanceTimersByTime(5000);
  expect(states()).toMatchObject([{ executionId: 'one', lifetimeSeconds: 3600, effective: { warming: 'idle' } }]);
  cache.stop();
  cache.stop();
  expect(states().slice(1)).toMatchObject([{ executionId: 'one', effective: { warming: 'off' } }]);
  cache.setOwner('two');
  vi.advanceTimersByTime(5000);
  expect(states().slice(2)).toMatchObject([{ executionId: 'two', effective: { warming: 'idle' } }]);
  cache.dispose();
  session.setCacheWarmingMode('streaming');
  vi.advanceTimersByTime(5000);
  expect(states()).toHaveLength(3);
});

test.each([
  ['none', 'short', null],
  ['short', 'short', 300],
  ['long', 'long', 3600],
] as const)('retention "%s" reaches every request', (retention, PI_CACHE_RETENTION, lifetimeSeconds) => {
  const cache = bind({ retention, showNotices: true });
  layRequests(session, [retainCache({ retention })]);
  session.agent.streamFunction(model, { systemPrompt: '', messages: [], tools: [] }, { env: { A: 'b' } });
  cache.report();
  cache.dispose();
  expect(asked).toMatchObject([{ cacheRetention: retention, env: { A: 'b', PI_CACHE_RETENTION } }]);
  expect(sent).toMatchObject([
    { type: 'cache_status', state: { lifetimeSeconds, effective: { warming: 'idle' } } },
    { type: 'trace', event: { label: 'Prompt cache warming' } },
  ]);
  expect(session.cacheWarmingStatus.reason === 'Cache warming is off.').toBe(retention === 'none');
});

test('what warming costs is told, unless it cost nothing', () => {
  const cache = bind();
  const cost = { input: 0, output: 0, cacheRead: 0.01, cacheWrite: 0, total: 0.01 };
  const spent = { type: 'usage', kind: 'cache_warm', provider: 'anthropic', model: 'm' } as const;
  const usage = { input: 0, output: 1, cacheRead: 99, cacheWrite: 0, totalTokens: 100, cost };
  const { id: entryId } = manager.append({ ...spent, usage });
  manager.append({ ...spent, usage: { ...usage, totalTokens: 0 } });
  manager.append({ ...spent, kind: 'compaction', usage });
  cache.dispose();
  const { cost: _, ...counted } = usage;
  expect(sent).toEqual([
    { type: 'cache_usage', executionId: 'one', entryId, usage: { ...counted, estimatedUSD: 0.01 } },
  ]);
});
