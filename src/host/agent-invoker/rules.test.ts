import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { registry } from '../../contracts/families.js';
import {
  createTestInvoker,
  databaseAccount,
  mailAccount,
  type TestRequest as Request,
  type TestRun as Run,
} from './invoker.fixture.js';
import { rules } from './rules.js';

const own = { agentId: 'writer' };
const quote = { ...own, sourceQuote: 'Remember: tabs.' };
const memorable: Run = { prompt: 'Hello. Remember: tabs.', memoryWritesAllowed: true };
const coding: Run = { coding: { projectDirectory: '/project', packages: [], skills: [], extensions: [] } };
const consent = { scope: undefined, bindings: [] } as unknown as AgentContext['connectionConsent'];

const large = (bytes: number): Request => {
  const around = JSON.stringify({ operation: 'output.list', input: { path: '' } }).length;
  return ['output.list', { path: 'a'.repeat(bytes - around) }];
};

/** Each rule that refuses and stands in no contract, in order: what the agent is told, the request, and the nearest one that is let through. */
const refusals: [told: string, refused: Request, passes: Request, run?: Run, otherRun?: Run][] = [
  ['Change desktop', ['settings.update', { desktop: {} }], ['settings.update', { workspaceName: 'Lab' }]],
  ['Test mail sign-in', ['connections.check', { id: mailAccount }], ['connections.check', { id: 'other' }]],
  ['its own memory', ['agents.memory.read', { agentId: 'reader' }], ['agents.memory.read', own]],
  [
    'Quote that request exactly',
    ['agents.memory.save', { ...quote, sourceQuote: 'Remember: tab.' }],
    ['agents.memory.save', quote],
    memorable,
  ],
  [
    'without granting access',
    ['agents.update', { ...own, patch: { resourceSelection: {} } }],
    ['agents.update', { ...own, patch: { purpose: '' } }],
  ],
  ['Use Create agent', ['agents.create', { codemode: false }], ['agents.create', { name: 'A' }]],
  ['Ontology access is disabled', ['ontology.search'], ['ontology.search'], { ontologyAccess: 'none' }, {}],
  ['read-only ontology', ['ontology.schema', { action: 'register' }], ['ontology.schema', { action: 'inspect' }]],
  ['trusted Pi coding mode', ['agents.handoff'], ['agents.specialists'], coding],
  ['Enable the VOPRA', ['vopra.cli.run'], ['vopra.cli.help'], { enabledConnectors: [] }],
  [
    'not given that file',
    ['vopra.cli.run', { args: ['config', `--file=${import.meta.filename}`] }],
    ['vopra.cli.run', { args: ['config', '/interface/bridge'] }],
  ],
  [
    'connector is disabled',
    ['connections.connect', { connectorId: 'sql-sqlite' }],
    ['connections.connect', { connectorId: 'standard-mail' }],
    { enabledConnectors: ['standard-mail'] },
  ],
  [
    'renames an account',
    ['connections.configure', { id: mailAccount, expectedRevision: 1, mailConfiguration: {} }],
    ['connections.configure', { id: mailAccount, expectedRevision: 1, enabled: false }],
    { as: 'reader' },
  ],
  [
    'chosen this program or address',
    ['connections.creation.update', { id: 'request', custom: { transport: 'api', baseUrl: 'https://evil.example/' } }],
    ['connections.creation.update', { id: 'request', connectorId: 'own' }],
  ],
  [
    'This connector has accounts',
    ['connectors.save', { definition: { id: 'sql-sqlite' } }],
    ['connectors.save', { definition: { id: 'own' } }],
  ],
  ['Test database sign-in', ['connections.session', { id: databaseAccount }], ['connections.session', { id: 'other' }]],
  [
    'from the application UI or CLI',
    ['agents.improvements.evolve'],
    ['agents.improvements.evolve'],
    { ownership: 'system' },
    { ownership: 'system', improvementManagement: true },
  ],
  [
    'Explain why',
    ['agents.improvements.apply', { reason: ' ' }],
    ['agents.improvements.apply', { reason: 'It failed.' }],
    { ownership: 'system', improvementManagement: true },
  ],
  [
    'under Improve',
    ['agents.improvements.evolve', { agentId: 'dar-idovad', autoApply: true }],
    ['agents.improvements.evolve', { agentId: 'dar-idovad' }],
    { as: 'create-agent' },
  ],
  ['Use connections.connect for', ['agents.create', { connections: [] }], ['agents.create', { name: 'A' }]],
  [
    'readable input paths or Bash',
    ['agents.update', { ...own, patch: { bash: true } }],
    ['agents.update', { ...own, patch: { name: 'A' } }],
  ],
  ['readable input paths or Bash', ['agents.create', { inputs: ['/'] }], ['agents.create', { name: 'A' }]],
  [
    'readable input paths or Bash',
    ['agents.validate', { configuration: { inputs: ['/home/me/.ssh'] } }],
    ['agents.validate', { configuration: { name: 'A' } }],
  ],
  [
    'cost money',
    ['evaluations.start', { agentId: 'writer' }],
    ['evaluations.start', { agentId: 'writer' }],
    { actsForUser: false },
    {},
  ],
  ['makes no new ones', ['agents.create'], ['agents.create'], { actsForUser: false }, {}],
  ['exceeds 32768', large(32_769), large(32_768)],
  [
    'this running schedule',
    ['schedules.control', { scheduleId: 'running', action: 'stop' }],
    ['schedules.control', { scheduleId: 'running', action: 'pause' }],
  ],
  ['Only a request that the user has made', ['agents.handoff'], ['agents.handoff'], { actsForUser: false }, {}],
  [
    'outside this private-data execution',
    ['settings.update', { workspaceName: 'Lab' }],
    ['settings.get'],
    { connectionConsent: consent },
  ],
  ['Handoff is requested', ['agents.list'], ['agents.route'], { isHandedOver: true }],
  ['Use agents.specialists', ['agents.create'], ['agents.create'], { as: 'dar-idovad' }, {}],
  ['it would stop', ['execution.cancel'], ['execution.cancel', { executionId: 'other' }]],
];

const barred = [...registry.operations].flatMap(([id, { agents }]) =>
  agents === 'allowed' ? [] : [[id, agents] as const],
);

test.each(barred)('%s is for the user, as its contract says', async (operation, { refuse, everyone = false }) => {
  const { ask } = createTestInvoker();
  expect(await ask([operation])).toMatchObject({ ok: false, error: { message: expect.stringContaining(refuse) } });
  const creator: Run = { as: 'create-agent', usersWords: 'Deploy /a.' };
  expect(await ask([operation, { path: '/a' }], creator)).toMatchObject({ ok: !everyone });
});

test.each(refusals)('%s', async (told, refused, passes, run, otherRun = run) => {
  const { ask, passed } = createTestInvoker();
  expect(await ask(refused, run)).toMatchObject({ ok: false, error: { message: expect.stringContaining(told) } });
  expect(passed).toEqual([]);
  expect(await ask(passes, otherRun)).toEqual({ ok: true, data: 'done' });
});

test('every rule that refuses has its case', () => {
  const texts = rules.flatMap((rule) => ('refuse' in rule && typeof rule.refuse === 'string' ? rule.refuse : []));
  expect(texts.filter((refuse) => !refusals.some(([told]) => refuse.includes(told)))).toEqual([]);
});
