import { isRecord } from '../json.js';
import type { Context, Model, ToolSchema } from '../types.js';
import { googleSchema, joined } from './google-schema.js';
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
        inputSchema: api === 'google-generative-ai' ? googleSchema(fields(parameters)) : fields(parameters),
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

/**
 * Most providers refuse every request with a tool whose arguments are alternatives as a whole, such as "an id or a
 * name". The model is told of all the fields then; the tool's own schema still refuses what does not fit.
 */
function fields(parameters: ToolSchema['parameters']): ToolSchema['parameters'] {
  const { allOf = [], anyOf = [], oneOf = [], not: _not, ...own } = parameters;
  const alternatives = [anyOf, oneOf].flat().filter(isRecord);
  const parts = [...[allOf].flat().filter(isRecord), ...alternatives.map(({ required: _required, ...part }) => part)];
  return parts.length > 0 ? parts.reduce(joined, own) : parameters;
}
