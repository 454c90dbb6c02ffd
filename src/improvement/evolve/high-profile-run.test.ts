import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EffectiveProfile } from '../../contracts/executions/model-runs.js';
import type { HighProfileEvolveInput } from './high-profile.js';
import { type HighProfileServices, runHighProfileAgentEvolve } from './high-profile-run.js';

const profile: EffectiveProfile = { tier: 'high', provider: 'openai', model: 'lab', thinkingLevel: 'high' };
const input = {
  agent: { id: 'counter', name: 'Counter', ownership: 'user', purpose: '', defaultTask: '' },
  ...{ request: undefined, reviewOnly: false, prompt: '', skills: [], observations: [], signals: {} },
  regime: { pass_rate: null, patterns: [] as string[] },
  scoreboardBefore: { totalScore: 35, grade: 'unverified' },
} as unknown as HighProfileEvolveInput;

type Run = ReturnType<HighProfileServices['runtime']['run']>;
const ended = (status: 'succeeded' | 'failed', text = '', message = ''): Run =>
  Promise.resolve({
    outcome: { status, failure: status === 'failed' ? { code: '', message } : null },
    text,
  } as Awaited<Run>);

function modelThat(run: () => Run, more: Partial<HighProfileServices> = {}) {
  const runtime = { run: vi.fn(run), cancelTarget: vi.fn(async () => {}), removeTarget: vi.fn() };
  const credential = { provider: 'openai', name: '', source: 'environment', reference: '', present: true } as const;
  const services: HighProfileServices = {
    credential: async () => credential,
    catalog: { has: async () => true },
    runtime,
    ...more,
  };
  return { ...runtime, services, credential };
}

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the answer comes with its model, and nothing of the run remains', async () => {
  const { services, run, removeTarget } = modelThat(() => ended('succeeded', '{"reviewSummary":"Fine."}'));
  const answer = await runHighProfileAgentEvolve(services, profile, input, undefined);
  expect(answer).toMatchObject({ reviewSummary: 'Fine.', modelLabel: 'openai/lab' });
  expect(run).toHaveBeenCalledWith(
    expect.objectContaining({ profile: expect.objectContaining({ tier: 'high', thinkingLevel: 'high' }) }),
  );
  await vi.waitFor(() =>
    expect(removeTarget).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^evolve-counter-/)),
  );
});

test('a subscription thinks less, so that it answers in time', async () => {
  const { credential } = modelThat(() => ended('succeeded'));
  const { services, run } = modelThat(() => ended('succeeded', '{"reviewSummary":""}'), {
    credential: async () => ({ ...credential, source: 'oauth' }),
  });
  await runHighProfileAgentEvolve(services, profile, input, undefined);
  expect(run).toHaveBeenCalledWith(
    expect.objectContaining({ profile: expect.objectContaining({ thinkingLevel: 'medium' }) }),
  );
});

test('a silent model is left after two minutes', async () => {
  const { services, cancelTarget } = modelThat(() => new Promise(() => {}));
  const answer = runHighProfileAgentEvolve(services, profile, input, undefined);
  const refused = expect(answer).rejects.toMatchObject({
    code: 'RUNTIME_UNAVAILABLE',
    detail: 'High profile evolution failed (openai/lab): The model has not answered within two minutes.',
  });
  await vi.advanceTimersByTimeAsync(119_000);
  expect(cancelTarget).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1_000);
  await refused;
  expect(cancelTarget).toHaveBeenCalled();
});

test('who no longer waits stops the model', async () => {
  const asking = new AbortController();
  const { services, run, cancelTarget } = modelThat(() => new Promise(() => {}));
  const answer = runHighProfileAgentEvolve(services, profile, input, asking.signal);
  await vi.waitFor(() => expect(run).toHaveBeenCalled());
  asking.abort(new Error('Gone.'));
  await expect(answer).rejects.toMatchObject({ detail: 'High profile evolution failed (openai/lab): Gone.' });
  expect(cancelTarget).toHaveBeenCalled();
});

test.each<[string, () => Run, Partial<HighProfileServices>, object]>([
  [
    'without a key',
    () => ended('succeeded'),
    { credential: async () => undefined },
    { detail: expect.stringContaining('Missing credentials for High profile model (openai/lab).') },
  ],
  [
    'with an unknown model',
    () => ended('succeeded'),
    { catalog: { has: async () => false } },
    { detail: 'High profile model (openai/lab) is unavailable.' },
  ],
  [
    'when the provider refuses',
    () => ended('failed', '', 'Quota.'),
    {},
    { detail: expect.stringMatching(/: Quota\.$/) },
  ],
  [
    'when the run fails',
    () => ended('failed'),
    {},
    { detail: expect.stringMatching(/: Run finished with status failed$/) },
  ],
  ['when the answer is prose', () => ended('succeeded', 'No.'), {}, { code: 'AGENT_INVALID' }],
])('there is no review %s', async (_, run, more, failure) => {
  const { services } = modelThat(run, more);
  await expect(runHighProfileAgentEvolve(services, profile, input, undefined)).rejects.toMatchObject({
    code: 'RUNTIME_UNAVAILABLE',
    ...failure,
  });
});
