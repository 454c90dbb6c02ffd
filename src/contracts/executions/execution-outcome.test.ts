import { expect, test } from 'vitest';
import { ExecutionOutcomeSchema } from './execution-outcome.js';

const running = {
  id: 'e',
  target: { id: 'dar-idovad', name: 'Ask', kind: 'ask' },
  status: 'running',
  effective: { provider: 'openai', model: 'm', thinkingLevel: 'off', tier: 'low' },
  startedAt: '2026-01-02T03:04:05Z',
  endedAt: null,
  durationMs: null,
  progress: 'Starting…',
  outputPreview: '',
  outputBytes: 0,
  outputComplete: true,
  failure: null,
};

test('a running execution has no end, and nobody hands over to the assistant', () => {
  ExecutionOutcomeSchema.parse(running);
  const { endedAt: _, ...endless } = running;
  expect(() => ExecutionOutcomeSchema.parse(endless)).toThrow('endedAt');
  const handoff = { target: running.target, prompt: 'Go on.' };
  expect(() => ExecutionOutcomeSchema.parse({ ...running, handoff })).toThrow('kind');
  ExecutionOutcomeSchema.parse({ ...running, handoff: { ...handoff, target: { ...handoff.target, kind: 'agent' } } });
});
