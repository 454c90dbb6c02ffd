import { defineTool } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { emptyResourceSelection } from '../contracts/agents/resource-selection.js';
import { chooseTools } from './agent-tools.js';
import { sampleAgent } from './prompt/agent.fixture.js';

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
