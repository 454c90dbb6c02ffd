import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../../../contracts/agents/agent.js';
import {
  DEFAULT_AGENT_TOOLS,
  HISTORY_RESOURCE_TOOLS,
  mainFileOf,
} from '../../../../contracts/agents/resource-selection.js';
import { fakeAgent } from '../../../shared/bridge.fixture.js';
import { type AgentResources, edits, resourcesChange, savedResources } from './agent-resources.js';

const [skill, account, gone] = [1, 2, 3].map((n) => `00000000-0000-4000-8000-00000000000${n}`) as [
  string,
  string,
  string,
];
const [old, latest] = ['a', 'b'].map((digit) => digit.repeat(64)) as [string, string];
const connections = [
  {
    ...{ id: account, connectorId: 'google', label: '', accountDescription: '', applicationAllowed: true, usedBy: [] },
    capabilities: ['mail', 'drive'].map((id) => ({ id, label: id })),
  },
];
const [mailbox] = connections as [(typeof connections)[0]];

const selection = { tools: ['read'], plugins: [], skills: [{ id: skill, version: old }], connections: [] };
const agent = fakeAgent({ id: 'a', name: 'A', resourceSelection: selection, enabledConnectors: ['maps'] });

type Edit = (resources: AgentResources) => AgentResources;
const patchOf = (saved: AgentRecordSchema, ...changes: Edit[]) => {
  const resources = changes.reduce((last, change) => change(last), savedResources(saved));
  const change = resourcesChange(saved, resources, { connections });
  return change?.operation === 'agents.update' ? change.input.patch : undefined;
};

test.each<[string, AgentRecordSchema, Edit[], object | undefined]>([
  ['an agent that never chose keeps the default tools', fakeAgent({ id: 'a', name: 'A' }), [], undefined],
  ['what was done and undone is no change', agent, [edits.bash(true), edits.bash(false)], undefined],
  [
    'a tool that was given back comes last',
    { ...agent, resourceSelection: { ...selection, tools: ['read', 'write'] } },
    [edits.tool('read', false), edits.tool('read', true)],
    { resourceSelection: { tools: ['write', 'read'] } },
  ],
  [
    'an account comes with what the user has allowed of it, and not with what would only be warned of',
    agent,
    [edits.account({ ...mailbox, capabilities: [{ id: 'mail', allowed: true }, { id: 'drive' }] as never }, true)],
    { resourceSelection: { connections: [{ connectionId: account, capabilities: ['mail'] }] } },
  ],
  [
    'codemode brings its tool, which is never there twice',
    { ...agent, codemode: false, resourceSelection: { ...selection, tools: ['codemode'] } },
    [edits.codemode(true)],
    { codemode: true, resourceSelection: { tools: ['codemode'] } },
  ],
  [
    'codemode takes its tool away',
    { ...agent, codemode: true, resourceSelection: undefined },
    [edits.codemode(false)],
    { codemode: false, resourceSelection: { tools: DEFAULT_AGENT_TOOLS.filter((name) => name !== 'codemode') } },
  ],
  [
    'a skill of the library stays at its version until another is chosen',
    agent,
    [edits.skillVersion(skill, latest), edits.librarySkill(gone, latest, true)],
    {
      resourceSelection: {
        skills: [
          { id: skill, version: latest },
          { id: gone, version: latest },
        ],
      },
    },
  ],
  [
    'a skill of the library that an import has left off is on when it is chosen',
    { ...agent, resourceSelection: { ...selection, disabledSkills: ['skills/a/SKILL.md', mainFileOf(skill)] } },
    [edits.librarySkill(skill, latest, true)],
    { resourceSelection: { skills: [{ id: skill, version: latest }], disabledSkills: ['skills/a/SKILL.md'] } },
  ],
  [
    'an account comes with all that it can do, and brings its connector',
    agent,
    [edits.account(mailbox, true), edits.capability(account, 'mail', false)],
    {
      enabledConnectors: ['maps', 'google'],
      resourceSelection: { connections: [{ connectionId: account, capabilities: ['drive'] }] },
    },
  ],
  [
    'an account that may do nothing is given up',
    { ...agent, resourceSelection: { ...selection, connections: [{ connectionId: gone, capabilities: ['x'] }] } },
    [edits.capability(gone, 'x', false)],
    { enabledConnectors: ['maps'], resourceSelection: { connections: [] } },
  ],
  [
    'a product skill brings its tools',
    agent,
    [edits.productSkill('query-site-history', true)],
    { resourceSelection: { tools: ['read', ...HISTORY_RESOURCE_TOOLS], bundledSkills: ['query-site-history'] } },
  ],
  [
    'product skills are never among those switched off',
    { ...agent, resourceSelection: { ...selection, disabledSkills: ['predefine-skills/a/SKILL.md'] } },
    [edits.ownSkill('skills/b/SKILL.md', false), edits.productSkill('use-torvek', true)],
    { resourceSelection: { disabledSkills: ['skills/b/SKILL.md'], bundledSkills: ['use-torvek'] } },
  ],
])('%s', (_, saved, changes, patch) => {
  const change = patchOf(saved, ...changes);
  if (patch) expect(change).toMatchObject(patch);
  else expect(change).toBeUndefined();
});
