import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { type ScriptedProvider, type Step, startScriptedProvider } from '../../../../tests/kit/scripted-provider.js';
import {
  APIS,
  type Api,
  type AssistantMessage,
  type Context,
  type Message,
  type Model,
  type StreamEvent,
  type StreamOptions,
} from '../types.js';
import { streamWith } from './stream-model.js';

const KEY = 'sk-scripted-0123456789abcdef';

let provider: ScriptedProvider;
beforeEach(async () => {
  provider = await startScriptedProvider();
});
afterEach(() => provider.close());

const model = (api: Api, more: Partial<Model> = {}): Model => ({
  provider: 'openai',
  id: 'scripted',
  name: 'Scripted',
  api,
  baseUrl: api === 'mistral-conversations' ? provider.mistralUrl : provider.url,
  input: ['text', 'image'],
  reasoning: true,
  contextWindow: 200_000,
  maxTokens: 8192,
  cost: { input: 1, output: 10, cacheRead: 0.1, cacheWrite: 2 },
  ...more,
});

const read = {
  name: 'read',
  description: 'Reads a file.',
  parameters: { type: 'object', properties: { path: { type: 'string' } }, additionalProperties: false },
};
const picture = { type: 'image' as const, data: 'iVBORw0KGgo=', mimeType: 'image/png' };
const user = (text: string): Message => ({ role: 'user', content: text, timestamp: 1 });

const free = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 };
const limit: Step = { length: true };

interface Asked extends StreamOptions {
  apiKey?: string;
  heard?: (event: StreamEvent) => void;
}

async function ask(asked: Model, context: Partial<Context> = {}, { apiKey = KEY, heard, ...options }: Asked = {}) {
  const events: StreamEvent[] = [];
  const full = { systemPrompt: 'Be brief.', messages: [user('Hello?')], tools: [read], ...context };
  const stream = streamWith({ getAuth: async () => ({ auth: { apiKey } }) });
  for await (const event of stream(asked, full, options)) {
    heard?.(event);
    events.push(event);
  }
  const done = events.at(-1);
  if (done?.type !== 'done') throw new Error('The stream did not end with "done".');
  return { events, done, message: done.message };
}

describe.each(APIS)('%s', (api) => {
  test('streams thinking, text and a call, and the next request gives back what belongs to them', async () => {
    const steps: Step[] = [
      { thinking: 'Let me ' },
      { thinking: 'look.', signature: 'c2lnbmF0dXJl' },
      { text: 'One ' },
      { text: 'moment.' },
      { call: 'read', arguments: { path: 'a.txt' }, signature: 'Y2FsbA==' },
      { usage: { input: 100, output: 20, cacheRead: 50 } },
    ];
    provider.script(steps, [{ text: 'Done.' }]);
    const pictured: Message = { role: 'user', content: [{ type: 'text', text: 'Read it.' }, picture], timestamp: 1 };
    const options = { thinkingLevel: 'high' as const, sessionId: 'session-1' };
    const { events, message } = await ask(model(api), { messages: [pictured] }, options);

    expect(events.filter(({ type }) => type !== 'done' && type !== 'text_end').slice(0, 8)).toEqual([
      { type: 'thinking_start', index: 0 },
      { type: 'thinking_delta', index: 0, delta: 'Let me ' },
      { type: 'thinking_delta', index: 0, delta: 'look.' },
      { type: 'thinking_end', index: 0, thinking: 'Let me look.' },
      { type: 'text_start', index: 1 },
      { type: 'text_delta', index: 1, delta: 'One ' },
      { type: 'text_delta', index: 1, delta: 'moment.' },
      { type: 'toolcall_end', index: 2, toolCall: message.content[2] },
    ]);
    expect(message).toMatchObject({ stopReason: 'toolUse', provider: 'openai', model: 'scripted', api });
    expect(message.content).toMatchObject([
      { type: 'thinking', thinking: 'Let me look.' },
      { type: 'text', text: 'One moment.' },
      { type: 'toolCall', name: 'read', arguments: { path: 'a.txt' } },
    ]);
    expect(message.usage).toMatchObject({ input: 100, output: 20, cacheRead: 50, cacheWrite: 0, totalTokens: 170 });
    expect(message.usage.cost.total).toBeCloseTo((100 + 200 + 5) / 1e6, 12);
    expect(provider.requests[0]?.key).toBe(KEY);
    expect(JSON.stringify(provider.requests[0]?.body)).toContain(picture.data);

    const saved: AssistantMessage = JSON.parse(JSON.stringify(message));
    const call = saved.content.find((part) => part.type === 'toolCall');
    const answer: Message = {
      role: 'toolResult',
      toolCallId: call?.id ?? '',
      toolName: 'read',
      content: [{ type: 'text', text: 'The file says hi.' }, picture],
      isError: false,
      timestamp: 3,
    };
    const next = await ask(model(api), { messages: [user('Read it.'), saved, answer] }, options);
    expect(next.message).toMatchObject({ stopReason: 'stop', content: [{ type: 'text', text: 'Done.' }] });
    const [, second] = provider.requests;
    expect(second?.messages).toContainEqual({ role: 'tool', text: 'The file says hi.' });
    const sent = JSON.stringify(second?.body);
    expect(sent).toContain(picture.data);
    if (api !== 'openai-completions' && api !== 'mistral-conversations') expect(sent).toContain('c2lnbmF0dXJl');
    if (api === 'google-generative-ai') expect(sent).toContain('Y2FsbA==');
    // This format refuses a user who speaks right after a tool.
    if (api === 'mistral-conversations') expect(sent).not.toMatch(/"role":"tool"[^{}]*\},\{"role":"user"/);
  });

  test.each([
    [
      'a refused key',
      { status: 401, body: { error: { message: `Incorrect API key provided: ${KEY}.`, code: 'invalid_api_key' } } },
      /^401 invalid_api_key/,
      {},
    ],
    [
      'a hidden key',
      {
        status: 401,
        body: { error: { message: 'Bad key sk-scri****************cdef here', type: 'authentication_error' } },
      },
      /^401 authentication_error: Bad key \[redacted\] here$/,
      {},
    ],
    [
      'too many requests',
      {
        status: 429,
        headers: { 'retry-after': '7' },
        body: { error: { message: 'Slow down.', type: 'rate_limit_error' } },
      },
      /^429 rate_limit_error: Slow down\.$/,
      { retryable: true, retryAfterMs: 7000 },
    ],
    [
      'a gateway page',
      { status: 502, headers: { 'content-type': 'text/html' }, body: '<html>nginx</html>' },
      /^502: Bad Gateway$/,
      { retryable: true },
    ],
    [
      'a long prompt',
      {
        status: 400,
        body: {
          error: { message: 'prompt is too long: 210000 tokens > 200000 maximum', type: 'invalid_request_error' },
        },
      },
      /^400/,
      { contextOverflow: true },
    ],
    [
      'an error that says it is a success',
      { status: 200, body: { error: { message: `Not for ${KEY}.`, code: 'no_access' } } },
      /^no_access: Not for \[redacted\]/,
      {},
    ],
    [
      'the sign-in page of a network',
      { status: 200, headers: { 'content-type': 'text/html' }, body: '<html>Welcome</html>' },
      /^A web page came/,
      {},
    ],
    ['a redirect', { status: 307, headers: { location: '/v1/messages' }, body: '' }, /^307/, {}],
  ])('tells %s in words and never shows the key', async (_name, failure, words, advice) => {
    provider.script(failure);
    const { done, message } = await ask(model(api));
    expect(message.errorMessage).toMatch(words);
    expect(message.errorMessage).not.toMatch(/scri|cdef/);
    expect(done).toMatchObject({ retryable: false, ...advice, message: { stopReason: 'error', content: [] } });
    expect(provider.requests).toHaveLength(1);
  });

  test.each([
    ['cut', { cut: true }],
    ['ended too early', { end: true }],
  ] as const)('keeps what came of an answer that was %s', async (_name, end) => {
    provider.script([{ text: 'Half an ' }, { wait: 5 }, end]);
    const { done, message } = await ask(model(api));
    expect(done).toMatchObject({ retryable: true, message: { stopReason: 'error' } });
    expect(message.errorMessage).toMatch(/network connection/);
    expect(message.content).toMatchObject([{ type: 'text', text: 'Half an ' }]);
  });

  test('keeps a call that was cut off at the output limit, with nothing in it to run', async () => {
    provider.script([{ text: 'I write.' }, { call: 'write', arguments: '{"path": "a.txt", "content": "On' }, limit]);
    const { message } = await ask(model(api));
    expect(message).toMatchObject({
      stopReason: 'toolUse',
      content: [{ text: 'I write.' }, { type: 'toolCall', name: 'write', arguments: {}, isCut: true }],
    });
  });

  test('passes over events that it does not know, but not over damaged ones', async () => {
    const strange = (raw: string): Step[] => [{ text: 'One ' }, { raw }, { text: 'two' }];
    provider.script(strange('event: later\ndata: {"type":"later"}\n\n'), strange('data: {"torn\n\n'));
    const { message } = await ask(model(api));
    expect(message).toMatchObject({ stopReason: 'stop', content: [{ text: 'One two' }] });
    expect((await ask(model(api))).done).toMatchObject({ retryable: true, message: { stopReason: 'error' } });
  });

  test('an abort ends a silent provider at once', async () => {
    provider.script([{ text: 'Wait' }, { silence: true }]);
    const stop = new AbortController();
    const heard = ({ type }: StreamEvent) => type === 'text_delta' && stop.abort();
    const { message } = await ask(model(api), {}, { signal: stop.signal, heard });
    expect(message).toMatchObject({ stopReason: 'aborted', content: [{ type: 'text', text: 'Wait' }] });
    await provider.requests[0]?.closed;
  });

  test('onPayload replaces the body, or refuses before anything is sent', async () => {
    provider.say('Changed.');
    const replace = (payload: unknown) => JSON.parse(JSON.stringify(payload).replace('Hello?', 'Good day?'));
    await ask(model(api), {}, { onPayload: replace });
    expect(provider.requests[0]?.prompt).toBe('Good day?');
    const onPayload = () => Promise.reject(new Error('This must not leave.'));
    const { done } = await ask(model(api), {}, { onPayload });
    expect(done).toMatchObject({ retryable: false, message: { errorMessage: 'This must not leave.' } });
    expect(provider.requests).toHaveLength(1);
  });
});

test('a conversation goes through every format and back, with calls, pictures, thinking and a question that failed', async () => {
  const models = [
    model('anthropic-messages', { id: 'claude-opus-5-5' }),
    model('anthropic-messages', { id: 'claude-haiku-4-5' }),
    model('openai-responses', { id: 'gpt-5.4' }),
    model('openai-codex-responses', { id: 'gpt-5.4' }),
    model('google-generative-ai', { id: 'gemini-3.1-pro-preview' }),
    model('google-generative-ai', { id: 'gemini-2.5-flash' }),
    model('mistral-conversations', { id: 'mistral-small-2603' }),
    model('openai-completions', { id: 'gemma-4' }),
    model('openai-completions', { provider: 'openrouter', id: 'anthropic/claude-opus-4.6' }),
  ];
  const messages: Message[] = [];
  for (const asked of [...models, ...models.reverse()]) {
    const thinking = { thinking: 'Hm.', signature: 'c2ln' };
    const id = String(messages.length).padStart(8, '0');
    const calls = [
      { call: 'read', signature: 'Y2Fs', id: `${id}a` },
      { call: 'read', id: `${id}b` },
    ];
    provider.script([thinking, ...calls], [thinking, { text: 'It says hi.' }]);
    messages.push(user('Are you there?'), {
      role: 'user',
      content: [{ type: 'text', text: 'Read.' }, picture],
      timestamp: 1,
    });
    const called = (await ask(asked, { messages }, { thinkingLevel: 'high' })).message;
    const content = [{ type: 'text' as const, text: 'hi' }, picture];
    const results = called.content.flatMap((part): Message[] => {
      if (part.type !== 'toolCall') return [];
      return [{ role: 'toolResult', toolCallId: part.id, toolName: 'read', content, isError: false, timestamp: 1 }];
    });
    messages.push(called, ...results);
    const { message } = await ask(asked, { messages }, { thinkingLevel: 'high' });
    expect(message.content.at(-1), message.errorMessage).toMatchObject({ text: 'It says hi.' });
    messages.push(message);
  }
});

test.each(['openrouter', 'xai', 'deepseek', 'groq', 'cerebras', 'together', 'fireworks'])(
  '%s answers and calls through its own package',
  async (name) => {
    const text = 'long '.repeat(30);
    provider.script(
      [{ call: 'write', arguments: '{"path": "a.txt", "content": "On' }, limit],
      [{ thinking: 'Hm.', signature: 'c2ln' }, { text: 'Now.' }, { call: 'write', arguments: { text } }],
    );
    const asked = model('openai-completions', { provider: name });
    expect((await ask(asked)).message.content).toMatchObject([{ name: 'write', isCut: true }]);
    const { message } = await ask(asked, {}, { thinkingLevel: 'low', sessionId: 's' });
    expect(message).toMatchObject({
      stopReason: 'toolUse',
      content: [{ type: 'thinking', thinking: 'Hm.' }, { text: 'Now.' }, { name: 'write', arguments: { text } }],
    });
    provider.say('Done.');
    const saved = JSON.parse(JSON.stringify(message));
    const next = await ask(asked, { messages: [user('Write.'), saved, user('And?')] }, { thinkingLevel: 'low' });
    expect(next.message.errorMessage).toBeUndefined();
    if (name === 'openrouter')
      expect(provider.requests[2]?.body.messages[2].reasoning_details[0].signature).toBe('c2ln');
  },
);

test.each(APIS)(
  '%s takes tools that say little, and is told of the fields of one that wants this or that',
  async (api) => {
    provider.script([{ text: 'Done.' }]);
    const text = { type: 'string' };
    const properties = { all: { type: 'array' }, any: true, $top: text };
    const odd = { type: 'object', properties, required: ['all', 'gone'] };
    const few = [{}, odd].map((parameters, at) => ({ name: `tool_${at}`, description: '', parameters }));
    const either = [{ required: ['id'] }, { properties: { name: text }, required: ['name'] }];
    const parameters = { type: 'object', properties: { id: text }, anyOf: either };
    await ask(model(api), { tools: [{ ...read, parameters }, ...few] });
    const [first] = provider.requests[0]?.body.tools ?? [];
    const sent = JSON.stringify(first.functionDeclarations?.[0] ?? first);
    expect(sent).toMatch(/"properties":\{"name":\{"type":"string"\},"id":\{"type":"string"\}\}/);
    expect(sent).not.toMatch(/anyOf|required/);
    expect(JSON.stringify(provider.requests[0]?.body.tools)).not.toContain(':true,'); // what local servers refuse
  },
);

test('Google is told of tools in no words that it refuses', async () => {
  provider.script([{ text: 'Done.' }]);
  const text = { type: 'string', allOf: [{ pattern: 'a' }, { pattern: 'b' }] };
  const place = { allOf: [{ properties: { x: text }, required: ['x'] }, { properties: { oneOf: { oneOf: [text] } } }] };
  const properties = {
    place: { type: 'object', ...place },
    all: { type: 'array' },
    page: { properties: { id: { type: 'string' } }, required: ['id'] },
    kind: { type: 'string', enum: ['a', null], properties: {} },
    anything: {},
    either: { description: 'Which?', anyOf: [{ type: 'string' }, { type: 'number' }] },
    perhaps: { type: ['string', 'number', 'null'] },
    size: { enum: ['auto', 1] },
    next: { $ref: '#/properties/page' },
  };
  await ask(model('google-generative-ai'), { tools: [{ ...read, parameters: { type: 'object', properties } }] });
  const [sent] = provider.requests[0]?.body.tools[0].functionDeclarations ?? [];
  const { place: asked, all, ...untyped } = sent.parameters.properties;
  expect(asked).toEqual({
    type: 'object',
    properties: { x: { type: 'string' }, oneOf: { anyOf: [{ type: 'string' }] } },
    required: ['x'],
  });
  expect(all).toEqual({ type: 'array', items: { type: 'string' } });
  expect(untyped).toEqual({
    page: { type: 'object', ...properties.page },
    kind: { type: 'string', enum: ['a'] },
    anything: { type: 'object' },
    either: { anyOf: ['string', 'number'].map((type) => ({ description: 'Which?', type })) },
    perhaps: { anyOf: ['string', 'number'].map((type) => ({ type, nullable: true })) },
    size: {
      anyOf: [
        { type: 'string', enum: ['auto'] },
        { type: 'number', format: 'enum', enum: ['1'] },
      ],
    },
    next: { type: 'object', ...properties.page },
  });
});

const refuses = (message: string) => ({ status: 400, body: { error: { message, type: 'invalid_request_error' } } });

test.each([
  ['claude-nova-7', 'anthropic-messages', 'adaptive thinking is not supported on this model', 'thinking'],
  ['claude-nova-8', 'anthropic-messages', 'output_config.effort: Extra inputs are not permitted', 'effort'],
  ['claude-nova-9', 'anthropic-messages', 'system.0.cache_control: Extra inputs are not permitted', 'cache_control'],
  ['gpt-8', 'openai-responses', 'Your organization must be verified to generate reasoning summaries.', 'summary'],
  ['gpt-9', 'openai-responses', "Unsupported parameter: 'reasoning.effort' is not supported.", 'effort'],
  ['gemini-9-pro', 'google-generative-ai', 'Thinking level is not supported for this model.', 'thinkingConfig'],
  [
    'mistral-small-2903',
    'mistral-conversations',
    'reasoning_effort: Extra inputs are not permitted',
    'reasoning_effort',
  ],
  ['gemma-9', 'openai-completions', 'Unrecognized request argument supplied: reasoning_effort', 'reasoning_effort'],
  [
    'muse-9',
    'openai-completions',
    'JSON schema exceeds the maximum nesting depth of 10 levels',
    'additionalProperties',
  ],
] as const)('%s of %s says "%s", and is never again asked with it', async (id, api, message, field) => {
  const sent = (body: object) => JSON.stringify(body).includes(`"${field}":`);
  provider.otherwise(({ body }) => (sent(body) ? refuses(message) : [{ text: 'Done.' }]));
  for (const content of [[{ text: 'Done.' }], [{ text: 'Done.' }]]) {
    expect((await ask(model(api, { id }), {}, { thinkingLevel: 'low' })).message.content).toMatchObject(content);
  }
  expect(provider.requests.map(({ body }) => sent(body))).toEqual([true, false, false]);
});

test.each([
  ['anthropic-messages', 'max_tokens: 90000 > 64000, which is the maximum allowed number of output tokens', 64_000],
  [
    'openai-completions',
    'max_tokens is too large: 90000. This model supports at most 64000 completion tokens.',
    64_000,
  ],
  ['openai-completions', 'Unsupported parameter: max_tokens', undefined],
] as const)('%s says "%s", and is asked for less from then on', async (api, message, instead) => {
  provider.otherwise(({ body }) => (body.max_tokens > 64_000 ? refuses(message) : [{ text: 'Done.' }]));
  const asked = model(api, { id: `claude-nova-${message.length}`, maxTokens: 90_000 });
  for (const maxTokens of [90_000, 1000, 90_000]) await ask(asked, {}, { maxTokens });
  expect(provider.requests.map(({ body }) => body.max_tokens)).toEqual([90_000, instead, 1000, instead]);
});

test('a model that misses thoughts in the answers of others goes on thinking', async () => {
  const missing = 'thinking is enabled but reasoning_content is missing in assistant tool call message at index 2';
  provider.otherwise(({ body: { messages } }) =>
    messages.every((said: Record<string, unknown>) => said.role !== 'assistant' || said.reasoning_content)
      ? [{ text: 'Done.' }]
      : refuses(missing),
  );
  const asked = model('openai-completions', { id: 'kimi-k9' });
  const messages: Message[] = [user('Hello?')];
  for (const question of ['And now?', 'And then?', 'Well?']) {
    const { message } = await ask(asked, { messages }, { thinkingLevel: 'low' });
    expect(message.errorMessage).toBeUndefined();
    messages.push(message, user(question));
  }
  expect(provider.requests.map(({ body }) => body.reasoning_effort)).toEqual(['low', 'low', 'low', 'low']);
});

test('a model whose template knows one call at a time is told of several one after another', async () => {
  provider.otherwise(({ body: { messages } }) =>
    messages.some(({ tool_calls: calls = [] }: { tool_calls?: object[] }) => calls.length > 1)
      ? refuses('Jinja Exception: This model only supports single tool-calls at once!')
      : [{ text: 'Done.' }],
  );
  const calls = ['a', 'b'].map((id) => ({ type: 'toolCall' as const, id, name: 'read', arguments: {} }));
  const results = calls.map(({ id }): Message => {
    const content = [{ type: 'text' as const, text: `Result ${id}.` }];
    return { role: 'toolResult', toolCallId: id, toolName: 'read', content, isError: false, timestamp: 1 };
  });
  const answered = { ...(await ask(model('openai-completions'))).message, content: calls };
  const messages = [user('Read both.'), answered, ...results];
  const { message } = await ask(model('openai-completions', { id: 'llama-3.3' }), { messages });
  expect(message.content).toMatchObject([{ text: 'Done.' }]);
  expect(provider.requests.at(-1)?.body.messages.slice(-4)).toMatchObject([
    { role: 'assistant', tool_calls: [{ id: 'a' }] },
    { role: 'tool', tool_call_id: 'a', content: 'Result a.' },
    { role: 'assistant', tool_calls: [{ id: 'b' }] },
    { role: 'tool', tool_call_id: 'b', content: 'Result b.' },
  ]);
});

test('a server that takes no limit for an answer is not asked for ever', async () => {
  provider.otherwise(({ body }) => refuses(`max_tokens must be below ${body.max_tokens - 1}.`));
  const { message } = await ask(model('openai-completions', { id: 'greedy' }), {}, { maxTokens: 90_000 });
  expect(message.errorMessage).toMatch(/^400/);
  expect(provider.requests.length).toBeLessThan(10);
});

test.each([
  'messages.1.content.0: Invalid `signature` in `thinking` block',
  'tools.0.custom.input_schema: sequential_thinking is no valid schema',
  'prompt is too long: 210000 tokens > 200000 maximum',
  "Item 'fc_1' of type 'function_call' was provided without its required 'reasoning' item: 'rs_1'.",
  'Your credit balance is too low.',
  'Your prompt was flagged. Try another one: https://platform.openai.com/docs/guides/reasoning',
])('a refusal that no field would mend stands: %s', async (message) => {
  provider.script(refuses(message), [{ text: 'Done.' }]);
  const asked = model('anthropic-messages', { id: 'claude-opus-5-5' });
  expect((await ask(asked, {}, { thinkingLevel: 'low' })).message.errorMessage).toContain(message.slice(0, 20));
  expect(provider.requests).toHaveLength(1);
});

test.each([
  ['whole', ['<think>Hm.</think>\n\nYes.'], 'Hm.', 'Yes.'],
  ['in pieces', ['\n<th', 'ink>H', 'm.</', 'thi', 'nk>', '\n', '\nYes.'], 'Hm.', 'Yes.'],
  ['without the first', ['Hm', '.\n</th', 'ink>\n', '\nYes', '.'], 'Hm.\n', 'Yes.'],
  ['never closed', ['<think>Hm.<'], 'Hm.<', ''],
  ['that it writes about', ['Close it with `</think>`', '.'], '', 'Close it with `</think>`.'],
  ['in a sentence', ['Hm.</think>The </think> ends it.'], 'Hm.', 'The </think> ends it.'],
  ['in code', ['End so:\n```\n', '</think>\n```\n', 'Well?'], '', 'End so:\n```\n</think>\n```\nWell?'],
])('tags around the thinking of a local model, %s', async (_name, pieces, thinking, text) => {
  provider.script(pieces.map((piece) => ({ text: piece })));
  const { events, message } = await ask(model('openai-completions'));
  const of = (wanted: string) =>
    message.content.map((part) => (part.type === wanted && 'text' in part ? part.text : '')).join('');
  expect(message.content.flatMap((part) => (part.type === 'thinking' ? [part.thinking] : [])).join('')).toBe(thinking);
  expect(of('text')).toBe(text);
  const told = events.slice(events.findLastIndex(({ type }) => type === 'restart') + 1);
  expect(told.flatMap((event) => (event.type === 'text_delta' ? [event.delta] : [])).join('')).toBe(text);
});

test.each(['anthropic-messages', 'google-generative-ai'] as const)(
  '%s tells what a stopped answer has cost',
  async (api) => {
    provider.script([{ usage: { input: 1000, cacheRead: 500 } }, { text: 'Wait'.repeat(90) }, { silence: true }]);
    const stop = new AbortController();
    const heard = ({ type }: StreamEvent) => type === 'text_delta' && stop.abort();
    const { message } = await ask(model(api), {}, { signal: stop.signal, heard });
    expect(message).toMatchObject({ stopReason: 'aborted', usage: { input: 1000, cacheRead: 500, output: 90 } });
  },
);

test.each([
  [30_104, 'stop', [undefined, 30_104]],
  [204, 'error', [undefined]],
])('OpenRouter is asked for as long an answer as the credit allows, here %i tokens', async (tokens, end, asked) => {
  const message = `This request requires more credits, or fewer max_tokens. You requested up to 64000 tokens, but can only afford ${tokens}.`;
  provider.script({ status: 402, body: { error: { message, code: 402 } } }, [{ text: 'Done.' }]);
  expect((await ask(model('openai-completions', { provider: 'openrouter' }))).message.stopReason).toBe(end);
  expect(provider.requests.map(({ body }) => body.max_tokens)).toEqual(asked);
});

test('OpenRouter finds at most four marks, all of them inside of texts', async () => {
  provider.script([{ text: 'Done.' }]);
  const calls = ['a', 'b', 'c', 'd'].map((id) => ({ type: 'toolCall' as const, id, name: 'read', arguments: {} }));
  const results = calls.map(({ id }): Message => {
    const content = [{ type: 'text' as const, text: id }];
    return { role: 'toolResult', toolCallId: id, toolName: 'read', content, isError: false, timestamp: 1 };
  });
  const called: AssistantMessage = { ...(await ask(model('openai-completions'))).message, content: calls };
  const asked = model('openai-completions', { provider: 'openrouter', id: 'anthropic/claude-haiku-4.5' });
  await ask(asked, { messages: [user('Read all.'), called, ...results] });
  const { messages } = provider.requests[1]?.body ?? {};
  const marked = messages.filter((message: object) => JSON.stringify(message).includes('cache_control'));
  expect(marked.map(({ role }: { role: string }) => role)).toEqual(['system', 'user', 'tool']);
  expect(marked[2].content).toEqual([{ type: 'text', text: 'd', cache_control: { type: 'ephemeral' } }]);
});

test('OpenRouter is given back every signed thought, also where two say the same', async () => {
  provider.script([{ text: 'Done.' }]);
  const asked = model('openai-completions', { provider: 'openrouter' });
  const { message } = await ask(asked);
  const thought = (signature: string): AssistantMessage => {
    const meta = { openrouter: { reasoning_details: [{ type: 'reasoning.text', text: 'Hm.', signature }] } };
    return { ...message, content: [{ type: 'thinking', thinking: 'Hm.', meta }, ...message.content] };
  };
  await ask(asked, { messages: [user('One?'), thought('a'), user('Two?'), thought('b'), user('Three?')] });
  const sent = JSON.stringify(provider.requests[1]?.body.messages);
  expect(sent.match(/"signature":"."/g)).toEqual(['"signature":"a"', '"signature":"b"']);
});

test('a local model hears the user once between its answers', async () => {
  provider.script([{ text: 'Done.' }]);
  const pictured: Message = { role: 'user', content: [picture, { type: 'text', text: 'And this?' }], timestamp: 1 };
  await ask(model('openai-completions'), { messages: [user('Hello?'), user('Hello!'), pictured] });
  const [, said, ...more] = provider.requests[0]?.body.messages ?? [];
  expect(said.content.map(({ type, text }: { type: string; text?: string }) => text ?? type)).toEqual([
    'Hello?\n\nHello!',
    'image_url',
    'And this?',
  ]);
  expect(more).toEqual([]);
});

test('a local model is told of its own words once between those of the user', async () => {
  provider.script([{ text: 'Saved.' }], [{ text: 'Look.' }], [{ text: 'Done.' }]);
  const local = model('openai-completions');
  const answers = [(await ask(local)).message, (await ask(local)).message];
  await ask(local, { messages: [user('Hello?'), ...answers, user('And now?')] });
  expect(provider.requests[2]?.body.messages[2]).toMatchObject({ role: 'assistant', content: 'Saved.\n\nLook.' });
});

test('long requests cost what the provider takes for them', async () => {
  const cost = { input: 2, output: 20, cacheRead: 0.2, cacheWrite: 4 };
  const asked = model('anthropic-messages', { longCost: [{ above: 150, cost }] });
  const usage = { output: 20, cacheRead: 50 };
  provider.script([{ usage: { ...usage, input: 100 } }], [{ usage: { ...usage, input: 101 } }]);
  expect((await ask(asked)).message.usage.cost.total).toBeCloseTo((100 + 200 + 5) / 1e6, 12);
  expect((await ask(asked)).message.usage.cost.total).toBeCloseTo((202 + 400 + 10) / 1e6, 12);
});

test('without a network the failure names its code and may be tried again', async () => {
  const gone = await startScriptedProvider();
  await gone.close();
  const { done } = await ask(model('openai-completions', { baseUrl: gone.url }));
  expect(done).toMatchObject({ retryable: true, message: { errorMessage: expect.stringContaining('ECONNREFUSED') } });
});

test('requests go through the proxy that the environment names, but for those to this computer', async () => {
  const seen: string[] = [];
  const proxy = createServer((request, response) => {
    seen.push(request.url ?? '');
    response.writeHead(407).end();
  }).on('connect', (request, socket) => {
    seen.push(request.url ?? '');
    socket.end('HTTP/1.1 407 Proxy Authentication Required\r\n\r\n');
  });
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve));
  process.env.HTTPS_PROXY = process.env.HTTP_PROXY = `127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  try {
    for (const baseUrl of ['https://provider.invalid/v1', 'http://model.invalid:8080/v1']) {
      const { done } = await ask(model('openai-completions', { baseUrl }));
      expect(done).toMatchObject({
        retryable: false,
        message: { errorMessage: expect.stringContaining('proxy answered 407') },
      });
    }
    provider.say('Here.');
    expect((await ask(model('openai-completions'))).message.content).toMatchObject([{ text: 'Here.' }]);
    expect(seen).toEqual(['provider.invalid:443', 'http://model.invalid:8080/v1/chat/completions']);
  } finally {
    delete process.env.HTTPS_PROXY;
    delete process.env.HTTP_PROXY;
    proxy.close();
  }
});

test('a subscription request carries account, instructions and no output limit', async () => {
  provider.say('Hi.');
  const claims = { 'https://api.openai.com/auth': { chatgpt_account_id: 'account-7' } };
  const apiKey = `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.tail`;
  await ask(model('openai-codex-responses'), {}, { apiKey, maxTokens: 100 });
  const [request] = provider.requests;
  expect(request?.headers).toMatchObject({
    authorization: `Bearer ${apiKey}`,
    'chatgpt-account-id': 'account-7',
    'openai-beta': 'responses=experimental',
  });
  expect(request?.body).toMatchObject({ store: false, stream: true, instructions: 'Be brief.' });
  expect(request?.body).not.toHaveProperty('max_output_tokens');
});

const bound = { display: 'summarized', block_binding: { prefix_mismatch_behavior: 'drop_block' } };
const google = (thinkingConfig: object) => ({ generationConfig: { thinkingConfig } });
test.each([
  ['anthropic-messages', 'claude-haiku-4-5', 'off', { max_tokens: 8192, thinking: { type: 'disabled' } }],
  [
    'anthropic-messages',
    'claude-haiku-4-5',
    'high',
    { max_tokens: 8192, thinking: { type: 'enabled', budget_tokens: 4096 } },
  ],
  [
    'anthropic-messages',
    'claude-opus-4-6',
    'xhigh',
    { thinking: { type: 'adaptive' }, output_config: { effort: 'high' } },
  ],
  [
    'anthropic-messages',
    'claude-opus-5-5',
    'off',
    { thinking: { type: 'adaptive', ...bound }, output_config: { effort: 'low' } },
  ],
  [
    'anthropic-messages',
    'claude-sonnet-5-6',
    'off',
    { thinking: { type: 'adaptive', ...bound }, output_config: { effort: 'low' } },
  ],
  [
    'anthropic-messages',
    'claude-nova-12',
    'off',
    { thinking: { type: 'adaptive', ...bound }, output_config: { effort: 'low' } },
  ],
  ['openai-responses', 'gpt-5.4', 'max', { reasoning: { effort: 'xhigh' } }],
  ['openai-responses', 'gpt-5.4', 'off', { reasoning: { effort: 'none' } }],
  ['openai-responses', 'gpt-5', 'off', { reasoning: { effort: 'minimal' } }],
  ['google-generative-ai', 'gemini-2.5-flash', 'off', google({ thinkingBudget: 0, includeThoughts: false })],
  ['google-generative-ai', 'gemini-3.1-pro-preview', 'max', google({ thinkingLevel: 'high', includeThoughts: true })],
  ['mistral-conversations', 'mistral-small-2603', 'max', { reasoning_effort: 'high' }],
  ['openai-completions', 'local', 'max', { reasoning_effort: 'high' }],
] as const)('%s tells %s to think "%s" in its own words', async (api, id, thinkingLevel, expected) => {
  provider.say('Hi.');
  await ask(model(api, { id }), {}, { thinkingLevel });
  expect(provider.requests[0]?.body).toMatchObject(expected);
});

test('thinking does not begin behind a call that was stopped, but with the next question', async () => {
  const asked = model('anthropic-messages', { id: 'claude-haiku-4-5' });
  provider.script([{ call: 'read', arguments: {} }], [{ text: 'All right.' }], [{ text: 'Yes.' }]);
  const messages: Message[] = [user('Read it.')];
  const thinks = async (said: string) => {
    const { message } = await ask(asked, { messages }, { thinkingLevel: 'high' });
    messages.push({ ...message, stopReason: 'aborted' }, user(said));
    return provider.requests.at(-1)?.body.thinking?.type;
  };
  expect([await thinks('Go on.'), await thinks('And now?'), await thinks('')]).toEqual([
    'enabled',
    undefined,
    'enabled',
  ]);
});

test.each([
  ['anthropic-messages', 'none', undefined],
  ['anthropic-messages', 'short', { type: 'ephemeral' }],
  ['anthropic-messages', 'long', { type: 'ephemeral', ttl: '1h' }],
] as const)('%s with retention "%s" marks the prefix', async (api, cacheRetention, mark) => {
  provider.script([{ text: 'Hi.' }, { usage: { cacheWrite: 1000 } }]);
  const { message } = await ask(model(api, { cost: { ...free, input: 4, cacheWrite: 5 } }), {}, { cacheRetention });
  expect(message.usage.cost.cacheWrite).toBe(cacheRetention === 'long' ? 0.008 : 0.005);
  expect(provider.requests[0]?.body.system[0].cache_control).toEqual(mark);
  expect(provider.requests[0]?.body.messages.at(-1).content.at(-1).cache_control).toEqual(mark);
});

test.each([
  ['none', {}],
  ['short', { prompt_cache_key: 's' }],
  ['long', { prompt_cache_key: 's', prompt_cache_retention: '24h' }],
] as const)('the responses format with retention "%s"', async (cacheRetention, expected) => {
  provider.say('Hi.');
  await ask(
    model('openai-responses', { promptCache: { short: 300, long: 86_400 } }),
    {},
    { cacheRetention, sessionId: 's' },
  );
  const { prompt_cache_key, prompt_cache_retention } = provider.requests[0]?.body ?? {};
  expect({ prompt_cache_key, prompt_cache_retention }).toEqual({
    prompt_cache_key: undefined,
    prompt_cache_retention: undefined,
    ...expected,
  });
});

test('an answer leaves room for the question, whatever the limit of the model', async () => {
  provider.say('Hi.');
  await ask(model('anthropic-messages', { contextWindow: 8000 }));
  expect(provider.requests[0]?.body.max_tokens).toBe(4000);
});

test('an answer without end is ended', async () => {
  provider.script([...Array<Step>(90).fill({ text: 'again '.repeat(10_000) }), { silence: true }]);
  expect((await ask(model('openai-completions'))).message.stopReason).toBe('length');
  await provider.requests[0]?.closed;
});

test('what would fill the memory is not read to its end', async () => {
  const line = { raw: 'x'.repeat(2 ** 20) };
  provider.script([{ text: 'Well, ' }, ...Array<Step>(70).fill(line), { silence: true }]);
  const { message: flood } = await ask(model('openai-completions'));
  expect(flood).toMatchObject({
    content: [{ text: 'Well, ' }],
    errorMessage: expect.stringContaining('more than 64 MB'),
  });
  provider.script([{ text: 'again'.repeat(10 ** 6) }]);
  const { message } = await ask(model('openai-completions'));
  expect(message.stopReason).toBe('length');
  expect(JSON.stringify(message).length).toBeLessThan(4.1e6);
  provider.fail(401, { body: 'no '.repeat(10 ** 7) });
  expect((await ask(model('openai-completions'))).message.errorMessage).toMatch(/^401: no no/);
});

test('a silence is told after a minute, and again after the next word', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  let told = 0;
  let next = () => {};
  const word = new Promise<void>((resolve) => {
    next = resolve;
  });
  provider.script([{ text: 'Hm' }, { wait: word }, { text: 'm.' }, { silence: true }]);
  const stop = new AbortController();
  const onSilence = () => void (++told === 1 ? next() : stop.abort());
  const heard = ({ type }: StreamEvent) => type === 'text_delta' && setImmediate(() => vi.advanceTimersByTime(60_000));
  await ask(model('openai-completions'), {}, { onSilence, heard, signal: stop.signal });
  expect(told).toBe(2);
});

test('a history that was cut off in the middle of a call is mended before it is sent', async () => {
  provider.say('On we go.');
  const cut: AssistantMessage = {
    ...(await ask(model('anthropic-messages'))).message,
    stopReason: 'toolUse',
    content: [{ type: 'toolCall', id: 'a b', name: 'functions.read', arguments: { path: '\\ud83d \ud83d' } }],
  };
  provider.say('Yes.');
  const empty: AssistantMessage = { ...cut, stopReason: 'aborted', content: [{ type: 'thinking', thinking: 'Hm' }] };
  await ask(model('anthropic-messages'), { messages: [user('Read.'), cut, user('And?'), empty, user('Well?')] });
  const { messages } = provider.requests[1]?.body ?? {};
  expect(messages.map(({ role }: { role: string }) => role)).toEqual(['user', 'assistant', 'user']);
  expect(messages[1].content[0]).toMatchObject({
    id: expect.stringMatching(/^[\w-]+$/),
    name: 'functions_read',
    input: { path: '\\ud83d \ufffd' },
  });
  expect(messages[2].content[0]).toMatchObject({
    type: 'tool_result',
    tool_use_id: messages[1].content[0].id,
    is_error: true,
  });
});

const nested = `{"path": ${'['.repeat(100_000)}${']'.repeat(100_000)}}`;

test.each([
  ['null', 'null', {}],
  ['broken off', '{"path": ', { unread: '{"path": ' }],
  ['in a frame', '```json\n{}\n```', { unread: '```json\n{}\n```' }],
  ['nested endlessly', nested, { unread: expect.stringContaining('{"path": [[') }],
])('a call with arguments that are %s is part of the answer', async (_, written, expected) => {
  const broken = {
    tool_calls: [{ index: 0, id: 'c', type: 'function', function: { name: 'read', arguments: written } }],
  };
  const chunk = (delta: object, finish_reason: string | null) =>
    `data: ${JSON.stringify({ choices: [{ index: 0, delta, finish_reason }] })}\n\n`;
  for (const name of ['openai', 'openrouter']) {
    provider.script([{ raw: chunk(broken, null) + chunk({}, 'tool_calls') }, { end: true }]);
    const { message } = await ask(model('openai-completions', { provider: name }));
    expect(message).toMatchObject({ stopReason: 'toolUse' });
    expect(message.content).toMatchObject([{ type: 'toolCall', id: 'c', name: 'read', arguments: {}, ...expected }]);
  }
});

test('OpenRouter may count every call of an answer as the first', async () => {
  const chunk = (delta: object) => `data: ${JSON.stringify({ choices: [{ index: 0, delta }] })}\n\n`;
  const call = (id: string) => {
    const begun = { index: 0, id, type: 'function', function: { name: 'read', arguments: '{"path": ' } };
    return chunk({ tool_calls: [begun] }) + chunk({ tool_calls: [{ index: 0, function: { arguments: `"${id}"}` } }] });
  };
  provider.script([{ raw: chunk({ content: 'Well.', tool_calls: null }) + call('a') + call('b') }]);
  const { message } = await ask(model('openai-completions', { provider: 'openrouter' }));
  const calls = ['a', 'b'].map((path) => ({ name: 'read', arguments: { path } }));
  expect(message.content).toMatchObject([{ text: 'Well.' }, ...calls]);
});

test('text reaches the listener while the provider still writes, also a thousand times a second', async () => {
  const steps: Step[] = Array.from({ length: 500 }, () => ({ text: 'word ' }));
  let go = () => {};
  const gate = new Promise<void>((resolve) => {
    go = resolve;
  });
  provider.script([{ text: 'First.' }, { wait: gate }, ...steps]);
  let text = '';
  const heard = (event: StreamEvent) => {
    if (event.type === 'text_delta') text += event.delta;
    if (text === 'First.') go(); // would hang if the first words waited for the rest
  };
  await ask(model('openai-completions'), {}, { heard });
  expect(text).toBe(`First.${'word '.repeat(500)}`);
});
