import type { Message } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { emptyResourceSelection } from '../../contracts/agents/resource-selection.js';
import { agentTools } from '../agent-tools.js';
import { Exchanges } from '../exchanges.js';
import { sampleAgent } from './agent.fixture.js';
import { createRuravoResourceLoader } from './resource-loader.js';

const load = (context?: AgentContext) =>
  createRuravoResourceLoader({ cwd: context?.cwd ?? '/workspace', agentDir: '/data/pi/agent', context });

test('tells a model who it is, what it may use and how to work', async () => {
  const loader = await load(sampleAgent);
  const tools = agentTools(sampleAgent, new Exchanges(() => undefined), '/data');
  const prompt = loader.getSystemPrompt(tools);
  await expect(`${prompt}\n`).toMatchFileSnapshot('sample-system-prompt.txt');
});

const skill = (name: string) => `---\nname: ${name}\ndescription: about ${name}\n---\n`;

test('the skills are those of the snapshot, the ones of the product first', async () => {
  const resources = {
    'SKILL.md': 'none',
    'skills/b/SKILL.md': skill('roses'),
    'skills/c/SKILL.md': skill('use-torvek'),
    'skills/d/SKILL.md': 'disabled, so nobody reads it',
    'predefine-skills/use-torvek/SKILL.md': skill('use-torvek'),
  };
  const resourceSelection = {
    tools: [],
    plugins: [],
    skills: [],
    connections: [],
    disabledSkills: ['skills/d/SKILL.md'],
  };
  const context = { ...sampleAgent, resources, resourceSelection };
  const { skills } = (await load(context)).getSkills();
  expect(skills.map(({ name, filePath }) => [name, filePath])).toEqual([
    ['use-torvek', `${context.resourceDirectory}/predefine-skills/use-torvek/SKILL.md`],
    ['roses', `${context.resourceDirectory}/skills/b/SKILL.md`],
  ]);
});

test.each(['no front matter', '---\nname: " "\ndescription: d\n---\n', '---\nname: n\ndescription: a: b\n---\n'])(
  'an agent with an unclear skill does not start: %j',
  async (text) => {
    const loading = load({ ...sampleAgent, resources: { 'skills/x/SKILL.md': text } });
    await expect(loading).rejects.toThrow('Skill skills/x/SKILL.md requires string name and description frontmatter.');
  },
);

test('requests and answers can be watched, and the model does not see again what it published', async () => {
  const seen: unknown[] = [];
  const loader = await createRuravoResourceLoader({
    cwd: '/workspace',
    agentDir: '/data',
    observe: (...what) => seen.push(what),
  });
  const { runner } = loader.getExtensions();
  await runner.emit('before_provider_request', { payload: { model: 'm' }, model: {} as never });
  await runner.emit('after_provider_response', { status: 200, headers: {} });
  expect(seen).toEqual([
    ['request', { model: 'm' }],
    ['runtime', { status: 200, headers: {} }],
  ]);
  const messages: Message[] = [{ role: 'user', content: 'hello', timestamp: 0 }];
  expect(await runner.emit('context', { messages })).toEqual({ messages });
});

test.skipIf(process.platform === 'darwin')(
  'an agent whose Bash cannot run here is told so, and of no other use of it',
  async () => {
    const context = { ...sampleAgent, bash: true, resourceSelection: emptyResourceSelection() };
    const prompt = (await load(context)).getSystemPrompt(agentTools(context, new Exchanges(() => undefined), '/data'));
    expect(prompt).toContain('"bash: Confined Bash is currently provisioned for macOS only."]. Continue');
    expect(prompt).not.toContain('Confined bash tool is also enabled');
  },
);
