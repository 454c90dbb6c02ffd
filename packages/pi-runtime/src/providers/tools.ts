import type { Context, Model } from '../types.js';
import { googleSchema } from './google-schema.js';
import type { CallOptions } from './language-model.js';
import { wireToolName } from './wire-names.js';

/** The tools that the model may call, in the form that the provider packages take. */
export function buildTools({ api }: Model, { tools, messages }: Context): Pick<CallOptions, 'tools' | 'toolChoice'> {
  if (tools.length > 0 || api !== 'anthropic-messages') {
    // The responses format rewrites schemas to make every field required, unless it is told not to.
    const strict = api.endsWith('-responses') ? { strict: false } : {};
    return {
      tools: tools.map(({ name, description, parameters }) => ({
        type: 'function',
        name,
        description,
        inputSchema: api === 'google-generative-ai' ? (googleSchema(parameters) as typeof parameters) : parameters,
        ...strict,
      })),
    };
  }
  // This format refuses a history with calls when no tool is declared.
  const called = messages.flatMap((message) => (message.role === 'assistant' ? message.content : []));
  const names = new Set(called.flatMap((part) => (part.type === 'toolCall' ? [wireToolName(part.name)] : [])));
  if (names.size === 0) return {};
  return {
    tools: [...names].map((name) => ({ type: 'function', name, inputSchema: { type: 'object' } })),
    toolChoice: { type: 'none' },
  };
}
