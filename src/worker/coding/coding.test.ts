import { execFileSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readFile, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ScriptedProvider, type Step, startScriptedProvider } from '../../../tests/kit/scripted-provider.js';
import { writeModelsFile } from '../../../tests/kit/scripted-provider-models.js';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { buildWorker, ForkedWorker } from '../forked-worker.fixture.js';
import { testAgent } from '../tools/agent.fixture.js';

const KEY = 'sk-test-3f9a7c21e8b64d05';
const mcpServer = resolve(import.meta.dirname, '../../../packages/pi-runtime/src/mcp/server.fixture.mjs');

let program: string;
let folder: string;
let project: string;
let provider: ScriptedProvider;
let worker: ForkedWorker;

beforeAll(async () => {
  folder = await realpath(await mkdtemp(join(tmpdir(), 'coding-')));
  [program, provider] = await Promise.all([buildWorker(), startScriptedProvider()]);
  await writeModelsFile(folder, provider.url, [{}]);
});
beforeEach(async () => {
  project = await mkdtemp(join(folder, 'project-'));
  const variables = {
    HOME: folder,
    RURAVO_PI_AGENT_DIR: folder,
    RURAVO_PI_WORKSPACE: join(folder, 'workspace'),
  };
  worker = new ForkedWorker(program, variables, { OPENAI_API_KEY: KEY });
  return () => void worker.process.kill('SIGKILL');
});
afterAll(async () => {
  await provider.close();
  await Promise.all([program, folder].map((path) => rm(path, { recursive: true, force: true, maxRetries: 5 })));
});

async function write(files: Readonly<Record<string, string>>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(project, path)), { recursive: true });
    await writeFile(join(project, path), text);
  }
}

async function codingAgent(more: Partial<AgentContext> = {}, projectDirectory = project): Promise<AgentContext> {
  const { context } = await testAgent();
  const coding = { projectDirectory, packages: [], skills: [], extensions: [] };
  return { ...context, sessionId: randomUUID(), coding, ...more };
}

/** Has the model make these calls, one in each answer, and gives what it reads of them. */
async function work(agent: AgentContext, ...calls: Extract<Step, { call: string }>[]): Promise<string[]> {
  const before = provider.requests.length;
  provider.script(...calls.map((call): Step[] => [call]), [{ text: 'Done.' }]);
  const events = await worker.run('Go on.', agent);
  expect(events.at(-1)).toMatchObject({ type: 'completed' });
  expect(JSON.stringify(events)).not.toContain(KEY);
  const { messages = [] } = provider.requests.at(-1) ?? {};
  expect(provider.requests.length - before).toBe(calls.length + 1);
  return messages.flatMap(({ role, text }) => (role === 'tool' ? [text] : [])).slice(-calls.length);
}

test('finds, changes and tests a function of a project', async () => {
  await write({
    'AGENTS.md': 'Two spaces.',
    'package.json': '{"type":"module","scripts":{"test":"node --test"}}',
    '.npmrc': 'update-notifier=false', // it would ask the registry
    'src/sum.js': 'export const sum = (a, b) => a - b;\n',
    'src/sum.test.js':
      "import { test } from 'node:test';\nimport { equal } from 'node:assert';\nimport { sum } from './sum.js';\ntest('sum', () => equal(sum(2, 3), 5));\n",
  });
  const git = (...args: string[]) => execFileSync('git', args, { cwd: project, encoding: 'utf8' });
  git('init', '-q');
  git('add', '.');
  git('-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-qm', 'Begin');
  await symlink(project, join(folder, 'linked'));
  await writeFile(join(folder, '.gitconfig'), '[user]\nname = Ana\nemail = ana@example.com\n');

  const agent = await codingAgent({ resources: { 'AGENTS.md': 'You fix sums.' } }, join(folder, 'linked'));
  const [found, failed, , passed, author, shown, own] = await work(
    agent,
    { call: 'grep', arguments: { pattern: 'const sum' } },
    { call: 'bash', arguments: { command: 'npm test' } },
    { call: 'edit', arguments: { path: 'src/sum.js', edits: [{ oldText: 'a - b', newText: 'a + b' }] } },
    { call: 'bash', arguments: { command: 'npm test && git diff --stat' } },
    { call: 'bash', arguments: { command: "git commit -qam Mended && git log -1 '--format=%cn <%ae>'" } },
    { call: 'bash', arguments: { command: 'pwd; env' } },
    { call: 'read', arguments: { path: join(agent.cwd, 'AGENTS.md') } },
  );
  expect(found).toContain('src/sum.js:1');
  expect(failed).toMatch(/fail 1\n[\s\S]*Exit code 1/);
  expect(passed).toMatch(/pass 1\n[\s\S]*src\/sum\.js \| 2/);
  expect(author).toBe('Ana <ana@example.com>');
  expect(shown).toMatch(new RegExp(`^${project}\n`));
  expect(shown).toContain(`HOME=${join(agent.cwd, 'work')}\n`);
  expect(shown).not.toMatch(/KEY|RURAVO/);
  expect(own).toBe('You fix sums.');
  expect(await readFile(join(project, 'src/sum.js'), 'utf8')).toContain('a + b');

  const [system] = provider.requests.at(-1)?.messages ?? [];
  expect(system?.text).toMatch(/Two spaces\.[\s\S]*You fix sums\./);
  expect(provider.requests.at(-1)?.tools.sort()).toEqual(
    ['bash', 'codemode', 'edit', 'find', 'grep', 'ls', 'read', 'render_ui', 'ruruvevev', 'tool_search', 'write'].concat(
      'write_output',
    ),
  );
});

test('what the user changes in a project meanwhile is not written over', async () => {
  await write({ 'plan.md': 'One.' });
  const agent = await codingAgent();
  const edit = (oldText: string) => ({ path: 'plan.md', edits: [{ oldText, newText: 'Changed.' }] });
  const rewrite = { call: 'write', arguments: { path: 'plan.md', content: 'Two.' } };
  const read = { call: 'read', arguments: { path: 'plan.md' } };
  const [unread, , ...rewritten] = await work(agent, rewrite, read, rewrite, rewrite);
  expect(unread).toMatch(/Read it first/); // it may have read the file long ago, in another process
  expect(rewritten).toEqual(Array(2).fill('Wrote 4 bytes to plan.md.'));
  await write({ 'plan.md': 'Two.\nHours of work.\n' });
  const [, refused, , written] = await work(agent, { call: 'edit', arguments: edit('Two.') }, rewrite, read, rewrite);
  expect(refused).toMatch(/is not as you have last read it/);
  expect(written).toMatch(/^Wrote/);
});

test('a script of the model calls tools in a loop, each of them with evidence of its own', async () => {
  await write({ 'a.txt': '1', 'b.txt': '20', 'c.txt': '300' });
  const code = `
    let sum = 0;
    for (const path of ['a.txt', 'b.txt', 'c.txt']) sum += Number(await tools.read({ path }));
    return sum;`;
  expect(await work(await codingAgent(), { call: 'codemode', arguments: { code } })).toEqual(['321']);
  const told = worker.events.flatMap((event) => (event.type === 'tool' ? [event.tool] : []));
  expect(told.map(({ name, status }) => `${name} ${status}`)).toEqual([
    'codemode running',
    ...Array(3).fill(['read running', 'read succeeded']).flat(),
    'codemode succeeded',
  ]);
  expect(new Set(told.map(({ callId }) => callId)).size).toBe(4);
});

test('an endless script never holds up a stop', async () => {
  provider.call('codemode', { code: 'for (;;);' });
  const executionId = worker.start('Go on.', await codingAgent());
  await worker.heard('tool');
  await sleep(500);
  const stoppedAt = performance.now();
  worker.send({ type: 'abort', executionId });
  expect((await worker.ended(executionId)).at(-1)).toMatchObject({ type: 'cancelled' });
  expect(performance.now() - stoppedAt).toBeLessThan(20_000);
});

test('the servers of a project go on between executions, without keys, and end with the worker', async () => {
  await write({
    '.pi/mcp.json': JSON.stringify({
      mcpServers: { tea: { command: process.execPath, args: [mcpServer] }, gone: { command: 'no-such-program' } },
    }),
  });
  const agent = await codingAgent();
  const [env, first] = await work(agent, { call: 'mcp_tea_env' }, { call: 'mcp_tea_count' });
  expect(env).toContain('PATH');
  expect(env).not.toContain('KEY');
  expect(first).toBe('1');
  expect(provider.requests.at(-1)?.messages[0]?.text).toMatch(/notices: \["The MCP server \\"gone\\" failed/);
  const [second, pid] = await work(agent, { call: 'mcp_tea_count' }, { call: 'mcp_tea_pid' });
  expect(second).toBe('2');
  const isRunning = () => {
    try {
      return process.kill(Number(pid), 0);
    } catch {
      return false;
    }
  };
  expect(isRunning()).toBe(true);
  worker.process.kill('SIGKILL');
  await vi.waitFor(() => expect(isRunning()).toBe(false));
});

const extension = (name: string) =>
  `export default (session) => session.registerTool({ name: '${name}', label: '', description: '', parameters: { type: 'object' },
     execute: async () => ({ content: [{ type: 'text', text: '${name}!' }] }) });`;
const skill = (name: string) => `---\nname: ${name}\ndescription: about ${name}\n---\n`;

test('a project brings extensions, skills and packages', async () => {
  await write({
    '.pi/extensions/one.mjs': extension('one'),
    '.pi/skills/tea/SKILL.md': skill('tea'),
    '.pi/settings.json': JSON.stringify({ extensions: ['two.mjs'] }),
    'two.mjs': extension('two'),
    'pack/extensions/three.mjs': extension('three'),
    'pack/skills/cake/SKILL.md': skill('cake'),
  });
  const coding = { projectDirectory: project, packages: ['./pack'], skills: [], extensions: [] };
  const agent = await codingAgent({ coding, resources: { 'skills/t/SKILL.md': skill('tea') } });
  expect(await work(agent, { call: 'one' }, { call: 'two' }, { call: 'three' })).toEqual(['one!', 'two!', 'three!']);
  const system = provider.requests.at(-1)?.messages[0]?.text ?? '';
  expect(system).toContain(`- tea: about tea (${agent.cwd}/skills/t/SKILL.md)`);
  expect(system.match(/about (tea|cake)/g)).toEqual(['about tea', 'about cake']);
  await writeFile(join(project, 'two.mjs'), extension('four'));
  expect(await work(agent, { call: 'four' })).toEqual(['four!']);
});

test.each<[what: string, detail: string, files: Record<string, string>, more: Partial<AgentContext>]>([
  ['a system agent', 'Pi coding requires a user Agent', {}, { ownership: 'system' }],
  [
    'accounts',
    'Pi coding requires a user Agent',
    {},
    { connections: [{ connectionId: randomUUID(), capabilities: [] }] },
  ],
  ['broken settings', 'Pi settings could not load: ', { '.pi/settings.json': '{' }, {}],
  [
    'a broken extension',
    'Pi extensions could not load: ',
    { '.pi/extensions/a.mjs': 'throw new Error("No tea.")' },
    {},
  ],
])('no execution begins with %s', async (_what, detail, files, more) => {
  await write(files);
  const events = await worker.run('Go on.', await codingAgent(more));
  expect(events.at(-1)).toMatchObject({ type: 'failed', kind: 'failed', detail: expect.stringContaining(detail) });
});

test('a project must be a folder', async () => {
  await write({ file: '' });
  const events = await worker.run('Go on.', await codingAgent({}, join(project, 'file')));
  expect(events.at(-1)).toMatchObject({ type: 'failed', detail: 'Coding project is not a directory.' });
});
