import type { CacheRetention, Context, Model, StreamFunction, StreamOptions } from '../types.js';
import { Answer } from './answer.js';
import { describeFailure, type Failure } from './failure.js';
import type { CallOptions, StreamPart } from './language-model.js';
import { incomplete, outcome } from './outcome.js';
import { buildPrompt } from './prompt.js';
import { providerFetch } from './provider-fetch.js';
import { withoutRefusedFields } from './refused-fields.js';
import { TaggedThinking } from './tagged-thinking.js';
import { clampThinkingLevel } from './thinking.js';
import { buildTools } from './tools.js';
import { wireOf } from './wires.js';

interface Auth {
  readonly apiKey?: string;
  readonly baseUrl?: string;
}

/**
 * Asks models for answers, each through the package that speaks its provider's format. The credentials are looked up
 * for each request: a subscription's token ends.
 */
export function streamWith(models: {
  getAuth(model: Model, signal?: AbortSignal): Promise<{ auth: Auth } | undefined>;
}): StreamFunction {
  return async function* (model, context, options) {
    let answer = new Answer();
    const retention = options.cacheRetention ?? environmentRetention(options);
    let auth: Auth = {};
    let failure: Failure | undefined;
    try {
      options.signal?.throwIfAborted();
      auth = (await models.getAuth(model, options.signal))?.auth ?? {};
      const asked = { ...model, baseUrl: auth.baseUrl ?? model.baseUrl };
      const parts = await request(asked, auth.apiKey, context, { ...options, cacheRetention: retention });
      const tags = model.api === 'openai-completions' ? new TaggedThinking() : undefined;
      for await (const streamed of parts) {
        for (const part of tags?.take(streamed) ?? [streamed]) {
          if (part.type === 'restart') {
            answer = new Answer();
            yield part;
          } else yield* answer.take(part);
        }
        if (answer.isEndless) break;
      }
      failure = answer.error === undefined ? incomplete(model, answer) : describeFailure(answer.error, auth.apiKey);
    } catch (error) {
      failure = describeFailure(error, auth.apiKey);
    }
    for (const event of answer.close()) yield event;
    yield outcome(model, answer, failure && options.signal?.aborted ? 'aborted' : failure, retention);
  };
}

async function request(
  model: Model,
  apiKey: string | undefined,
  context: Context,
  options: StreamOptions & { cacheRetention: CacheRetention },
): Promise<ReadableStream<StreamPart>> {
  if (!apiKey) throw new Error(`There is no key for "${model.provider}" (no auth credentials).`);
  const { thinkingLevel = 'off', sessionId, maxTokens, signal, cacheRetention: retention } = options;
  const wire = wireOf(model);
  const built = buildPrompt(model, context, {
    imagesInToolResults: wire.imagesInToolResults?.(model) ?? false,
    cacheMark: retention === 'none' ? undefined : wire.cacheMark?.(retention, model),
  });
  const prompt = wire.arrange?.(built) ?? built;
  const thinking = clampThinkingLevel(model, thinkingLevel);
  const call: CallOptions = {
    prompt,
    ...buildTools(model, context),
    abortSignal: signal,
    includeRawChunks: true,
    ...wire.options?.({ model, prompt, thinking, retention, sessionId, maxTokens }),
  };
  const languageModel = await wire.open(
    { apiKey, baseURL: model.baseUrl, fetch: withoutRefusedFields(model, providerFetch(model, options)) },
    model,
    prompt,
  );
  return (await languageModel.doStream(call)).stream;
}

function environmentRetention({ env }: StreamOptions): CacheRetention {
  return env?.PI_CACHE_RETENTION === 'long' ? 'long' : 'short';
}
