import { expect, test } from 'vitest';
import { FakeHost, fakeAgent, refusal } from './bridge.fixture.js';
import { pagesOf, readPages } from './read-pages.js';

const requests = (host: FakeHost) => host.requests.map(({ input }) => input);

async function models(host: FakeHost, signal?: AbortSignal): Promise<string[]> {
  const found: string[] = [];
  for await (const page of pagesOf(host.api, 'provider.models', { limit: 2 }, { signal })) found.push(...page.models);
  return found;
}

/** Gives one model a page, and the cursors in order. */
function modelHost(...cursors: (string | null)[]): FakeHost {
  const host = new FakeHost();
  let page = 0;
  host.answers['provider.models'] = () => {
    const nextCursor = cursors[page++] ?? null;
    return { provider: 'openai', models: [`m${page}`], nextCursor, complete: nextCursor === null, total: 3 };
  };
  return host;
}

test('reads on by cursor until the last page, and never in a circle', async () => {
  const host = modelHost('b', 'c');
  expect(await models(host)).toEqual(['m1', 'm2', 'm3']);
  expect(requests(host)).toEqual([{ limit: 2 }, { limit: 2, cursor: 'b' }, { limit: 2, cursor: 'c' }]);
  await expect(models(modelHost('b', 'b', 'b'))).rejects.toThrow('could not be fully loaded');
});

test('a read that nobody waits for asks for no further page', async () => {
  const host = modelHost('b', 'c');
  const left = new AbortController();
  const reading = models(host, left.signal);
  left.abort();
  await expect(reading).rejects.toThrow();
  expect(requests(host)).toHaveLength(1);
});

test('a text in pieces is of one state: what changes in between is refused', async () => {
  const host = new FakeHost();
  const agent = fakeAgent({ id: 'long', name: 'Long', purpose: 'x'.repeat(900) });
  host.agents = [agent];
  expect(JSON.parse(await readPages(host.api, 'agents.inspect', { agentId: 'long' }))).toEqual(agent);
  expect(requests(host)[1]).toEqual({ agentId: 'long', expectedRevision: 1, offset: 800 });

  const { 'agents.inspect': inspect } = host.answers;
  host.answers['agents.inspect'] = (input) => {
    if (input.offset) host.agents = [{ ...agent, revision: 2 }];
    return inspect?.(input) ?? refusal('INTERNAL_ERROR', 'agents.inspect');
  };
  await expect(readPages(host.api, 'agents.inspect', { agentId: 'long' })).rejects.toThrow();
});
