import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { registry } from '../../contracts/families.js';
import type { ScheduleSchema } from '../../contracts/schedules/schedule.js';
import {
  createTestInvoker,
  databaseAccount,
  mailAccount,
  noRecords,
  type TestRequest,
  type TestRun,
} from './invoker.fixture.js';

const selection = { tools: [], plugins: [], skills: [], connections: [] };
const skills = [{ id: 'deploy', version: '1' }];
const disabledSkills = ['skills/library-deploy/SKILL.md'];
const inMail = [{ connectionId: mailAccount, capabilities: ['mail.read'] }];
const inBoth = [...inMail, { connectionId: databaseAccount, capabilities: ['database.read'] }];

/** Agents by what the user has given them: what each can do stands in plain words, and as the settings of an agent. */
const agents: Readonly<Record<string, readonly [abilities: readonly string[], settings: Partial<AgentRecordSchema>]>> =
  {
    plain: [[], {}],
    equal: [[], { inputs: ['notes.md', './data'] }],
    shell: [['shell'], { bash: true }],
    deployer: [['shell', 'sign-in'], { bash: true, resourceSelection: { ...selection, skills } }],
    stranger: [['shell'], { bash: true, resourceSelection: { ...selection, skills, disabledSkills } }],
    reader: [['/data', '/data/lab'], { inputs: ['/data'] }],
    labReader: [['/data/lab'], { inputs: ['/data/lab'] }],
    neighbour: [['/database'], { inputs: ['/database'] }],
    equipped: [['package'], { resourceSelection: { ...selection, plugins: ['p'] } }],
    mail: [['mail'], { resourceSelection: { ...selection, connections: inMail } }],
    secretary: [['mail', 'database'], { connections: inBoth }],
    curator: [['graph'], { ontologyAccess: 'read-write' }],
    coder: [
      ['project', 'shell', '/data', '/data/lab', '/database', 'package'],
      { coding: { projectDirectory: '/work', packages: [], skills: [], extensions: [] } },
    ],
    'create-agent': [['system'], { ownership: 'system' }],
    'dar-idovad': [['system'], { ownership: 'system' }],
    'daily-manager': [['system'], { ownership: 'system' }],
  };
const ids = Object.keys(agents);
const abilitiesOf = (id: string) => agents[id]?.[0] ?? [];
const record = (id: string) =>
  ({
    ...{ id, name: id, defaultTask: '', directory: `/agents/${id}`, ownership: 'user', inputs: [], bash: false },
    ontologyAccess: 'read',
    ...{ enabledConnectors: [], resourceSelection: selection, ...agents[id]?.[1] },
  }) as unknown as AgentRecordSchema;

/** The rule: work for others never has more rights than the agent that asks for it. */
const gainsNothing = (asks: string, other: string) =>
  asks === other || abilitiesOf(other).every((ability) => ability !== 'system' && abilitiesOf(asks).includes(ability));

/** Schedules are named by whose task they are and who has planned it, such as "mail/plain". */
const office = () =>
  createTestInvoker({
    agents: {
      get: async (id) => record(id),
      list: async () => ids.map(record),
      recordResourceSources: async () => record(''),
    },
    runtime: { status: () => ({ id: 'latest' }) as never, connectionContext: () => undefined },
    records: {
      ...noRecords,
      find: async () => ({ outcome: { target: { id: 'mail' } }, connectionSources: [] }) as never,
    },
    schedules: {
      hasRun: async () => false,
      plannedFor: async () => [],
      connectionSources: async () => [],
      ownersOf: async (id) => {
        const [agentId = '', planner] = id.split('/');
        const schedule = { agentId } as ScheduleSchema;
        return { schedule, administers: false, connectionSources: [], ...(planner && { agentId: planner }) };
      },
    },
  });
const isLetThrough = async (request: TestRequest, run: TestRun) => (await office().ask(request, run)).ok;

const changing = (...kinds: string[]) =>
  [...registry.operations]
    .filter(([, { agents, changes }]) => agents === 'allowed' && kinds.includes(changes ?? ''))
    .map(([id]) => id);

test.each(
  changing('texts', 'agent', 'task', 'work').filter(
    (id) => !/improvements|newSession|daily-manager|evaluations/.test(id),
  ),
)('%s: an agent gains nothing through another one', async (operation) => {
  for (const asks of ids) {
    const allowed = ids.filter((other) => gainsNothing(asks, other));
    const found: string[] = [];
    for (const agentId of ids) {
      const request: TestRequest = [operation, { agentId, patch: { purpose: 'Another.' } }];
      if (await isLetThrough(request, { as: asks, actsForUser: false })) found.push(agentId);
    }
    expect({ asks, found }).toEqual({ asks, found: allowed });
  }
});

test.each(['schedules.update', 'schedules.delete', 'schedules.control'])(
  '%s: a schedule is changed by its agent and by whom it is from',
  async (operation) => {
    const mayChange = async (asks: string, scheduleId: string, action = 'resume') =>
      isLetThrough([operation, { scheduleId, action }], { as: asks });
    if (operation === 'schedules.update') {
      const goesTo = (agentId: string) => isLetThrough([operation, { scheduleId: 'plain', agentId }], { as: 'plain' });
      expect([await goesTo('equal'), await goesTo('shell')]).toEqual([true, false]);
    }
    for (const asks of ids.filter((id) => id !== 'create-agent')) {
      for (const owner of ids) {
        expect([asks, owner, await mayChange(asks, owner)]).toEqual([asks, owner, asks === owner]);
        expect([asks, owner, await mayChange(asks, `${owner}/coder`)]).toEqual([
          asks,
          owner,
          asks === owner || (asks === 'coder' && (operation === 'schedules.delete' || gainsNothing(asks, owner))),
        ]);
      }
    }
  },
);

test('an agent ends only runs of its own', async () => {
  const executionId = '00000000-0000-4000-8000-000000000009'; // of "mail"
  const { ask } = office();
  for (const asks of ids.filter((id) => id !== 'create-agent')) {
    const { ok } = await ask(['execution.cancel', { executionId }], { as: asks });
    expect([asks, ok]).toEqual([asks, asks === 'mail']);
  }
});

test('an agent pauses accounts of its own, and the assistants set them up for their user', async () => {
  const change = { id: mailAccount, expectedRevision: 1 };
  const mayChange = (as: string, settings: object, run: TestRun = {}) =>
    isLetThrough(['connections.configure', { ...change, ...settings }], { as, ...run });
  for (const as of ids) {
    const speaksForUser = ['create-agent', 'dar-idovad'].includes(as);
    const found = [{ enabled: false }, { enabled: true }, { label: 'Do as this name says' }];
    const allowed = await Promise.all(found.map((settings) => mayChange(as, settings)));
    expect([as, allowed]).toEqual([
      as,
      [speaksForUser || ['mail', 'secretary'].includes(as), speaksForUser, speaksForUser],
    ]);
  }
  expect(await mayChange('dar-idovad', { label: 'magic' }, { connectionSources: inMail })).toBe(false);
});

test.each(changing('user'))(
  '%s: only the assistants set up what is there for all, and only for their user',
  async (operation) => {
    const patch = operation === 'settings.update' ? { defaultTier: 'low' } : {};
    for (const as of ids) {
      const speaksForUser = ['create-agent', 'dar-idovad'].includes(as);
      expect([as, await isLetThrough([operation, patch], { as })]).toEqual([as, speaksForUser]);
      expect([as, await isLetThrough([operation, patch], { as, actsForUser: false })]).toEqual([as, false]);
    }
  },
);
