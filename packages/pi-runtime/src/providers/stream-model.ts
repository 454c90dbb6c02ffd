import { keyVariableOf } from '../models/provider-list.js';
import type {
  AssistantMessage,
  CacheRetention,
  Context,
  Model,
  StreamEvent,
  StreamFunction,
  StreamOptions,
} from '../types.js';
import { Answer } from './answer.js';
import { describeFailure, type Failure } from './failure.js';
import type { CallOptions, StreamPart } from './language-model.js';
import { buildPrompt } from './prompt.js';
import { providerFetch } from './provider-fetch.js';
import { clampThinkingLevel } from './thinking.js';
import { buildTools } from './tools.js';
import { wireOf } from './wires.js';

type FindAuth = (
  model: Model,
  signal?: AbortSignal,
) => Promise<{ auth: { apiKey?: string; baseUrl?: string } } | undefined>;

/** Asks a model for one answer through the package that speaks its provider's format. */
export const streamModel: StreamFunction = (model, context, options) => stream(model, context, options);

/** The same with the credentials that `models` finds, looked up for each request: a subscription's token ends. */
export function streamWith(models: { getAuth: FindAuth }): StreamFunction {
  return (model, context, options) => stream(model, context, options, (...asked) => models.getAuth(...asked));
}

async function* stream(
  model: Model,
  context: Context,
  options: StreamOptions,
  findAuth?: FindAuth,
): AsyncGenerator<StreamEvent> {
  const answer = new Answer(model);
  let apiKey = options.apiKey ?? '';
  let failure: Failure | undefined;
  try {
    options.signal?.throwIfAborted();
    const found = apiKey ? undefined : (await findAuth?.(model, options.signal))?.auth;
    apiKey ||= found?.apiKey ?? environmentKey(model, options);
    const baseUrl = options.baseUrl ?? found?.baseUrl ?? model.baseUrl;
    for await (const part of await request(model, context, { ...options, apiKey, baseUrl })) {
      for (const event of answer.take(part)) yield event;
    }
    failure = answer.error === undefined ? incomplete(answer) : describeFailure(answer.error, apiKey);
  } catch (error) {
    failure = describeFailure(error, apiKey);
  }
  for (const event of answer.close()) yield event;
  yield done(model, answer, failure && options.signal?.aborted ? 'aborted' : failure);
}

async function request(
  model: Model,
  context: Context,
  options: StreamOptions & { apiKey: string; baseUrl: string },
): Promise<ReadableStream<StreamPart>> {
  const { apiKey, baseUrl: baseURL, thinkingLevel = 'off', sessionId, maxTokens, signal } = options;
  if (!apiKey) throw new Error(`There is no key for "${model.provider}" (no auth credentials).`);
  const wire = wireOf(model);
  const retention = options.cacheRetention ?? environmentRetention(options);
  const built = buildPrompt(model, context, {
    imagesInToolResults: wire.imagesInToolResults ?? false,
    cacheMark: retention === 'none' ? undefined : wire.cacheMark?.(retention, model),
  });
  const prompt = wire.arrange?.(built) ?? built;
  const thinking = clampThinkingLevel(model, thinkingLevel);
  const call: CallOptions = {
    prompt,
    ...buildTools(model, context),
    abortSignal: signal,
    ...wire.options?.({ model, prompt, thinking, retention, sessionId, maxTokens }),
  };
  const settings = { apiKey, baseURL, fetch: providerFetch({ ...model, baseUrl: baseURL }, options) };
  const { stream } = await (await wire.open(settings, model)).doStream(call);
  return stream;
}

function environmentKey({ provider }: Model, { env }: StreamOptions): string {
  const variable = keyVariableOf(provider);
  return (variable && (env?.[variable] ?? process.env[variable])) || '';
}

function environmentRetention({ env }: StreamOptions): CacheRetention {
  return env?.PI_CACHE_RETENTION === 'long' ? 'long' : 'short';
}

/** A stream can end politely and still be no whole answer. */
function incomplete({ finish, brokenCall }: Answer): Failure | undefined {
  if (!finish || (finish.unified === 'other' && finish.raw === undefined)) {
    return { message: 'The network connection ended before the answer was complete.', retryable: true };
  }
  if (finish.unified === 'content-filter') {
    return { message: `The provider stopped the answer (${finish.raw ?? 'content filter'}).`, retryable: false };
  }
  if (finish.unified === 'error') {
    return {
      message: `The provider ended the answer with an error (${finish.raw ?? 'no reason given'}).`,
      retryable: true,
    };
  }
  if (brokenCall && finish.unified !== 'length') {
    return { message: `The model called "${brokenCall}" with arguments that are no JSON object.`, retryable: true };
  }
  return undefined;
}

function done(model: Model, answer: Answer, failure: Failure | 'aborted' | undefined): StreamEvent {
  const message: AssistantMessage = {
    role: 'assistant',
    content: answer.content,
    provider: model.provider,
    model: model.id,
    api: model.api,
    stopReason: 'stop',
    usage: answer.usage,
    timestamp: Date.now(),
  };
  if (failure === 'aborted') return { type: 'done', message: { ...message, stopReason: 'aborted' }, retryable: false };
  if (failure) {
    const { message: errorMessage, ...advice } = failure;
    return { type: 'done', message: { ...message, stopReason: 'error', errorMessage }, ...advice };
  }
  if (answer.finish?.unified === 'length') message.stopReason = 'length';
  else if (message.content.some(({ type }) => type === 'toolCall')) message.stopReason = 'toolUse';
  return { type: 'done', message, retryable: false };
}
