import type { EffectiveProfile, ModelRuns } from '../../contracts/executions/model-runs.js';
import { Refusal } from '../../contracts/operation.js';
import { withinTime } from '../../kernel/deadline.js';
import type { Providers } from '../../models/service.js';
import type { HighProfileEvolveInput, HighProfileEvolveResult } from './high-profile.js';
import { parseHighProfileEvolveOutput } from './prompt/answer.js';
import { buildHighProfileEvolvePrompt } from './prompt/evolve-prompt.js';

export interface HighProfileServices {
  readonly credential: Providers['credential'];
  readonly catalog: Pick<Providers['catalog'], 'has'>;
  readonly runtime: ModelRuns;
}

/** Clients wait a little longer, so that they hear why it took too long. */
const LIMIT_MS = 120_000;
/** Twenty files of 16,000 characters, each of three bytes. */
const MAX_ANSWER_BYTES = 1_000_000;

/**
 * Asks the model in a worker like any other: that alone opens the user's sign-ins, and what the model says reaches no tool.
 */
export function runHighProfileAgentEvolve(
  services: HighProfileServices,
  profile: EffectiveProfile,
  input: HighProfileEvolveInput,
  signal: AbortSignal | undefined,
): Promise<HighProfileEvolveResult> {
  const modelLabel = `${profile.provider}/${profile.model}`;
  const late = 'The model has not answered within two minutes.';
  return withinTime({ signal, timeoutMs: LIMIT_MS, late }, async (signal) => {
    const thinkingLevel = await thinkingOf(services, profile);
    const text = await ask(services.runtime, input, { ...profile, thinkingLevel }, signal).catch((error) => {
      const reason = error instanceof Error ? error.message : error;
      throw unavailable(`High profile evolution failed (${modelLabel}): ${reason}`);
    });
    const answer = parseHighProfileEvolveOutput(text);
    if (answer) return { ...answer, modelLabel };
    throw new Refusal('AGENT_INVALID', `High profile model (${modelLabel}) returned malformed evolution output.`);
  });
}

const unavailable = (detail: string): Refusal => new Refusal('RUNTIME_UNAVAILABLE', detail);

/** Refuses a model that cannot be asked. That of a subscription thinks less, or it would take longer than anyone waits. */
async function thinkingOf(
  { credential, catalog }: HighProfileServices,
  { provider, model, thinkingLevel }: EffectiveProfile,
): Promise<EffectiveProfile['thinkingLevel']> {
  const found = await credential(provider);
  if (!found?.present) {
    throw unavailable(
      `Missing credentials for High profile model (${provider}/${model}). Configure provider credentials in Settings before improving this Agent.`,
    );
  }
  if ((await catalog.has(provider, model)) === false) {
    throw unavailable(`High profile model (${provider}/${model}) is unavailable.`);
  }
  return found.source === 'oauth' && thinkingLevel === 'high' ? 'medium' : thinkingLevel;
}

async function ask(
  runtime: ModelRuns,
  input: HighProfileEvolveInput,
  profile: EffectiveProfile,
  signal: AbortSignal,
): Promise<string> {
  const id = `evolve-${input.agent.id}-${Date.now().toString(36)}`;
  const request = {
    target: { id, name: 'Improve agent (High profile)', kind: 'ask' as const },
    prompt: buildHighProfileEvolvePrompt(input),
    profile,
    maxTextBytes: MAX_ANSWER_BYTES,
  };
  signal.throwIfAborted();
  const stopped = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
  try {
    const { outcome, text } = await Promise.race([runtime.run(request), stopped]);
    if (outcome.status === 'succeeded') return text;
    throw new Error(outcome.failure?.message || `Run finished with status ${outcome.status}`);
  } finally {
    // A run that does not stop at once keeps nobody waiting.
    runtime
      .cancelTarget(id)
      .then(() => runtime.removeTarget(id))
      .catch(() => {});
  }
}
