import { z } from 'zod';
import type { WireFormat } from './scripted-provider-formats.js';

// What the services know of a request, by their published types. They refuse every other word.

const { strictObject: object, array, literal, enum: one, discriminatedUnion: kinds } = z;
const text = z.string();
const filled = text.regex(/\S/, 'must contain non-whitespace text');
const flag = z.boolean();
const count = z.int().min(1);
const pictureUrl = text.startsWith('data:');
const toolName = text.regex(/^[\w-]{1,64}$/);
const json = text.refine((value) => typeof JSON.parse(value) === 'object', 'must be a JSON object');
const effort = one(['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max']);

/** None of the services takes alternatives here, or lists that do not say of what. */
const parameters = z
  .looseObject({ type: literal('object') })
  .refine((schema) => !('anyOf' in schema || 'oneOf' in schema || 'allOf' in schema || 'not' in schema), {
    error: "schema must have type 'object' and not have 'oneOf'/'anyOf'/'allOf'/'enum'/'not' at the top level",
  })
  .refine((schema) => !hasBareList(schema), { error: 'array schema missing items' });

/** Parameters for services to which a tool must also say that it has none. */
const listedParameters = parameters.refine((schema) => 'properties' in schema, 'object schema missing properties');

function hasBareList(schema: unknown): boolean {
  if (typeof schema !== 'object' || schema === null) return false;
  if ('type' in schema && schema.type === 'array' && !('items' in schema || 'prefixItems' in schema)) return true;
  return Object.values(schema).some(hasBareList);
}

const cache_control = object({ type: literal('ephemeral'), ttl: one(['5m', '1h']).optional() }).optional();

const messagesText = object({ type: literal('text'), text: filled, cache_control });
const messagesImage = object({
  type: literal('image'),
  source: object({
    type: literal('base64'),
    media_type: one(['image/jpeg', 'image/png', 'image/gif', 'image/webp']),
    data: text,
  }),
  cache_control,
});
const messages = object({
  model: text,
  max_tokens: count,
  stream: flag,
  system: array(messagesText).optional(),
  messages: array(
    kinds('role', [
      object({
        role: literal('user'),
        content: array(
          kinds('type', [
            messagesText,
            messagesImage,
            object({
              type: literal('tool_result'),
              tool_use_id: text.regex(/^[\w-]+$/),
              content: z.union([text, array(kinds('type', [messagesText, messagesImage]))]),
              is_error: flag.optional(),
              cache_control,
            }),
          ]),
        ).min(1),
      }),
      object({
        role: literal('assistant'),
        content: array(
          kinds('type', [
            messagesText,
            object({ type: literal('thinking'), thinking: text, signature: text.min(1) }),
            object({ type: literal('redacted_thinking'), data: text }),
            object({
              type: literal('tool_use'),
              id: text.regex(/^[\w-]+$/),
              name: toolName,
              input: z.record(text, z.unknown()),
              cache_control,
            }),
          ]),
        ).min(1),
      }),
    ]),
  ).min(1),
  thinking: kinds('type', [
    object({ type: literal('disabled') }),
    object({ type: literal('enabled'), budget_tokens: z.int().min(1024) }),
    object({
      type: literal('adaptive'),
      display: one(['summarized', 'omitted']).optional(),
      block_binding: object({ prefix_mismatch_behavior: one(['error', 'drop_block']) }).optional(),
    }),
  ]).optional(),
  output_config: object({ effort: one(['low', 'medium', 'high', 'xhigh', 'max']).optional() }).optional(),
  tools: array(
    object({
      name: toolName,
      description: text.optional(),
      input_schema: parameters,
      eager_input_streaming: flag.optional(),
    }),
  ).optional(),
  tool_choice: object({ type: one(['auto', 'any', 'none']) }).optional(),
});

const inputParts = array(
  kinds('type', [
    object({ type: literal('input_text'), text }),
    object({ type: literal('input_image'), image_url: pictureUrl }),
  ]),
);
const responses = object({
  model: text,
  stream: flag,
  store: literal(false),
  instructions: text.min(1).optional(),
  input: array(
    z.union([
      object({ role: one(['system', 'developer']), content: text }),
      object({ role: literal('user'), content: inputParts.min(1) }),
      object({
        role: literal('assistant'),
        id: text.startsWith('msg').optional(),
        content: array(object({ type: literal('output_text'), text })),
        phase: one(['commentary', 'final_answer']).optional(),
      }),
      object({
        type: literal('reasoning'),
        id: text.startsWith('rs'),
        summary: array(object({ type: literal('summary_text'), text })),
        encrypted_content: text.min(1),
      }),
      object({
        type: literal('function_call'),
        id: text.startsWith('fc').optional(),
        call_id: text.min(1).max(64),
        name: toolName,
        arguments: json,
      }),
      object({
        type: literal('function_call_output'),
        call_id: text.min(1).max(64),
        output: z.union([text, inputParts]),
      }),
    ]),
  ).min(1),
  max_output_tokens: z.int().min(16).optional(),
  reasoning: object({ effort: effort.optional(), summary: one(['auto', 'concise', 'detailed']).optional() }).optional(),
  include: array(literal('reasoning.encrypted_content')).optional(),
  prompt_cache_key: text.max(64).optional(),
  prompt_cache_retention: one(['in_memory', '24h']).optional(),
  prompt_cache_options: object({ ttl: one(['30m', '12h']) }).optional(),
  tools: array(
    object({
      type: literal('function'),
      name: toolName,
      description: text.optional(),
      parameters: listedParameters,
      strict: literal(false),
    }),
  ).optional(),
});

/** The older format of OpenAI, which others have taken up with parts and fields of their own. */
const chat = (own: {
  text?: z.ZodObject;
  picture?: z.ZodType;
  assistant?: z.ZodRawShape;
  result?: z.ZodRawShape;
  fields: z.ZodRawShape;
}) => {
  const said = object({ type: literal('text'), text, ...own.text?.shape });
  const picture = object({ type: literal('image_url'), image_url: own.picture ?? object({ url: pictureUrl }) });
  const words = z.union([text, array(said)]);
  const call = object({
    id: text.min(1),
    type: literal('function'),
    function: object({ name: toolName, arguments: json }),
  });
  const declared = object({ name: toolName, description: text.optional(), parameters: listedParameters });
  return object({
    model: text,
    stream: flag,
    messages: array(
      kinds('role', [
        object({ role: literal('system'), content: words }),
        object({ role: literal('user'), content: z.union([text, array(kinds('type', [said, picture])).min(1)]) }),
        object({
          role: literal('assistant'),
          content: text.nullish(),
          tool_calls: array(call).optional(),
          ...own.assistant,
        }),
        object({ role: literal('tool'), tool_call_id: text, content: words, ...own.result }),
      ]),
    ).min(1),
    max_tokens: count.optional(),
    tools: array(object({ type: literal('function'), function: declared })).optional(),
    ...own.fields,
  });
};
const stream_options = object({ include_usage: flag }).optional();

/** With what local servers and others have added: the thinking of earlier answers, and their own words for effort. */
const completions = chat({
  assistant: { reasoning: text.optional(), reasoning_content: text.optional() },
  fields: {
    stream_options,
    max_completion_tokens: count.optional(),
    reasoning_effort: z.union([effort, literal('default')]).optional(),
    reasoning_format: literal('parsed').optional(),
    reasoning: object({ enabled: flag }).optional(),
    thinking: object({ type: one(['enabled', 'disabled']) }).optional(),
    prompt_cache_key: text.optional(),
  },
});

const openrouter = chat({
  text: object({ cache_control }),
  assistant: {
    reasoning: text.optional(),
    reasoning_details: array(z.looseObject({ type: text.startsWith('reasoning.') })).optional(),
  },
  fields: { stream_options, reasoning: object({ effort: effort.optional() }).optional() },
});

const thought = object({
  type: literal('thinking'),
  thinking: array(object({ type: literal('text'), text })),
  closed: flag.optional(),
});
const mistral = chat({
  picture: pictureUrl,
  assistant: { content: z.union([text, array(kinds('type', [object({ type: literal('text'), text }), thought]))]) },
  result: { name: toolName, tool_call_id: text.regex(/^[a-zA-Z0-9]{9}$/) },
  fields: { reasoning_effort: one(['none', 'high']).optional() },
});

/** A subset of OpenAPI's: no "oneOf", "allOf", "const", "$ref" or "additionalProperties". */
const googleSchema: z.ZodType = object({
  type: one(['string', 'number', 'integer', 'boolean', 'array', 'object', 'null']).optional(),
  format: text.optional(),
  description: text.optional(),
  nullable: flag.optional(),
  enum: array(text).optional(),
  minLength: z.int().optional(),
  required: array(text).optional(),
  get properties() {
    return z.record(text, googleSchema).optional();
  },
  get items() {
    return googleSchema.optional();
  },
  get anyOf() {
    return array(googleSchema).optional();
  },
})
  .refine(({ type, anyOf }) => type || anyOf, { path: ['type'], error: 'must be specified' })
  .refine(({ anyOf, ...more }) => !anyOf || Object.keys(more).length === 0, {
    path: ['anyOf'],
    error: 'when using any_of, it must be the only field set',
  })
  .refine(({ type, items }) => type !== 'array' || items, { path: ['items'], error: 'missing field' })
  .refine(({ properties = {}, required = [] }) => required.every((name) => name in properties), {
    path: ['required'],
    error: 'property is not defined',
  });

const inlineData = object({ mimeType: text, data: text });
const googleText = object({ text: text.min(1), thought: flag.optional(), thoughtSignature: text.optional() });
const google = object({
  systemInstruction: object({ parts: array(object({ text })) }).optional(),
  contents: array(
    kinds('role', [
      object({
        role: literal('user'),
        parts: array(
          z.union([
            googleText,
            object({ inlineData }),
            object({
              functionResponse: object({
                id: text.optional(),
                name: toolName,
                response: z.record(text, z.unknown()),
                parts: array(object({ inlineData })).optional(),
              }),
            }),
          ]),
        ).min(1),
      }),
      object({
        role: literal('model'),
        parts: array(
          z.union([
            googleText,
            object({
              functionCall: object({ id: text.optional(), name: toolName, args: z.record(text, z.unknown()) }),
              thoughtSignature: text.optional(),
            }),
          ]),
        ).min(1),
      }),
    ]),
  ).min(1),
  generationConfig: object({
    maxOutputTokens: count.optional(),
    thinkingConfig: object({
      includeThoughts: flag.optional(),
      thinkingBudget: z.int().min(0).optional(),
      thinkingLevel: one(['minimal', 'low', 'medium', 'high']).optional(),
    }).optional(),
  }).optional(),
  tools: array(
    object({
      functionDeclarations: array(object({ name: toolName, description: text, parameters: googleSchema.optional() })),
    }),
  ).optional(),
  toolConfig: object({ functionCallingConfig: object({ mode: text }) }).optional(),
});

export const shapes: Record<WireFormat | 'openrouter', z.ZodType> = {
  messages,
  responses,
  completions,
  openrouter,
  mistral,
  google,
};
