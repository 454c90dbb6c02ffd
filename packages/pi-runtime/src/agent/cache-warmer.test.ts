import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Model, Tool, Usage } from '../types.js';
import { calls, fails, type ScriptedAnswer, says, scriptedModel, scriptedSession } from './scripted-session.fixture.js';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }));
afterEach(() => void vi.useRealTimers());

const MINUTE = 60_000;
const used = (cacheRead: number, input = 0): ScriptedAnswer => ({
  usage: {
    input,
    output: 1,
    cacheRead,
    cacheWrite: 0,
    totalTokens: 1 + input + cacheRead,
    cost: { total: 0.11 },
  } as Usage,
});
const first = says('Hello.', used(0, 100_000));
const hit = says('', used(100_000));

it('repeats the newest request before the provider forgets it, until that no longer pays', async () => {
  const { session, requests, events } = scriptedSession([first, ...Array(20).fill(hit)]);
  session.setCacheWarmingMode('idle');
  expect(session.cacheWarmingStatus).toMatchObject({ state: 'inactive', reason: expect.any(String) });
  const start = Date.now();
  await session.prompt('Hi');
  expect(session.cacheWarmingStatus).toEqual({
    state: 'scheduled',
    nextWarmAt: start + 4.5 * MINUTE,
    expectedSavingsUSD: expect.closeTo(0.8),
  });

  await vi.advanceTimersByTimeAsync(4.5 * MINUTE);
  expect(requests[1]).toMatchObject({ messages: requests[0]?.messages, maxTokens: 16 });
  expect(events.at(-1)).toMatchObject({ type: 'entry_appended', entry: { type: 'usage', kind: 'cache_warm' } });
  expect(session.cacheWarmingStatus.expectedSavingsUSD).toBeCloseTo(0.69);
  await vi.advanceTimersByTimeAsync(120 * MINUTE);
  expect(requests).toHaveLength(9);
  expect(session.cacheWarmingStatus.state).toBe('inactive');
});

it.each<[string, ScriptedAnswer, RegExp]>([
  ['fails', fails('401 invalid_api_key'), /401 invalid_api_key/],
  ['reads nothing from the cache', says('', used(0, 100_000)), /did not find/],
])('gives up when a repeated request %s', async (_name, answer, reason) => {
  const { session, requests } = scriptedSession([first, answer]);
  session.setCacheWarmingMode('idle');
  await session.prompt('Hi');
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(requests).toHaveLength(2);
  expect(session.cacheWarmingStatus).toMatchObject({ state: 'inactive', reason: expect.stringMatching(reason) });
});

it('keeps the cache through a long tool call, and in the mode "streaming" no longer than the run', async () => {
  const slow: Tool = {
    name: 'build',
    label: 'Build',
    description: 'Takes a while',
    parameters: { type: 'object' },
    execute: async () => {
      await vi.advanceTimersByTimeAsync(6 * MINUTE);
      return { content: [] };
    },
  };
  const answers = [{ ...calls('build'), ...used(0, 100_000) }, hit, says('Built.', used(100_000))];
  const { session, requests } = scriptedSession(answers, { tools: [slow] });
  session.setCacheWarmingMode('streaming');
  await session.prompt('Build');
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(requests.map(({ maxTokens }) => maxTokens)).toEqual([undefined, 16, undefined]);
  expect(session.cacheWarmingStatus.state).toBe('inactive');
});

it.each<[string, Partial<Model>]>([
  ['without a cache of a known lifetime', { promptCache: undefined }],
  ['whose cache holds for one budget of thoughts', { id: 'anthropic/claude-haiku-4.5', reasoning: true }],
])('does nothing for a model %s', async (_name, model) => {
  const { session } = scriptedSession([first], { model: { ...scriptedModel, ...model } });
  session.setThinkingLevel('high');
  session.setCacheWarmingMode('idle');
  await session.prompt('Hi');
  expect(session.cacheWarmingStatus.state).toBe('inactive');
  expect(vi.getTimerCount()).toBe(0);
});
