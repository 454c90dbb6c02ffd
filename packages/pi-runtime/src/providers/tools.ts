import { isRecord } from '../json.js';
import type { Context, Model, ToolSchema } from '../types.js';
import { googleSchema, joined, withDefinitions } from './google-schema.js';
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
        inputSchema:
          api === 'google-generative-ai'
            ? googleSchema(withDefinitions(fields(parameters, api)))
            : fields(parameters, api),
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
 * One tool that is described in other words than a provider takes would cost the agent every answer. Many take no
 * alternatives for the arguments as a whole, such as "an id or a name": the model is told of all fields then, and the
 * tool's own schema still refuses what does not fit. They also want to know what a list is of, and many take no "true" for
 * a field that can be anything.
 */
function fields(parameters: ToolSchema['parameters'], api: Model['api']): ToolSchema['parameters'] {
  const { allOf = [], anyOf = [], oneOf = [], not: _not, ...own } = JSON.parse(JSON.stringify(parameters), inFull);
  const alternatives = [anyOf, oneOf].flat().filter(isRecord);
  const parts = [...[allOf].flat().filter(isRecord), ...alternatives.map(({ required: _required, ...part }) => part)];
  const { properties, ...all } = parts.reduce(joined, own);
  const named = Object.entries(isRecord(properties) ? properties : {}).filter(
    ([name]) => api !== 'anthropic-messages' || NAME.test(name),
  );
  return { ...all, type: 'object', properties: Object.fromEntries(named) };
}

function inFull(name: string, schema: unknown): unknown {
  if (name === 'items' && schema === true) return {};
  if (!isRecord(schema)) return schema;
  if (schema.type === 'array') return { items: { type: 'string' }, ...schema };
  if (name !== 'properties' || typeof schema.type === 'string') return schema; // a field may have that name, too
  return Object.fromEntries(Object.entries(schema).map(([field, value]) => [field, value === true ? {} : value]));
}

/** What Anthropic takes as the name of a field. */
const NAME = /^[\w.-]{1,64}$/;
