import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { calls, scriptedSession } from '../agent/scripted-session.fixture.js';
import { messageText } from '../agent/transcript.js';
import { ExtensionRunner } from '../extensions/runner.js';
import { defineTool } from '../tools/define.js';
import type { Tool } from '../types.js';
import { createCodemodeExtension } from './codemode.js';
import { createToolSearchExtension } from './tool-search.js';

const prices: Record<string, number> = { tea: 3, milk: 1, cake: 5 };
let atOnce = 0;
let mostAtOnce = 0;

const tool = (name: string, answer: (args: Record<string, unknown>) => unknown, more: Partial<Tool> = {}): Tool =>
  defineTool({
    name,
    label: name,
    description: `The ${name} of things.`,
    parameters: { type: 'object', properties: { of: { type: 'string' } }, required: ['of'] },
    async execute(_callId, args) {
      mostAtOnce = Math.max(mostAtOnce, ++atOnce);
      try {
        return { content: [{ type: 'text', text: String(await answer(args)) }] };
      } finally {
        atOnce--;
      }
    },
    ...more,
  });

const price = tool('price', ({ of }) => {
  const found = prices[String(of)];
  if (found === undefined) throw new Error(`Nobody sells ${of}.`);
  return found;
});
const slow = tool('slow', async ({ of }) => sleep(20, of));
const careful = tool('careful', async ({ of }) => sleep(20, of), { executionMode: 'sequential' });
const hidden = tool('hidden', ({ of }) => of, { isDeferred: true, description: 'Finds what lies under the sofa.' });

/** A session whose model runs these scripts, one after the other. */
async function start(...scripts: string[]) {
  const runner = new ExtensionRunner();
  await runner.load('codemode', createCodemodeExtension());
  await runner.load('tool search', createToolSearchExtension());
  const tools = [...runner.tools, price, slow, careful, hidden];
  return scriptedSession(
    scripts.map((code) => calls('codemode', { code })),
    { tools },
  );
}

async function run(...scripts: string[]) {
  const { session, events, requests } = await start(...scripts);
  await session.prompt('Go');
  const results = session.messages.flatMap((message) => (message.role === 'toolResult' ? [message] : []));
  return { results: results.map((result) => [messageText(result), result.isError]), events, requests };
}

test('a script calls tools in a loop, and each call is seen like one of the model', async () => {
  const code = `
    let sum = 0;
    for (const of of ['tea', 'milk', 'cake']) sum += Number(await tools.price({ of }));
    return sum;`;
  const { results, events } = await run(code);
  expect(results).toEqual([['9', false]]);
  const seen = events.flatMap((event) =>
    event.type === 'tool_execution_start' || event.type === 'tool_execution_end' ? [event] : [],
  );
  expect(seen.map(({ type, toolName }) => `${toolName} ${type.slice(15)}`)).toEqual([
    'codemode start',
    ...Array(3).fill(['price start', 'price end']).flat(),
    'codemode end',
  ]);
  expect(new Set(seen.map(({ toolCallId }) => toolCallId)).size).toBe(4);
});

test('a script reads what went wrong, and goes on', async () => {
  const { results } = await run(`
    const attempts = [
      () => tools.price({ of: 'gold' }),
      () => tools.price({}),
      () => tools.price('tea'),
      () => tools.price(JSON.parse('{"__proto__": {"of": "tea"}}')),
      () => tools.prize({ of: 'tea' }),
      () => tools.codemode({ code: '1' }),
      () => tools.price({ of: 'x'.repeat(2 ** 24) }),
    ];
    const messages = [];
    for (const attempt of attempts) await attempt().catch((error) => messages.push(error.message));
    return messages;`);
  expect(JSON.parse(String(results[0]?.[0]))).toEqual([
    'Nobody sells gold.',
    expect.stringContaining('do not fit the tool "price"'),
    'Give the arguments of price as an object.',
    expect.stringContaining('do not fit the tool "price"'),
    expect.stringMatching(/no tool "prize".*price/),
    'A script cannot run another one.',
    'Too many calls at once. Wait for some of them first.',
  ]);
});

test('nothing leads out of a script', async () => {
  const { results } = await run(`
    const reach = 'return [typeof process, typeof require, typeof fetch, typeof setTimeout, typeof WebAssembly].join()';
    const ways = [globalThis, tools, tools.price, search, store, search(''), async () => {}];
    return [...new Set(await Promise.all(ways.map((way) => way.constructor.constructor(reach)())))];`);
  expect(results).toEqual([[JSON.stringify([Array(5).fill('undefined').join()]), false]]);
});

test.each<[what: string, code: string, text: string | RegExp, isError: boolean]>([
  [
    'searches for tools',
    'return [await search("SOFA under"), await search("runtime-probe")];',
    '[[{"name":"hidden","description":"Finds what lies under the sofa."}],[]]',
    false,
  ],
  ['names the line of an error', 'const a = 1;\nreturn a.b.c;', /^TypeError: .* \(line 2\)$/, true],
  ['is no JavaScript', 'const a = ;', /SyntaxError/, true],
  ['waits in vain', 'await new Promise(() => {});', /never comes/, true],
  ['fills the memory', 'const all = []; for (;;) all.push(new Uint8Array(2 ** 20));', /out of memory/, true],
  ['makes endless texts', 'let text = "x"; for (;;) text += text;', /string too long|out of memory/, true],
  ['makes endless calls', 'for (;;) tools.slow({ of: "x" });', /stopped after 5 seconds of computing/, true],
])('a script that %s', async (_what, code, text, isError) => {
  const { results } = await run(code);
  expect(results).toEqual([[typeof text === 'string' ? text : expect.stringMatching(text), isError]]);
});

test('calls go side by side, but those of a careful tool wait for each other', async () => {
  const call = (name: string, count: number) =>
    `return (await Promise.all(Array.from({ length: ${count} }, (_, i) => tools.${name}({ of: String(i) })))).join('');`;
  mostAtOnce = 0;
  expect((await run(call('careful', 5))).results).toEqual([['01234', false]]);
  expect(mostAtOnce).toBe(1);
  const { results } = await run(call('slow', 1000));
  expect(results).toEqual([[Array.from({ length: 1000 }, (_, index) => index).join(''), false]]);
  expect(mostAtOnce).toBe(8);
});

test('a script that does not wait for its calls still has them done', async () => {
  const { events } = await run('for (const of of "abc") tools.careful({ of });');
  expect(events.filter(({ type }) => type === 'tool_execution_end')).toHaveLength(4);
  expect(events.some((event) => event.type === 'tool_execution_end' && event.isError)).toBe(false);
});

test('the store keeps what scripts put into it, also those that fail', async () => {
  const { results } = await run(
    'store.seen = ["tea"]; store["__proto__"] = 1;',
    'store.seen.push("milk"); throw new Error("No.");',
    'store.self = store; return 1;',
    'return store;',
  );
  expect(results.slice(1).map(([text]) => text)).toEqual([
    'Error: No. (line 1)',
    expect.stringMatching(/^1\n\[The store was not changed\. TypeError/),
    '{"seen":["tea","milk"]}',
  ]);
});

test.each([
  ['computes', 'for (;;);'],
  ['searches with a hopeless pattern', '/(a+)+$/.test("a".repeat(50) + "b");'],
  ['waits for its tools', 'await Promise.all(Array.from({ length: 5000 }, () => tools.slow({ of: "x" })));'],
])('a stop does not wait for a script that %s', async (_what, code) => {
  const { session, events } = await start(code);
  const running = session.prompt('Go');
  await sleep(1000);
  const stoppedAt = performance.now();
  session.abort();
  expect(await running).toBe('aborted');
  expect(performance.now() - stoppedAt).toBeLessThan(20_000);
  const count = (wanted: string) => events.filter(({ type }) => type === wanted).length;
  expect(count('tool_execution_end')).toBe(count('tool_execution_start'));
});

test('what the user says meanwhile keeps the calls from running that have not begun', async () => {
  const { session } = await start('for (;;) await tools.slow({ of: "x" });');
  session.subscribe((event) => {
    if (event.type === 'tool_execution_end' && event.toolName === 'slow') void session.steer('Enough!');
  });
  await session.prompt('Go');
  expect(session.messages.map(messageText)).toContain('Error: Not run: the user has said something first.');
});

test('a request tells of a deferred tool once the model has searched for it', async () => {
  const { session, requests } = await start();
  const seen = () => requests.at(-1)?.tools.some(({ name }) => name === 'hidden');
  await session.prompt('Hello');
  expect(seen()).toBe(false);
  const again = scriptedSession([calls('tool_search', { query: 'the SOFA' })], { tools: session.agent.tools });
  await again.session.prompt('Look under the sofa');
  expect(again.requests.map(({ tools }) => tools.some(({ name }) => name === 'hidden'))).toEqual([false, true]);
});
