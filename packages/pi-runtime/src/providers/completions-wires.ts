import type { ThinkingLevel } from '../types.js';
import type { ProviderOptions } from './language-model.js';
import { longestAnswer } from './longest-answer.js';
import { openrouterWire } from './openrouter-wire.js';
import { takingTurns } from './taking-turns.js';
import type { Wire, WireRequest } from './wire.js';

const effort = (thinking: ThinkingLevel) => (thinking === 'off' ? 'none' : thinking);

/** A request whose options are those of one package, told only when the model can be told how much to think. */
function telling(name: string, tell: (thinking: ThinkingLevel, request: WireRequest) => ProviderOptions[string]) {
  return (request: WireRequest) => ({
    maxOutputTokens: request.maxTokens,
    providerOptions: { [name]: request.thinking ? tell(request.thinking, request) : {} },
  });
}

/** Any server that speaks the format: local models, gateways, a provider's own older endpoint. */
export const completionsWire: Wire = {
  async open(settings, model) {
    const { createOpenAICompatible } = await import('@ai-sdk/openai-compatible');
    const official = settings.baseURL.startsWith('https://api.openai.com/');
    return createOpenAICompatible({
      ...settings,
      name: 'completions',
      includeUsage: true,
      transformRequestBody: ({ max_tokens, ...body }) => ({
        ...body,
        ...(max_tokens !== undefined && { [official ? 'max_completion_tokens' : 'max_tokens']: max_tokens }),
      }),
    }).chatModel(model.id);
  },
  arrange: takingTurns,
  options: telling('completions', (thinking) => (thinking === 'off' ? {} : { reasoningEffort: thinking })),
};

/** Providers that speak the format with words of their own, each through its own package. */
export const completionsWires: Record<string, Wire> = {
  openrouter: openrouterWire,
  xai: {
    async open(settings, model) {
      const { createXai } = await import('@ai-sdk/xai');
      return createXai(settings).chat(model.id);
    },
    options: (request) => ({
      ...telling('xai', (thinking) => ({ reasoningEffort: effort(thinking) }))(request),
      // Keeps a conversation on the machine that has its prompt cached.
      ...(request.sessionId && request.retention !== 'none' && { headers: { 'x-grok-conv-id': request.sessionId } }),
    }),
  },
  deepseek: {
    async open(settings, model) {
      const { createDeepSeek } = await import('@ai-sdk/deepseek');
      return createDeepSeek(settings).chat(model.id);
    },
    options: telling('deepseek', (thinking) =>
      thinking === 'off'
        ? { thinking: { type: 'disabled' } }
        : { thinking: { type: 'enabled' }, reasoningEffort: thinking },
    ),
  },
  groq: {
    async open(settings, model) {
      const { createGroq } = await import('@ai-sdk/groq');
      return createGroq(settings)(model.id);
    },
    options: telling('groq', (thinking, { model }) =>
      model.id.includes('qwen')
        ? { reasoningFormat: 'parsed', reasoningEffort: thinking === 'off' ? 'none' : 'default' }
        : { reasoningEffort: effort(thinking) },
    ),
  },
  cerebras: {
    async open(settings, model) {
      const { createCerebras } = await import('@ai-sdk/cerebras');
      return createCerebras(settings)(model.id);
    },
    options: telling('cerebras', (thinking) => (thinking === 'off' ? {} : { reasoningEffort: thinking })),
  },
  together: {
    async open(settings, model) {
      const { createTogetherAI } = await import('@ai-sdk/togetherai');
      return createTogetherAI(settings).chatModel(model.id);
    },
    options: telling('togetherai', (thinking) =>
      thinking === 'off' ? { reasoning: { enabled: false } } : { reasoningEffort: thinking },
    ),
  },
  fireworks: {
    async open(settings, model) {
      const { createFireworks } = await import('@ai-sdk/fireworks');
      return createFireworks(settings).chatModel(model.id);
    },
    options(request) {
      const { maxTokens = longestAnswer(request.model), thinking, retention, sessionId } = request;
      return {
        maxOutputTokens: maxTokens, // their own default cuts answers off early
        providerOptions: {
          fireworks: {
            ...(thinking && { reasoningEffort: effort(thinking) }),
            ...(sessionId && retention !== 'none' && { promptCacheKey: sessionId }),
          },
        },
      };
    },
  },
};
