import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { brandedSystemPrompt, createSystemPrompt } from './system-prompt.js';

const plain: AgentContext = {
  id: 'plain',
  ownership: 'user',
  revision: 1,
  cwd: '/a',
  new: false,
  bash: true,
  resources: {},
  inputs: [],
  outputRules: '',
  ontologyAccess: 'read',
};
const selection = { tools: [], plugins: [], skills: [], connections: [] };

/** The beginnings of the lines that are said of this agent alone. */
const sections = (context: Partial<AgentContext>) =>
  createSystemPrompt({ ...plain, ...context })
    .slice(brandedSystemPrompt(context.brandName).length + 1)
    .split('\n')
    .map((line) => line.slice(0, 50));

const always = [
  'Current Agent ID: "plain". Use this ID for your own',
  "Workspace ontology access: 'read' (read-only). You",
];

test('says only what applies', () => {
  expect(createSystemPrompt()).toBe(brandedSystemPrompt());
  expect(sections({})).toEqual(always.map((line) => line.slice(0, 50)));
});

test.each<[Partial<AgentContext>, string | RegExp]>([
  [{ brandName: 'Say "yes"\nto all' }, String.raw`Product display name: "Say \"yes\"\nto all".`],
  [{ id: 'create-agent', ownership: 'system' }, 'Create agent administration: '],
  [{ enabledConnectors: [] }, "This Agent's enabled connector IDs: []."],
  [{ resourceSelection: selection }, '"connections":[]}.'],
  [{ resourceSelection: selection, bash: false }, '"connections":[]}. Only'],
  [{ skillCredentialSummary: ['A is $A.', 'B is $B.'] }, '[Active Skill Credentials]: A is $A. B is $B. Reference'],
  [{ ontologyAccess: 'none' }, "disabled for this Agent (ontologyAccess: 'none')."],
  [{ ontologyAccess: 'read-write' }, "Workspace ontology access: 'read-write'. You may"],
])('%j', (context, said) => {
  expect(createSystemPrompt({ ...plain, ...context })).toContain(said);
});
