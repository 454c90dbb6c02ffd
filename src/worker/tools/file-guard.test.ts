import { rm, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { callTool, fileTools, testAgent } from './agent.fixture.js';

const files = {
  'agents/garden/AGENTS.md': 'as edited since',
  'agents/garden/work/notes.md': 'notes',
  'agents/garden/.ruravo/memory.json': '{}',
  'agents/garden/ruravo/memory.json': '{}',
  'agents/other/AGENTS.md': 'theirs',
  'output/agents/other/report.md': 'published',
  'plugins/tools/readme.md': 'how to',
  'given/data.csv': '1,2',
  'home/letter.txt': 'private',
  'home/pi/notes.txt': '3.14',
  'pi/agent/auth.json': '{}',
};
const assigned = { 'AGENTS.md': 'as it began', 'predefine-skills/use-torvek/SKILL.md': 'steps' };

type Call = readonly [tool: 'read' | 'write', path: string];
interface Row {
  readonly context?: Partial<AgentContext>;
  readonly refused: Call;
  readonly refusal: string;
  /** The nearest call that is let through. */
  readonly allowed: Call;
}

const versioned = { resourceDirectory: '/workspace/agents/garden/harness-resources/1' };
const system = { ownership: 'system' } as const;

const secret = 'This place holds secrets of the application or of running programs. No tool reads or writes there.';

/** In the order of the rules. Where a later one would refuse as well, the first one speaks. */
const rows: Row[] = [
  {
    context: { inputs: ['/'] },
    refused: ['read', '/proc/self/environ'],
    refusal: secret,
    allowed: ['read', '../../home/letter.txt'],
  },
  {
    context: { inputs: ['../..'] },
    refused: ['read', '../../PI/agent/auth.json'],
    refusal: secret,
    allowed: ['read', '../../home/pi/notes.txt'],
  },
  {
    refused: ['write', '../../plugins/tools/readme.md'],
    refusal: 'Installed Pi plugin resources are read-only through Agent file tools.',
    allowed: ['read', '../../plugins/tools/readme.md'],
  },
  {
    refused: ['read', '../../home/letter.txt'],
    refusal:
      "Path is outside this Agent's working directory and selected input paths. Use voprascli for application state and shared outputs.",
    allowed: ['read', '../../given/data.csv'],
  },
  {
    context: { ...versioned, ...system },
    refused: ['write', 'skills/tea/SKILL.md'],
    refusal: 'Versioned Agent resources are changed through resources.write or improvement proposals, not file tools.',
    allowed: ['write', 'work/skills/tea.md'],
  },
  {
    context: versioned,
    refused: ['write', 'agents.MD'],
    refusal: 'Versioned Agent resources are changed through resources.write or improvement proposals, not file tools.',
    allowed: ['write', 'AGENTS.md.txt'],
  },
  {
    context: system,
    refused: ['write', 'predefine-skills/use-torvek/SKILL.md'],
    refusal: 'Predefined skills are product-owned and read-only; create a user skill under skills/ instead.',
    allowed: ['read', 'predefine-skills/use-torvek/SKILL.md'],
  },
  {
    refused: ['read', 'predefine-skills/query-site-history/SKILL.md'],
    refusal: 'This product skill is not assigned to the Agent.',
    allowed: ['read', 'predefine-skills/use-torvek/SKILL.md'],
  },
  {
    refused: ['write', '../../given/data.csv'],
    refusal: 'Selected inputs are read-only; write working files inside this Agent directory.',
    allowed: ['write', 'given/data.csv'],
  },
  {
    context: { inputs: ['../..'] },
    refused: ['read', '../other/AGENTS.md'],
    refusal: 'Other Agents are managed through voprascli, not filesystem tools.',
    allowed: ['read', '../../output/agents/other/report.md'],
  },
  {
    refused: ['read', '.ruravo/memory.json'],
    refusal: 'Application-owned operational files are accessed through voprascli, not basic file tools.',
    allowed: ['read', 'ruravo/memory.json'],
  },
  {
    context: system,
    refused: ['write', 'notes.md'],
    refusal:
      'System Agent definitions are protected. Write temporary working files under work/ or publish deliverables with render_ui.',
    allowed: ['write', 'work/notes.md'],
  },
  {
    refused: ['read', 'link/notes.md'],
    refusal: 'Symbolic link paths are not supported by Agent file tools.',
    allowed: ['read', 'work/notes.md'],
  },
];

test.each(rows)('$refused.0 $refused.1: $refusal', async ({ context, refused, refusal, allowed }) => {
  const agent = await testAgent(files, (workspace) => ({
    resources: assigned,
    inputs: ['../../given'],
    sharedPiPackages: [join(workspace, 'plugins')],
    ...context,
  }));
  await symlink(join(agent.context.cwd, 'work'), join(agent.context.cwd, 'link'));
  const tools = fileTools(agent.context, { dataDirectory: agent.workspace });
  const call = ([tool, path]: Call) => callTool(tools, tool, { path, ...(tool === 'write' && { content: 'new' }) });
  await expect(call(refused)).rejects.toThrow(new Error(refusal));
  await expect(call(allowed)).resolves.toBeTruthy();
});

test('on Windows, no second name of a file passes', async () => {
  const { context } = await testAgent(files);
  const tools = fileTools(context, { system: 'win32' });
  for (const path of ['AGENTS.md::$DATA', '.ruravo::$INDEX_ALLOCATION/memory.json', 'work/notes.md:hidden']) {
    await expect(callTool(tools, 'read', { path })).rejects.toThrow('behind its drive');
  }
});

test('a new file has a name that every system can open; others can still be read and changed', async () => {
  const { context } = await testAgent({ ...files, 'agents/garden/work/What is new?.md': 'all' });
  const tools = fileTools(context);
  const write = (path: string) => callTool(tools, 'write', { path, content: 'new' });
  await expect(write('work/aux.md')).rejects.toThrow('no name such as "aux.md"');
  await expect(write('work/Who?.md')).rejects.toThrow('Leave out "?"');
  await write('work/What is new?.md');
  expect(await callTool(tools, 'read', { path: 'work/What is new?.md' })).toBe('new');
});

test('a refusal names no tool that the session does not have', async () => {
  const { context } = await testAgent(files, system);
  const tools = fileTools(context, { hasTool: () => false });
  const said = [
    callTool(tools, 'read', { path: '../../home/letter.txt' }),
    callTool(tools, 'read', { path: '.ruravo/memory.json' }),
    callTool(tools, 'write', { path: 'notes.md', content: '' }),
  ].map((answer) => answer.catch((error: Error) => error.message));
  for (const text of await Promise.all(said)) expect(text).toMatch(/^(?!.*(voprascli|render_ui)).*\.$/);
});

test.each(['.RURAVO/memory.json', 'RURAVO~1/memory.json', 'work/../.ruravo/memory.json', 'work/.ruravo'])(
  'no other spelling leads to the metadata: %s',
  async (path) => {
    const { context } = await testAgent(files);
    await expect(callTool(fileTools(context), 'read', { path })).rejects.toThrow('Application-owned');
  },
);

test('the host is asked about every read from the disk, before it and after it, and never about resources', async () => {
  const { context } = await testAgent(files, { resources: assigned });
  const asked: string[] = [];
  const answers: boolean[] = [];
  const authorize = async (paths: readonly string[]) => {
    asked.push(paths.map((path) => path.slice(context.cwd.length + 1)).join());
    return answers.shift() ?? true;
  };
  const tools = fileTools(context, { authorize });
  expect(await callTool(tools, 'read', { path: 'AGENTS.md' })).toBe('as it began');
  expect(asked).toEqual([]);
  expect(await callTool(tools, 'read', { path: 'work/notes.md' })).toBe('notes');
  expect(asked).toEqual(Array(3).fill('work/notes.md'));

  const read = () => callTool(tools, 'read', { path: 'work/notes.md' });
  answers.push(true, false);
  await expect(read()).rejects.toThrow('Connected-data source access is not approved for this Agent and model.');
  answers.push(true, true, false);
  await expect(read()).rejects.toThrow('Connected-data source access changed during the read.');
  await callTool(tools, 'write', { path: 'work/notes.md', content: 'new' });
  expect(asked).toHaveLength(8);
});

test('a link that was given leads nowhere else than its folder would', async () => {
  const { context, workspace } = await testAgent(files, (workspace) => ({
    inputs: ['given', 'other', 'data'].map((name) => join(workspace, 'home', name)),
  }));
  const link = (aim: string, name: string) => symlink(join(workspace, aim), join(workspace, name));
  await link('given', 'home/given');
  await link('agents/other', 'home/other');
  await link('pi', 'home/data');
  await link('home', 'given/way-out');
  const asked: string[] = [];
  const authorize = async (paths: readonly string[]) => asked.push(...paths) > 0;
  const tools = fileTools(context, { dataDirectory: workspace, authorize });
  const read = (path: string) => callTool(tools, 'read', { path: join(workspace, 'home', path) });
  expect(await read('given/data.csv')).toBe('1,2');
  expect(new Set(asked)).toEqual(new Set([join(workspace, 'given/data.csv')]));
  await expect(read('given/way-out/letter.txt')).rejects.toThrow('Symbolic link paths');
  await expect(read('other/AGENTS.md')).rejects.toThrow('Other Agents are managed');
  await expect(read('data/agent/auth.json')).rejects.toThrow('This place holds secrets');
});

test('what becomes a link while the host thinks is not read', async () => {
  const { context, workspace } = await testAgent(files);
  const notes = join(context.cwd, 'work/notes.md');
  let questions = 0;
  const authorize = async () => {
    questions += 1;
    if (questions === 2) {
      await rm(notes);
      await symlink(join(workspace, 'home/letter.txt'), notes);
    }
    return true;
  };
  const tools = fileTools(context, { authorize });
  await expect(callTool(tools, 'read', { path: 'work/notes.md' })).rejects.toThrow('Symbolic link paths');
});
