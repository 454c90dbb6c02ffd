import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { ExtensionRunner } from '../extensions/runner.js';
import { testFolder, textOf } from '../tools/folder.fixture.js';
import { createMcpExtension, type McpOptions } from './extension.js';
import { McpServers } from './mcp-servers.js';

const program = join(import.meta.dirname, 'server.fixture.mjs');
const server = (...args: string[]) => ({ command: process.execPath, args: [program, ...args] });

/** A project with these servers, and what a session has of them. */
async function open(mcpServers: unknown, options: Partial<McpOptions> = {}) {
  const cwd = await testFolder({ '.pi/mcp.json': JSON.stringify({ mcpServers }) });
  const servers = new McpServers();
  onTestFinished(() => servers.close());
  const notices: string[] = [];
  const start = async () => {
    const runner = new ExtensionRunner();
    const report = (notice: string) => notices.push(notice);
    await runner.load('mcp', createMcpExtension({ cwd, env: { PATH: process.env.PATH }, servers, report, ...options }));
    const tool = (name: string) => {
      const found = runner.tools.find((candidate) => candidate.name === name);
      if (!found) throw new Error(`There is no ${name} among ${runner.tools.map((known) => known.name)}.`);
      return found;
    };
    return { tools: runner.tools, tool };
  };
  return { ...(await start()), start, notices };
}

test('a server answers, sees only its own environment, and goes on in the next session', async () => {
  const { tool, start } = await open({ 'my tea': { ...server(), env: { TEA: 'green' } } });
  expect(await textOf(tool('mcp_my_tea_echo'), { text: 'Hello' })).toBe('Hello');
  const env = JSON.parse(await textOf(tool('mcp_my_tea_env'), {}));
  expect([env.TEA, env.PATH, env.HOME]).toEqual(['green', process.env.PATH, undefined]);
  expect(await tool('mcp_my_tea_fail').execute('', {})).toMatchObject({ isError: true });
  expect(await textOf(tool('mcp_my_tea_count'), {})).toBe('1');
  expect(await textOf((await start()).tool('mcp_my_tea_count'), {})).toBe('2');
});

test('a server that floods or dies costs one call, and is there for the next', async () => {
  const { tool } = await open({ tea: server() });
  await expect(textOf(tool('mcp_tea_flood'), {})).rejects.toThrow(/"tea" failed\..*\nIt wrote without end\./);
  expect(await textOf(tool('mcp_tea_echo'), { text: 'Again' })).toBe('Again');
  await expect(textOf(tool('mcp_tea_die'), {})).rejects.toThrow(/"tea" failed\..*closed\nOut of tea\./);
  expect(await textOf(tool('mcp_tea_count'), {})).toBe('1');
});

test('a stop does not wait for a server that hangs', async () => {
  const { tool } = await open({ tea: server() });
  await expect(textOf(tool('mcp_tea_hang'), {}, AbortSignal.timeout(100))).rejects.toThrow(/timeout|abort/i);
  expect(await textOf(tool('mcp_tea_echo'), { text: 'Still here' })).toBe('Still here');
});

test('a session does without servers that do not start, and says so', async () => {
  const signal = AbortSignal.timeout(2000);
  const { tools, notices } = await open(
    {
      good: server(),
      empty: server('empty'), // it has nothing to miss
      silent: server('silent'),
      gone: { command: 'no-such-program' },
      remote: { url: 'https://x' },
    },
    { signal },
  );
  expect(new Set(tools.map(({ name }) => name.split('_')[1]))).toEqual(new Set(['good']));
  expect(notices.sort()).toEqual([
    expect.stringMatching(/"gone" failed.*\n.*no-such-program: not found/s),
    expect.stringMatching(/"remote" was left out/),
    expect.stringMatching(/abort/),
  ]);
});

test('tools with long descriptions, and too many of them, wait until the model searches for them', async () => {
  const { tools } = await open({ brief: server() });
  expect(tools.some(({ isDeferred }) => isDeferred)).toBe(false);
  for (const servers of [{ a: server('wordy'), b: server('wordy') }, { a: server('eager') }]) {
    const { tools: many } = await open(servers);
    expect(many.every(({ isDeferred }) => isDeferred)).toBe(true);
  }
});
