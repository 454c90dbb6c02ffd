import { isRecord } from '../json.js';
import type { Model } from '../types.js';

type Fetch = typeof globalThis.fetch;
type Json = Record<string, unknown>;

/** Marks for the cache, and what tools say of their fields, stand in many places of a request. */
const SCATTERED = new Set(['cache_control', 'additionalProperties', 'allOf']);
/** The one field that is missed: some models want thoughts in every answer, also in those of models that have none. */
const THOUGHTS = 'reasoning_content';
/** Llama's template knows one call at a time. */
const CALLS = 'tool_calls';

/**
 * What refusals are about, and the fields that an answer does not need in that case; the first matching row holds. One
 * without fields is about what was said, which no other request would mend.
 */
const REFUSALS: readonly (readonly [RegExp, ...string[]])[] = [
  [/cache_control/, 'cache_control'],
  [/(nesting|schema) depth/i, 'additionalProperties', 'allOf'], // without them, our tools have ten levels
  [/single tool.?calls? at once/i, CALLS],
  [/reasoning_content.*(missing|passed back)|missing.*reasoning_content/i, THOUGHTS],
  [/prompt_cache/, 'prompt_cache_options', 'prompt_cache_retention', 'prompt_cache_key'],
  [/encrypted content is not supported/i, 'include'],
  [/signature|encrypted|\bblocks?\b|passed back|schema|(messages|input|contents?|tools)[.[]\d|item ('\w+' )?of type/i],
  [/context.?(length|window|limit)|too long|flagged|policy/i],
  [/temperature/i, 'temperature'],
  [/block_binding/, 'thinking.block_binding'],
  [/summar|\bdisplay\b/i, 'reasoning.summary', 'thinking.display'],
  [/reasoning_format/, 'reasoning_format'],
  [/effort/i, 'reasoning.effort', 'reasoning_effort', 'output_config.effort'],
  [/thinking|reasoning|\bbudget \d/i, 'thinking', 'generationConfig.thinkingConfig', 'reasoning', 'reasoning_effort'],
  [/stream_options/, 'stream_options'],
  [
    /max.?((completion|output).?)?tokens/i,
    'max_tokens',
    'max_completion_tokens',
    'max_output_tokens',
    'generationConfig.maxOutputTokens',
  ],
];

interface Refusal {
  readonly field: string;
  readonly value: unknown;
  /** What the service takes in its place. */
  readonly instead?: number;
}

/** More than any model refuses, for servers that never have enough. */
const MOST_ATTEMPTS = 8;

/** By model, as the list of models describes it: what was learnt ends with that description. */
const learnt = new Map<string, readonly Refusal[]>();

/**
 * Which fields a model takes is told by its name, and next year's names are not known yet. When one is refused that the
 * answer does not need, the request is repeated without it, and later requests leave it out.
 */
export function withoutRefusedFields(model: Model, fetch: Fetch): Fetch {
  const key = JSON.stringify(model);
  return async (input, init) => {
    if (typeof init?.body !== 'string') return fetch(input, init);
    const known = learnt.get(key) ?? [];
    const refusals = [...known];
    for (let attempt = 1; ; attempt++) {
      const body = refusals.length > 0 ? leaveOut(refusals, init.body) : init.body;
      const response = await fetch(input, { ...init, body });
      if (response.status !== 400 && response.status !== 422) {
        if (response.ok && refusals.length > known.length) learnt.set(key, refusals);
        return response;
      }
      const answer = await response.text();
      const refusal = refusalIn(answer, body, model);
      if (!refusal || attempt === MOST_ATTEMPTS) return new Response(answer, response);
      refusals.push(refusal);
    }
  };
}

function refusalIn(answer: string, json: string, { api }: Model): Refusal | undefined {
  const [, ...fields] = REFUSALS.find(([about]) => about.test(answer)) ?? [];
  const body: unknown = JSON.parse(json);
  const sent = (field: string) => {
    if (SCATTERED.has(field)) return json.includes(`"${field}":`);
    if (field === CALLS) return messagesOf(body).some((message) => callsOf(message).length > 1);
    return field === THOUGHTS ? thoughtless(body).length > 0 : valueAt(body, field.split('.'));
  };
  const refused = fields.map((field) => ({ field, value: sent(field) })).find(({ value }) => value);
  if (!refused || !/tokens$/i.test(refused.field)) return refused;
  // A refused limit is too high, and most refusals name the highest. Anthropic's format cannot do without one.
  const named = (answer.match(/\b\d{4,}\b/g) ?? []).map(Number).filter((number) => number < Number(refused.value));
  if (named.length > 0) return { ...refused, instead: Math.max(...named) };
  return api === 'anthropic-messages' ? undefined : refused;
}

function leaveOut(refusals: readonly Refusal[], json: string): string {
  const isOut = (name: string) => SCATTERED.has(name) && refusals.some(({ field }) => field === name);
  const body: unknown = JSON.parse(json, (name, value) => (isOut(name) ? undefined : value));
  for (const { field, value, instead } of refusals) {
    if (field === THOUGHTS) for (const answer of thoughtless(body)) answer[THOUGHTS] = ' ';
    if (field === CALLS && isRecord(body)) body.messages = oneByOne(messagesOf(body));
    const path = field.split('.');
    const name = path.pop() ?? '';
    const holder = valueAt(body, path);
    if (isRecord(holder) && isRefused(holder[name], value)) holder[name] = instead;
  }
  return JSON.stringify(body);
}

const messagesOf = (body: unknown): Json[] => [valueAt(body, ['messages']) ?? []].flat().filter(isRecord);
const callsOf = ({ tool_calls: calls }: Json): Json[] => (Array.isArray(calls) ? calls : []);

const thoughtless = (body: unknown): Json[] =>
  messagesOf(body).filter((message) => message.role === 'assistant' && !message[THOUGHTS] && !message.reasoning);

/** As if the model had waited for each result before its next call. The results follow the calls in their order. */
function oneByOne(messages: readonly Json[]): Json[] {
  return messages.flatMap((message, at) => {
    if (message.role === 'tool') return [];
    const calls = callsOf(message);
    if (calls.length === 0) return [message];
    return calls.flatMap((call, index) => [
      { ...(index === 0 ? message : { role: 'assistant', content: null }), tool_calls: [call] },
      ...messages.slice(at + 1 + index, at + 2 + index),
    ]);
  });
}

const valueAt = (body: unknown, path: readonly string[]): unknown =>
  path.reduce((value, name) => (isRecord(value) ? value[name] : undefined), body);

/** Another value may be taken, such as more thinking in place of none; a higher number is not. */
const isRefused = (sent: unknown, refused: unknown): boolean =>
  typeof sent === 'number' && typeof refused === 'number'
    ? sent >= refused
    : JSON.stringify(sent) === JSON.stringify(refused);
