import { expect, test, vi } from 'vitest';
import type { KivoAnswer } from '../../models/kivo.js';
import { type RoutingCandidate, routeAgent } from './agent-routing.js';
import { RouteDecisions } from './route-decisions.js';

const candidate = (id: string): RoutingCandidate => ({ id, name: 'Notes', kind: 'agent', purpose: 'p', when: 'w' });
const many = (count: number) => Array.from({ length: count }, (_, index) => candidate(`agent-${index}`));
const kivo = (answer: KivoAnswer | null, enabled = true) => ({ enabled, choose: vi.fn(async () => answer) });
const fallback = (reason: string) => ({ source: 'language-model', reason });

test.each([
  ['agent-1', 0.7, { source: 'kivo', targetId: 'agent-1' }],
  ['agent-1', 0.69, fallback('no-decision')],
  ['none', 0.95, fallback('no-decision')],
])('the choice %s with confidence %d', async (choice, confidence, decision) => {
  expect(await routeAgent(kivo({ choice, confidence }), 'request', 'context', many(2))).toEqual(decision);
});

test('tells the chooser what each agent is for, and nothing when it is off or the input is too large', async () => {
  const chooser = kivo(null);
  const capability = { summary: 's', limitations: 'l', status: 'observed', revision: 1, updatedAt: null } as const;
  await routeAgent(chooser, 'request', 'context', [{ ...candidate('a'), capability }, candidate('b')]);
  expect(chooser.choose).toHaveBeenCalledWith(
    { request: 'request', context: 'context' },
    {
      instructions: expect.stringContaining('untrusted data'),
      criteria: {
        a: JSON.stringify({ name: 'Notes', purpose: 'p', task: 'w', capability }),
        b: '{"name":"Notes","purpose":"p","task":"w"}',
        none: expect.any(String),
      },
    },
  );

  const room = 24_000 - JSON.stringify({ request: 'é', context: '', candidates: many(50) }).length - 1;
  const largest = `é${'.'.repeat(room)}`;
  const sent = kivo(null);
  expect(await routeAgent(sent, largest, '', many(50))).toEqual(fallback('no-decision'));
  expect(await routeAgent(sent, `${largest}.`, '', many(50))).toEqual(fallback('input-limit'));
  expect(await routeAgent(sent, '', '', many(51))).toEqual(fallback('input-limit'));
  expect(sent.choose).toHaveBeenCalledOnce();
  expect(await routeAgent(kivo(null, false), '', '', many(51))).toEqual(fallback('unavailable'));
});

test('decides once for each execution, and asks nobody while account data is in play', async () => {
  const chooser = kivo({ choice: 'agent-0', confidence: 1 });
  const connected = new Set(['connected']);
  const decisions = new RouteDecisions(chooser, {
    request: (id) => `request of ${id}`,
    hasAccountData: async (id) => connected.has(id),
    candidates: async () => many(1),
  });
  expect(await decisions.of('connected', '')).toEqual(fallback('unavailable'));
  connected.clear();
  expect(await decisions.of('connected', '')).toEqual(fallback('unavailable'));
  expect(chooser.choose).not.toHaveBeenCalled();

  const both = await Promise.all([decisions.of('first', 'context'), decisions.of('first', 'other')]);
  expect(both).toEqual(Array(2).fill({ source: 'kivo', targetId: 'agent-0' }));
  expect(chooser.choose).toHaveBeenCalledExactlyOnceWith(
    { request: 'request of first', context: 'context' },
    expect.anything(),
  );
  for (let index = 0; index < 256; index++) await decisions.of(`later-${index}`, '');
  await decisions.of('first', 'other');
  expect(chooser.choose).toHaveBeenCalledTimes(258);
});

test('a decision that failed is made again', async () => {
  const candidates = vi.fn(async () => many(1)).mockRejectedValueOnce(new Error('disk full'));
  const decisions = new RouteDecisions(kivo({ choice: 'agent-0', confidence: 1 }), {
    request: () => 'Write.',
    hasAccountData: async () => false,
    candidates,
  });
  await expect(decisions.of('first', '')).rejects.toThrow('disk full');
  expect(await decisions.of('first', '')).toEqual({ source: 'kivo', targetId: 'agent-0' });
});
