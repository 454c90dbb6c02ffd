import {
  APIS,
  createBuiltinTools,
  createCodemodeExtension,
  createToolSearchExtension,
  defineTool,
  ExtensionRunner,
  streamWith,
} from '@ulmira/pi-runtime';
import { expect, onTestFinished, test } from 'vitest';
import { scriptedModel } from '../../packages/pi-runtime/src/agent/scripted-session.fixture.js';
import { startScriptedProvider } from '../../tests/kit/scripted-provider.js';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { emptyResourceSelection } from '../contracts/agents/resource-selection.js';
import { accountTools, agentTools, chooseTools, skillTools } from './agent-tools.js';
import { Exchanges } from './exchanges.js';
import { sampleAgent } from './prompt/agent.fixture.js';
import { connectorTools } from './tools/connector-tools.facts.js';

const available = ['read', 'write', 'ruruvevev', 'gmail_read', 'bash'].map((name) =>
  defineTool({
    name,
    label: name,
    description: name,
    parameters: { type: 'object' },
    execute: async () => ({ content: [] }),
  }),
);
const names = (more?: Partial<AgentContext>) => {
  const { tools = [], excludeTools = [] } = chooseTools(available, more && { ...sampleAgent, ...more });
  return tools === '*' ? tools : tools.filter((name) => !excludeTools.includes(name));
};

test('a selection leaves out default tools only, and code mode and the shell have switches of their own', () => {
  const resourceSelection = { ...emptyResourceSelection(), tools: ['read', 'ruruvevev'] };
  expect(names({ bash: true })).toEqual(['read', 'write', 'ruruvevev', 'gmail_read', 'bash']);
  expect(names({ bash: true, resourceSelection })).toEqual(['read', 'ruruvevev', 'gmail_read', 'bash']);
  expect(names({ resourceSelection, codemode: true })).toEqual(['read', 'ruruvevev', 'gmail_read']);
  expect(names({ codemode: true })).toEqual(['read', 'write', 'ruruvevev', 'gmail_read', 'codemode']);
  expect(names({ sharedPiPackages: ['/plug-in'] })).toBe('*');
  expect(chooseTools([], undefined).tools).toEqual([]);
});

test.each([...APIS.map((api) => ['openai', api] as const), ['openrouter', 'openai-completions'] as const])(
  '%s takes every tool of the application in the format %s',
  async (maker, api) => {
    const provider = await startScriptedProvider();
    onTestFinished(() => provider.close()); // it throws when a real one would have refused them
    const exchanges = new Exchanges(() => undefined);
    const capabilities = connectorTools.flatMap((tool) => tool.capabilities);
    const context: AgentContext = {
      ...sampleAgent,
      bash: true,
      resources: { 'predefine-skills/query-site-history/SKILL.md': '' },
      connections: [{ connectionId: 'all', capabilities }],
      selectedConnectionIds: ['all'],
    };
    const extensions = new ExtensionRunner();
    await extensions.load('codemode', createCodemodeExtension());
    await extensions.load('search', createToolSearchExtension());
    const all = [
      ...createBuiltinTools(context.cwd),
      ...extensions.tools,
      ...agentTools(context, exchanges, context.cwd),
      ...(await accountTools(context, exchanges)),
      ...(await skillTools(context, exchanges)),
    ];
    const tools = [...new Map(all.map((tool) => [tool.name, tool])).values()];
    const baseUrl = api === 'mistral-conversations' ? provider.mistralUrl : provider.url;
    const stream = streamWith({ getAuth: async () => ({ auth: { apiKey: 'sk-test' } }) });
    provider.say('Fine.');
    const asked = { systemPrompt: '', messages: [{ role: 'user' as const, content: 'Hello?', timestamp: 0 }], tools };
    for await (const event of stream({ ...scriptedModel, provider: maker, api, baseUrl }, asked, {})) void event;
    expect(provider.requests[0]?.tools).toEqual(tools.map(({ name }) => name));
    expect(tools.length).toBeGreaterThan(30);
  },
);
