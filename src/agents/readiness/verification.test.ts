import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { noConnections } from '../../connections/connections.fixture.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import { AgentResources } from '../resources/agent-resources.js';
import { emptyLibrary } from '../resources/global-resources.fixture.js';
import type { AgentStore } from '../store/agent-store.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { verifyAgent } from './verification.js';

let root: string;
let agents: AgentStore;
beforeEach(async () => {
  ({ root, agents } = await openTestWorkspace());
});

const verify = (agentId: string, expectedInputs: string[], state: Partial<AgentStateSchema> | Error) =>
  verifyAgent(
    {
      resources: new AgentResources(agents, { library: emptyLibrary }),
      connections: noConnections,
      readinessOf: async () => {
        if (state instanceof Error) throw state;
        return state as AgentStateSchema;
      },
    },
    { agentId, expectedConnectors: ['mail'], expectedInputs, requiresOutput: true },
  );

test('an agent is compared with what its task needs, and a link counts for what it leads to', async () => {
  await writeFile(join(root, 'events.log'), '');
  await symlink(join(root, 'events.log'), join(root, 'latest.log'));
  const inputs = [join(root, 'events.log')];
  const { id } = await agents.create({ name: 'A', inputs, outputRules: ' ', defaultTask: 'Look.' }, 'a');
  const expected = [join(root, 'latest.log'), join(root, 'other.log')];
  const verified = await verify(id, expected, new Error('no runtime'));
  expect(verified).toMatchObject({ revision: 1, configurationPassed: false, ready: false, trial: 'not-verified' });
  expect(verified.connectionWarnings).toMatchObject([{ code: 'CONNECTOR_UNAVAILABLE' }]);
  expect(verified.checks.map(({ field, passed }) => [field, passed])).toEqual([
    ['expectedConnectors.0', false],
    ['defaultTask', true],
    ['instructions', true],
    ['outputRules', false],
    ['inputs', true],
    ['expectedInputs.0', true],
    ['expectedInputs.1', false],
  ]);
});

test('a file that its runs go without is told until it is mended', async () => {
  const { id, directory } = await agents.create({ name: 'A', defaultTask: 'Look.' }, 'a');
  await mkdir(join(directory, 'skills', 'a'), { recursive: true });
  await writeFile(join(directory, 'skills', 'a', 'SKILL.md'), 'Do it.');
  const { checks } = await verify(id, [], { revision: 1 });
  const told = expect.stringContaining('skills/a/SKILL.md was left out');
  expect(checks).toContainEqual({ field: 'files.0', passed: false, message: told });
});

test('an agent that changes in between must be verified again', async () => {
  const { id } = await agents.create({ name: 'A' }, 'a');
  expect(await verify(id, [], { revision: 1, ready: true, canActivate: false })).toMatchObject({ ready: true });
  await expect(verify(id, [], { revision: 2 })).rejects.toMatchObject({ code: 'AGENT_CONFLICT' });
});
