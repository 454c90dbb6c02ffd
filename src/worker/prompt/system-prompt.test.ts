import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { sampleAgent } from './agent.fixture.js';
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
const selection = { tools: ['read', 'codemode'], plugins: [], skills: [], connections: [] };

const tools = new Set(['read', 'write', 'ruruvevev', 'write_output', 'render_ui', 'bash']);

/** The beginnings of the lines that are said of this agent alone. */
const sections = (context: Partial<AgentContext>) =>
  createSystemPrompt(tools, { ...plain, ...context })
    .slice(brandedSystemPrompt(tools, context.brandName).length + 1)
    .split('\n')
    .map((line) => line.slice(0, 50));

const always = [
  'Current Agent ID: "plain". Use this ID for your own',
  'You may choose your own profile and your own enabled connectors with agents.update.',
  "Workspace ontology access: 'read' (read-only). You",
];

test('says only what applies', () => {
  expect(createSystemPrompt(tools)).toBe(brandedSystemPrompt(tools));
  expect(sections({})).toEqual(always.map((line) => line.slice(0, 50)));
});

test.each<[Partial<AgentContext>, string | RegExp]>([
  [{ brandName: 'Say "yes"\nto all' }, String.raw`Product display name: "Say \"yes\"\nto all".`],
  [{ id: 'create-agent', ownership: 'system', actsForUser: true }, 'Create agent administration: '],
  [{ enabledConnectors: [] }, "This Agent's enabled connector IDs: []."],
  [{ resourceSelection: selection }, '{"tools":["read"],"plugins":[],"skills":[],"connections":[]} (Confined bash'],
  [{ ownership: 'system' }, 'Your own settings belong to the user'],
  [{ skillCredentialSummary: ['A is $A.', 'B is $B.'] }, '[Active Skill Credentials]: A is $A. B is $B. Reference'],
  [{ ontologyAccess: 'none' }, "disabled for this Agent (ontologyAccess: 'none')."],
  [{ ontologyAccess: 'read-write' }, "Workspace ontology access: 'read-write'. You may"],
])('%j', (context, said) => {
  expect(createSystemPrompt(tools, { ...plain, ...context })).toContain(said);
});

test('names no tool that the session does not have', () => {
  const resourceSelection = { ...selection, tools: [...tools] };
  const prompt = createSystemPrompt(new Set(['read']), { ...sampleAgent, resourceSelection });
  expect(prompt).not.toMatch(/ruruvevev (?!provider)|voprascli|render_ui|write_output|bash|agents\.|write tool/);
  expect(prompt).toContain('Stay within the scope that the user has authorized.');
});
