/*
 * Runs a built worker as a child process against a scripted provider, and compares three things:
 * the events that the worker posts, the requests that reached the provider, and the conversation
 * file on disk. One worker is shared between tests, while those about starting, exiting or other
 * variables fork their own. A test queues the provider's answers before the run that uses them,
 * one for each request it expects. It then either awaits the whole run, or starts it, sends
 * messages in the middle and waits for its end.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseSessionEntries, type SessionEntry } from '@ulmira/pi-runtime';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import {
  type Failure,
  type ScriptedProvider,
  type Step,
  startScriptedProvider,
} from '../../tests/kit/scripted-provider.js';
import { writeModelsFile } from '../../tests/kit/scripted-provider-models.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import type { StartRequest, WorkerEvent, WorkerEventOf } from '../contracts/executions/worker-messages.js';
import type { Envelope } from '../contracts/failure.js';
import { visibleMessages } from '../formats/visible-messages.js';
import { buildWorker, ForkedWorker } from './forked-worker.fixture.js';
import { testAgent } from './tools/agent.fixture.js';

/**
 * Passed to each forked worker as its provider key, and put by some tests into provider errors and
 * sign-in tokens. The tests search events and conversation files for this exact string, so it must
 * not occur in them for any other reason.
 */
const KEY = 'sk-test-3f9a7c21e8b64d05';

/**
 * Path of the built worker, deleted at the end together with the folder.
 */
let program: string;
let folder: string;
let provider: ScriptedProvider;
/** Kept from test to test, as the host keeps it from execution to execution. */
let worker: ForkedWorker;
/**
 * Filled by fork alone, so that the check after each test and the final kill reach every process,
 * also those that a test made for itself.
 */
const workers: ForkedWorker[] = [];

// The build and the provider do not need each other and start together. The models file needs the
// provider's address, and the shared worker needs the program and that file, so these two steps
// follow in this order.
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'worker-'));
  [program, provider] = await Promise.all([buildWorker(), startScriptedProvider()]);
  // Takes text only, so that a test can send it a picture and be refused.
  const blind = { id: 'blind', input: ['text'] };
  const subscription = { provider: 'openai-codex', api: 'openai-codex-responses' };
  await writeModelsFile(folder, provider.url, [{}, blind, subscription]);
  worker = fork();
});
afterAll(async () => {
  // SIGKILL cannot be caught, so a worker that still waits for a silent answer goes too.
  for (const { process } of workers) process.kill('SIGKILL');
  await provider.close();
  await Promise.all([program, folder].map((path) => rm(path, { recursive: true, force: true })));
});
afterEach(() => {
  // Turning the events into one string finds the key at any depth, in an error detail as well as
  // in a trace.
  expect(JSON.stringify(workers.map(({ events }) => events))).not.toContain(KEY);
});

/**
 * The given variables are spread last and so win over the two places set here. The caller need not
 * stop the process, because it is in the list of workers.
 */
function fork(variables: Record<string, string> = {}): ForkedWorker {
  const places = { RURAVO_PI_AGENT_DIR: folder, RURAVO_PI_WORKSPACE: join(folder, 'workspace') };
  const forked = new ForkedWorker(program, { ...places, ...variables }, { OPENAI_API_KEY: KEY });
  workers.push(forked);
  return forked;
}

/** An agent at the beginning of a conversation. */
async function newAgent(files?: Record<string, string>): Promise<AgentContext> {
  const { context } = await testAgent(files);
  // The new id keeps agents apart: no test goes on with the conversation of another by accident.
  return { ...context, sessionId: randomUUID() };
}

/**
 * Expects one conversation in the agent's folder, as it takes the first .jsonl file that is
 * listed. With none, the name is empty and the path is that of the folder itself, so reading it
 * fails in the test.
 */
async function conversationFile({ cwd }: AgentContext): Promise<string> {
  const sessions = join(cwd, '.ruravo', 'sessions');
  const [name = ''] = (await readdir(sessions)).filter((file) => file.endsWith('.jsonl'));
  return join(sessions, name);
}

/**
 * Keeps the order of the events and narrows their type, so that the fields of that one kind can be
 * used without a cast.
 */
const of = <Type extends WorkerEvent['type']>(events: WorkerEvent[], type: Type) =>
  events.filter((event): event is WorkerEventOf<Type> => event.type === type);
/**
 * Joins the text of all answers in a run without a separator, so a run with two answers gives one
 * string.
 */
const spoken = (events: WorkerEvent[]) =>
  of(events, 'text')
    .map(({ delta }) => delta)
    .join('');
const last = (events: WorkerEvent[]) => events.at(-1);
/**
 * The labels of a run that got as far as asking the provider. One that is refused earlier shows
 * fewer of them, or none.
 */
const asked = ['Working…', 'Contacting the model…'];

test('a conversation goes on in the next worker, and its file says what the user saw', async () => {
  const agent = await newAgent();
  provider.say('Roses are red.');
  provider.say('Violets are blue.');
  const first = await worker.run('Colour of roses?', agent);
  expect(spoken(first)).toBe('Roses are red.');
  expect(last(first)?.type).toBe('completed');
  await worker.run('And of violets?', agent);

  provider.say('Both.');
  const sessionFile = await conversationFile(agent);
  // A new process has no memory of the first two runs, so whatever it sends of them must come from
  // the session file.
  const events = await fork().run('Which did I ask about?', { ...agent, sessionFile });
  const { messages } = provider.requests.at(-1) ?? {};
  expect(messages?.filter(({ role }) => role === 'assistant').map(({ text }) => text)).toEqual([
    'Roses are red.',
    'Violets are blue.',
  ]);

  // The first entry is left out, since only those after it are treated as session entries.
  const [, ...entries] = parseSessionEntries(await readFile(sessionFile));
  const seen = visibleMessages(entries as SessionEntry[]).slice(-2);
  expect(seen).toMatchObject([
    { role: 'user', content: 'Which did I ask about?' },
    { role: 'assistant', content: [{ text: 'Both.' }], kind: 'reply' },
  ]);
  // The ids told at the end of each message must be those in the file, so that a message heard
  // live and read again later can be known as the same one.
  const told = of(events, 'conversation').filter(({ phase }) => phase === 'end');
  expect(seen.map(({ sourceId }) => sourceId)).toEqual(told.map(({ message }) => message.id));
});

test('tools reach the application and the files that the host allows', async () => {
  const agent = await newAgent({ 'agents/garden/work/notes.md': 'Water on Monday.' });
  // Each inner array is one answer of the model. The first two end in a tool call, which makes the
  // worker ask again, so this run takes three requests.
  provider.script(
    [{ thinking: 'Who is there?' }, { call: 'voprascli', arguments: { operation: 'agents.list' } }],
    [{ call: 'read', arguments: { path: 'work/notes.md' } }],
    [{ text: 'Nobody.' }],
  );
  // Started and not awaited, because the run stands still until the test has answered the two
  // requests below.
  const executionId = worker.start('Who waters?', agent);
  const { callId, request } = await worker.heard('operation_request', (event) => event.executionId === executionId);
  expect(request).toEqual({ operation: 'agents.list', input: {} });
  const error = { code: 'AGENT_STORAGE_FAILED', message: 'No.', retryable: false, action: '' } as const;
  // A refusal does not end the run: the model gets the whole envelope as JSON in place of a result
  // and goes on to its next step.
  const refused = { ok: false, error } as unknown as Envelope;
  worker.send({ type: 'operation_result', executionId, callId, result: refused });
  const allow = (event: WorkerEvent) => {
    if (event.type !== 'file_access_request') return;
    // The model named a relative path, but the host is asked about the absolute one, resolved
    // against the agent's folder.
    expect(event.paths).toEqual([join(agent.cwd, 'work/notes.md')]);
    worker.send({ type: 'file_access_result', executionId, callId: event.callId, allowed: true });
  };
  worker.process.on('message', allow);
  // The worker outlives this test, and so would the listener, which would then answer file
  // requests of later runs with the id of this one.
  onTestFinished(() => void worker.process.off('message', allow));

  const events = await worker.ended(executionId);
  expect(provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool')).toMatchObject([
    { text: JSON.stringify(refused) },
    { text: expect.stringContaining('Water on Monday.') },
  ]);
  expect(of(events, 'progress').map(({ label }) => label)).toEqual([
    'Working…',
    'Contacting the model…',
    'Finding Agents…',
    'Could not list Agents (AGENT_STORAGE_FAILED)',
    'Reading a file…',
    'File read',
  ]);
  expect(of(events, 'tool').map(({ tool }) => tool)).toMatchObject([
    { callId, name: 'ruruvevev', operation: 'agents.list', status: 'running', endedAt: null },
    { callId, name: 'ruruvevev', status: 'succeeded' },
    { name: 'read', argumentsHash: expect.any(String), status: 'running' },
    { name: 'read', status: 'succeeded' },
  ]);
  // An answer that only calls a tool has no text and counts as process. Each tool adds a message
  // with its last progress label, and only the final answer is a reply.
  const told = of(events, 'conversation').flatMap(({ phase, message }) => (phase === 'end' ? [message] : []));
  expect(told).toMatchObject([
    { role: 'user', text: 'Who waters?' },
    { text: '', kind: 'process', thinking: 'Who is there?' },
    { text: 'Could not list Agents (AGENT_STORAGE_FAILED)', activity: true },
    { text: '', kind: 'process' },
    { text: 'File read', activity: true },
    { text: 'Nobody.', kind: 'reply' },
  ]);
  expect(of(events, 'thinking').map(({ phase, text }) => [phase, text])).toEqual([
    ['start', ''],
    ['delta', 'Who is there?'],
    ['end', 'Who is there?'],
  ]);
  // One for each answer of the model, not one for the run.
  expect(of(events, 'usage')).toHaveLength(3);
  expect(last(events)?.type).toBe('completed');
});

test('an answer that broke off is taken back, and the user is told when it is asked for again', async () => {
  const agent = await newAgent();
  // The first answer is cut after some text, and the second serves the repeated request.
  provider.script([{ thinking: 'Hm.' }, { text: 'Roses are r' }, { cut: true }], [{ text: 'Roses are red.' }]);
  const events = await worker.run('Colour of roses?', agent);
  // Builds up what a reader would see: a conversation event sets the text of its message, a text
  // event adds to it. Here "Roses are r" grows piece by piece and is then set back to an empty
  // text, while the second attempt fills a message of its own.
  const shown = new Map<string, string>();
  for (const event of events) {
    if (event.type === 'conversation') shown.set(event.message.id, event.message.text);
    if (event.type === 'text') shown.set(event.messageId ?? '', (shown.get(event.messageId ?? '') ?? '') + event.delta);
  }
  expect([...shown.values()]).toEqual(['Colour of roses?', '', 'Roses are red.']);
  expect(of(events, 'progress').map(({ label }) => label)).toEqual([
    ...asked,
    expect.stringMatching(/^Next attempt at \d\d:\d\d:\d\d: The network connection/),
    'Contacting the model…',
    'Working…',
  ]);
  // The broken answer is traced as well as the good one.
  expect(of(events, 'trace').filter(({ event }) => event.kind === 'response')).toHaveLength(2);
  expect(last(events)?.type).toBe('completed');
  // The file keeps no visible trace of the broken attempt: what remains is the question, which has
  // no kind, and the reply.
  const [, ...entries] = parseSessionEntries(await readFile(await conversationFile(agent)));
  expect(visibleMessages(entries as SessionEntry[]).map(({ kind }) => kind)).toEqual([undefined, 'reply']);
});

test('what the user says while a tool runs is read before the next answer, a further task after it', async () => {
  provider.call('ruruvevev', { operation: 'agents.list' });
  provider.say('In short.');
  provider.say('And in French.');
  // The tool call holds the run open. Its result is sent only after both messages are queued,
  // which fixes the order in which they can be delivered.
  const executionId = worker.start('Tell me all.', await newAgent());
  const { callId } = await worker.heard('operation_request', (event) => event.executionId === executionId);
  // Returns the id, so that a message can be recognised in its receipts or sent a second time
  // under the same id.
  const input = (mode: 'steer' | 'followUp', text: string, messageId = randomUUID()) => {
    worker.send({ type: 'input', executionId, messageId, mode, text });
    return messageId;
  };
  const task = input('followUp', 'Now in French.');
  const hint = input('steer', 'Be brief.');
  // The same message again, as after a repeated send. It must add no second receipt and no second
  // message to the conversation.
  input('steer', 'Be brief.', hint);
  await worker.heard('input', ({ receipt }) => receipt.messageId === hint);
  worker.send({ type: 'operation_result', executionId, callId, result: { ok: true, data: {} } });
  const events = await worker.ended(executionId);
  const late = input('steer', 'Too late.');
  await worker.heard('input', ({ receipt }) => receipt.messageId === late);

  // Taken from the worker and not from the run, because the last receipt comes after the end of
  // the run. The task was queued first but is delivered last, as the hint goes before the next
  // answer.
  expect(of(worker.events, 'input').map(({ receipt }) => [receipt.messageId, receipt.status])).toEqual([
    [task, 'queued'],
    [hint, 'queued'],
    [hint, 'delivered'],
    [task, 'delivered'],
    [late, 'rejected'],
  ]);
  const said = of(events, 'conversation').flatMap(({ phase, message }) => (phase === 'end' ? [message.text] : []));
  expect(said).toEqual([
    'Tell me all.',
    '',
    'Agents listed',
    'Be brief.',
    'In short.',
    'Now in French.',
    'And in French.',
  ]);
});

test('what the user adds while the worker starts is not refused', async () => {
  const cold = fork();
  provider.say('All of it.');
  provider.say('En français.');
  const executionId = cold.start('Tell me all.', await newAgent());
  // Sent right after the start, with no wait for a sign of life, so it reaches a process that is
  // still loading.
  cold.send({ type: 'input', executionId, messageId: randomUUID(), mode: 'followUp', text: 'Now in French.' });
  // Both answers are joined in this string, hence a search and no comparison.
  expect(spoken(await cold.ended(executionId))).toContain('En français.');
  expect(of(cold.events, 'input').map(({ receipt }) => receipt.status)).toEqual(['queued', 'delivered']);
});

// Each row holds the worker at one stage and says how to tell that it got there. A silent model
// causes no event to wait for, so the first row watches the number of requests at the provider
// instead.
test.each<[stage: string, answer: Step[], reached: (executionId: string, seen: number) => unknown]>([
  [
    'while the model thinks',
    [{ silence: true }],
    (_id, seen) => vi.waitUntil(() => provider.requests.length > seen, { timeout: 15_000, interval: 5 }),
  ],
  [
    'in the middle of a sentence',
    [{ text: 'Once upon' }, { silence: true }],
    (id) => worker.heard('text', ({ executionId }) => executionId === id),
  ],
  [
    'while a tool waits for the application',
    [{ call: 'ruruvevev', arguments: { operation: 'agents.list' } }],
    (id) => worker.heard('operation_request', ({ executionId }) => executionId === id),
  ],
  [
    'before an answer that broke off is asked for again',
    [{ text: 'Once upon' }, { cut: true }],
    (id) => worker.heard('trace', ({ executionId, event }) => executionId === id && event.kind === 'response'),
  ],
])('stopped %s, an execution ends as cancelled', async (_stage, answer, reached) => {
  // Counted before the start. Read any later, the number might already include the request of this
  // run.
  const seen = provider.requests.length;
  provider.script(answer);
  const agent = await newAgent();
  const executionId = worker.start('A story', agent);
  await reached(executionId, seen);
  worker.send({ type: 'abort', executionId });
  expect(last(await worker.ended(executionId))?.type).toBe('cancelled');
  // One request and no more: stopping must also prevent the attempt that would follow a broken
  // answer.
  expect(provider.requests.length - seen).toBe(1);

  // Neither the worker nor the conversation may be left blocked by the stop.
  provider.say('Gladly.');
  expect(spoken(await worker.run('Start again', agent))).toBe('Gladly.');
});

test('stopped while it starts, an execution ends without a request to the provider', async () => {
  const cold = fork();
  const seen = provider.requests.length;
  const executionId = cold.start('A story', await newAgent());
  cold.send({ type: 'abort', executionId });
  // An array must match in length too, so these two events are all that the execution posts.
  expect(await cold.ended(executionId)).toMatchObject([{ type: 'cache_status' }, { type: 'cancelled' }]);
  expect(provider.requests).toHaveLength(seen);
});

const image = { name: 'dot.png', mimeType: 'image/png' as const, data: 'iVBORw0KGgo=' };
const profile = (provider: 'openai' | 'anthropic' | 'openai-codex', model = 'scripted'): Partial<StartRequest> => ({
  profile: { provider, model, thinkingLevel: 'off', tier: 'medium' },
});

// The progress labels show how far each run gets: none when no model can be used, one when the
// picture is refused before any request, two when the provider itself refuses. The last row asks
// for a wait of 3,600 seconds, and the run fails at once instead of waiting the hour.
test.each<[why: string, refusal: Failure | undefined, more: Partial<StartRequest>, progress: string[], failed: object]>(
  [
    ['no key', undefined, profile('anthropic'), [], { kind: 'credential-missing', detail: '' }],
    ['an unknown model', undefined, profile('openai', 'none'), [], { kind: 'model-unavailable' }],
    [
      'a picture for a model without eyes',
      undefined,
      { ...profile('openai', 'blind'), images: [image] },
      ['Working…'],
      { kind: 'model-unavailable', detail: expect.stringContaining('does not support images') },
    ],
    [
      'a refused key',
      { status: 401, body: { error: { message: `Incorrect API key provided: ${KEY}`, code: 'invalid_api_key' } } },
      {},
      asked,
      { kind: 'credential-rejected', detail: expect.stringContaining('Incorrect API key provided: [redacted]') },
    ],
    [
      'too many requests',
      { status: 429, headers: { 'retry-after': '3600' } },
      {},
      asked,
      { kind: 'failed', detail: expect.stringContaining('429') },
    ],
  ],
)('%s ends an execution, and the conversation goes on', async (_why, refusal, more, progress, failed) => {
  const agent = await newAgent();
  // Only rows that reach the provider queue an answer. One left over would be served to the next
  // run and spoil it.
  if (refusal) provider.script(refusal);
  const events = await worker.run('Hello', agent, more);
  expect(of(events, 'progress').map(({ label }) => label)).toEqual(progress);
  expect(of(events, 'trace').some(({ event }) => event.kind === 'context')).toBe(progress.length > 0);
  expect(last(events)).toMatchObject({ type: 'failed', ...failed });

  provider.say('Hello.');
  // Even a run that failed before any request leaves a conversation file, and the next run can go
  // on from it.
  const sessionFile = await conversationFile(agent);
  expect(spoken(await worker.run('Hello again', { ...agent, sessionFile }))).toBe('Hello.');
  expect(await readFile(sessionFile, 'utf8')).not.toContain(KEY);
});

test('a subscription needs a sign-in, and its user reads advice in place of what the provider said', async () => {
  const authPath = join(folder, 'subscription.json');
  // Replaces the whole file while the subscriber keeps running, so each run must notice the
  // credential as it is now.
  const signIn = (credential: object) => writeFile(authPath, JSON.stringify({ 'openai-codex': credential }));
  const subscriber = fork({ RURAVO_PI_AUTH_PATH: authPath });
  const run = async () => last(await subscriber.run('Hello', undefined, profile('openai-codex')));

  // A plain key in the place of a sign-in counts as no credential at all.
  await signIn({ type: 'api_key', key: KEY });
  const missing = { kind: 'credential-missing', detail: expect.stringContaining('The Codex request failed.') };
  expect(await run()).toMatchObject(missing);
  // The access token has three parts joined by dots, as a JWT has, with an empty JSON object in
  // the middle.
  await signIn({ type: 'oauth', access: `head.${btoa('{}')}.${KEY}`, refresh: `refresh-${KEY}` });
  provider.say('Hello.');
  expect(await run()).toMatchObject({ type: 'completed' });
  // The provider repeats the token in its message. The detail is compared as a whole below, so
  // nothing of that message may get through.
  provider.fail(401, { body: { error: { message: `Unknown token head.${btoa('{}')}.${KEY}` } } });
  const detail = 'Codex authentication was rejected. Check your sign-in in Configuration.';
  expect(await run()).toMatchObject({ kind: 'credential-rejected', detail });
});

test('the prompt cache is not kept warm for a conversation with account data', async () => {
  const connectionSources = [{ connectionId: randomUUID(), capabilities: ['gmail.read'] }];
  provider.say('Hello.');
  const cache = { retention: 'short', warming: 'idle', showNotices: false } as const;
  const events = await worker.run('Hello', { ...(await newAgent()), connectionSources }, { cache });
  // Only the warming is turned off; the other two settings take effect as they were asked for.
  expect(of(events, 'cache_status').at(-1)?.state.effective).toEqual({ ...cache, warming: 'off' });
});

test('a conversation whose file was moved or edited goes on as it now is', async () => {
  const agent = await newAgent();
  provider.say('Hello.');
  await worker.run('Hello', agent);
  // The file leaves the sessions folder, so it can only be found by the path given with the next
  // run.
  const sessionFile = join(agent.cwd, `moved_${agent.sessionId}.jsonl`);
  await rename(await conversationFile(agent), sessionFile);
  // The quotes and the full stop pick out the answer, since the question is "Hello" without one.
  await writeFile(sessionFile, (await readFile(sessionFile, 'utf8')).replace('"Hello."', '"Howdy."'));
  provider.say('Here.');
  expect(spoken(await worker.run('Found', { ...agent, sessionFile }))).toBe('Here.');
  // This same worker heard "Hello." itself, yet the provider gets the edited word: the file
  // counts, not what the worker remembers.
  expect(provider.requests.at(-1)?.messages).toContainEqual({ role: 'assistant', text: 'Howdy.' });
});

test('a conversation of another name is refused and left alone', async () => {
  const agent = await newAgent();
  provider.say('Hello.');
  await worker.run('Hello', agent);
  const sessionFile = await conversationFile(agent);
  const before = await readFile(sessionFile, 'utf8');
  // The file is the right one for the agent, but the session id is not the one it was written
  // with.
  const events = await worker.run('Hello', { ...agent, sessionId: randomUUID(), sessionFile });
  expect(events).toMatchObject([{ type: 'failed', detail: 'Saved conversation identity is invalid.' }]);
  expect(await readFile(sessionFile, 'utf8')).toBe(before);
});

test('runs of the application itself share a conversation as long as the cache settings stay', async () => {
  const roles: string[][] = [];
  for (const retention of ['short', 'short', 'none'] as const) {
    provider.say('Connection successful');
    // Without an agent the run belongs to the application. The second has the same settings as the
    // first and adds to its two messages an answer and a question, which makes four; the third
    // changes the retention and begins again with two.
    await worker.run('Check', undefined, { cache: { retention, warming: 'off', showNotices: false } });
    roles.push(provider.requests.at(-1)?.messages.map(({ role }) => role) ?? []);
  }
  expect(roles).toEqual([
    ['system', 'user'],
    ['system', 'user', 'assistant', 'user'],
    ['system', 'user'],
  ]);
});

test('an extension that throws later costs the run nothing, and is named', async () => {
  // Both errors come when the extension has already returned, so no caller is left to catch them.
  const later = 'export default () => { setTimeout(() => { throw new Error("No tea."); }); Promise.reject(7); }';
  const agent = await newAgent({ 'plug-in/extensions/a.mjs': later });
  provider.say('Done.');
  const run = worker.run('Go on.', { ...agent, sharedPiPackages: [join(agent.cwd, '../../plug-in')] });
  // The pattern wants the message and then the file name, which the stack supplies.
  await worker.heard('trace', ({ event }) => /No tea\.[\s\S]*a\.mjs/.test(event.data));
  expect(last(await run)?.type).toBe('completed');
});

test('without its host a worker ends at once, and the next one knows what was said', async () => {
  const agent = await newAgent();
  const orphan = fork();
  provider.script([{ text: 'Once upon a time' }, { silence: true }]);
  orphan.start('A story', agent);
  // Waits until some text has come, so that there is something to be saved before the host goes.
  await orphan.heard('text');
  // Closes the channel to the parent, as when the host is gone. The process must then exit by
  // itself, although the provider's answer is still open.
  orphan.process.disconnect();
  await orphan.exited();

  provider.say('there was a rose.');
  await worker.run('Go on', { ...agent, sessionFile: await conversationFile(agent) });
  expect(provider.requests.at(-1)?.messages).toContainEqual({ role: 'assistant', text: 'Once upon a time' });
});
