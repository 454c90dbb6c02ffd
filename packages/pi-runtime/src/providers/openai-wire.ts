import { codexHeaders } from './codex-headers.js';
import type { ProviderOptions } from './language-model.js';
import { OPENAI_DAY, OPENAI_HALF_DAY } from './prompt-cache.js';
import type { Wire, WireRequest } from './wire.js';

/** The responses format. Nothing is kept at the provider: reasoning comes back encrypted and goes out again with us. */
export const openaiWire: Wire = {
  async open(settings, model) {
    const { createOpenAI } = await import('@ai-sdk/openai');
    return createOpenAI(settings).responses(model.id);
  },
  imagesInToolResults: () => true,
  options: (request) => ({
    maxOutputTokens: request.maxTokens,
    providerOptions: { openai: { ...responsesOptions(request), ...cacheOptions(request) } },
  }),
};

/** The subscription's endpoint: the same format, with the instructions apart and the account named in a header. */
export const codexWire: Wire = {
  ...openaiWire,
  open: (settings, ...asked) =>
    openaiWire.open({ ...settings, headers: { ...settings.headers, ...codexHeaders(settings.apiKey) } }, ...asked),
  options(request) {
    const system = request.prompt.find(({ role }) => role === 'system');
    const instructions = system?.role === 'system' ? system.content : 'You are a helpful assistant.';
    const cache = request.retention !== 'none' && request.sessionId ? { promptCacheKey: request.sessionId } : {};
    return {
      providerOptions: {
        openai: { ...responsesOptions(request), ...cache, instructions, systemMessageMode: 'remove' },
      },
    };
  },
};

function responsesOptions({ model, thinking }: WireRequest): ProviderOptions[string] {
  return {
    store: false,
    ...(model.reasoning && { forceReasoning: true, reasoningSummary: 'auto' }),
    ...(thinking && { reasoningEffort: thinking === 'off' ? 'none' : thinking }),
  };
}

function cacheOptions({ model, retention, sessionId }: WireRequest): ProviderOptions[string] {
  if (retention === 'none') return {};
  const lifetime = retention === 'long' ? model.promptCache?.long : undefined;
  return {
    ...(sessionId && { promptCacheKey: sessionId.slice(0, 64) }),
    ...(lifetime === OPENAI_DAY && { promptCacheRetention: '24h' }),
    ...(lifetime === OPENAI_HALF_DAY && { promptCacheOptions: { ttl: '12h' } }),
  };
}
