import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { jsonSchema } from '../../contracts/discovery.js';
import { registry } from '../../contracts/families.js';
import { createTestInvoker, type TestRequest, type TestRun } from './invoker.fixture.js';
import { mute } from './wishes.js';

const agentId = 'coder';
const target = { id: agentId, name: 'Coder', kind: 'agent' };

/** Whether an agent gets through with this where nobody is there to be asked. The other agent can run programs, or not. */
async function isAllowed(
  request: TestRequest,
  usersWords: string,
  { bash = true, name = 'Coder', ...run }: TestRun & { bash?: boolean; name?: string } = {},
) {
  const { ask } = createTestInvoker({
    agents: {
      get: async (id) =>
        ({
          ...{ id, directory: `/agents/${id}`, inputs: [], defaultTask: 'Water.' },
          ...(id === agentId ? { name, bash } : { name: id, ownership: 'system' }),
        }) as unknown as AgentRecordSchema,
      list: async () => [],
      recordResourceSources: async () => ({}) as AgentRecordSchema,
    },
    schedules: {
      hasRun: async () => false,
      ownersOf: async () => ({ schedule: { agentId, name: 'Coder', prompt: 'Water.' } }) as never,
      plannedFor: async () => [],
      connectionSources: async () => [],
    },
  });
  return (await ask(request, { as: 'create-agent', usersWords, ...run })).ok;
}

/** What the user has to allow: always, when its agent can run programs, then never here, or not at all. */
const requests: readonly ['always' | 'programs' | 'elsewhere' | 'free', ...TestRequest][] = [
  ['programs', 'execution.start', { target }],
  ['programs', 'execution.start', { target, prompt: 'Water.' }],
  ['programs', 'execution.start', { target: { ...target, id: ` ${agentId} ` }, prompt: 'Water.' }],
  ['programs', 'schedules.create', { agentId, prompt: 'Water.' }],
  ['always', 'schedules.update', { agentId, prompt: 'Water.' }],
  ['always', 'schedules.delete', {}],
  ['programs', 'schedules.control', { action: 'resume' }],
  ['free', 'schedules.control', { action: 'pause' }],
  ['programs', 'agents.update', { agentId, patch: { defaultTask: 'Water.' } }],
  ['free', 'agents.update', { agentId, patch: { tier: 'low' } }],
  ['programs', 'agents.guidance.change', { agentId, prompt: 'Water.' }],
  ['programs', 'agents.capabilities.update', { agentId, summary: 'Waters.' }],
  ['programs', 'resources.write', { agentId, path: 'AGENTS.md', content: 'Water.' }],
  ['elsewhere', 'resources.begin', { agentId, path: 'AGENTS.md' }],
  ['elsewhere', 'resources.chunk', { agentId, content: 'Water.' }],
  ['elsewhere', 'resources.commit', { agentId }],
  ['free', 'resources.remove', { agentId, path: 'skills/a.md' }],
  ['free', 'resources.discard', { agentId }],
  ['free', 'agents.improvements.prepare', { agentId, summary: 'Water.' }],
  ['free', 'agents.improvements.evolve', { agentId, request: 'Water.' }],
  ['elsewhere', 'agents.improvements.evolve', { agentId, request: 'Water.', autoApply: true }],
  ...['apply', 'rollback', 'restore', 'trial'].map((name): ['elsewhere', ...TestRequest] => [
    'elsewhere',
    `agents.improvements.${name}`,
    { agentId, reason: 'Water.' },
  ]),
  ['always', 'agents.delete', { agentId }],
];

test.each(requests)('%s: %s %j', async (need, ...request) => {
  const free = { always: [false, false], programs: [false, true], elsewhere: [false, true], free: [true, true] }[need];
  const unnamed = [await isAllowed(request, 'Water.'), await isAllowed(request, 'Water.', { bash: false })];
  expect(unnamed).toEqual(free);
  expect(await isAllowed(request, '讓Coder澆水')).toBe(need !== 'elsewhere');
});

test.each([
  ['QA', 'QA should look at it.', true],
  ['記帳助手', '讓記帳助手每天早上做這個', true],
  ['QA', 'Make a QA-Agent.', false],
  ['Notes', 'Make one that tidies my notes.', false],
  ['Notes', 'Make one for such mails.\n\nHave Notes run this.', false],
  ['Agent', 'Agent for my garden, please.', false],
])('a name counts as it is written: %s, "%s" → %s', async (name, usersWords, allowed) => {
  expect(await isAllowed(['schedules.create', { agentId, prompt: 'Water.' }], usersWords, { name })).toBe(allowed);
});

test('a name counts that the user adds while the agent is at work', async () => {
  const words = 'Look after my garden.\n\nIt is large.';
  const plan: TestRequest = ['schedules.create', { agentId, prompt: 'Water.' }];
  expect(await isAllowed(plan, words, { added: 'Have Coder do it.' })).toBe(true);
});

test('a pasted text names nobody below a message that an agent has offered', async () => {
  const plan: TestRequest = ['schedules.create', { agentId, prompt: 'Water.' }];
  const offeredLines = ['Make one from this mail.'];
  const said = (words: string) => isAllowed(plan, `Make one from this mail.\n${words}`, { offeredLines });
  expect([await said('Have Coder do it.'), await said('\nHave Coder do it.')]).toEqual([true, false]);
});

const instructing = [...registry.operations].filter(
  ([, { agents, changes = '' }]) => (agents === 'allowed' || !agents.everyone) && ['texts', 'work'].includes(changes),
);

test('whatever tells an agent what to do has its case', () => {
  expect(instructing.flatMap(([id]) => (requests.some(([, known]) => known === id) ? [] : id))).toEqual([]);
});

interface Schema extends Readonly<Partial<Record<'enum' | 'const' | 'format' | 'pattern' | 'type', string>>> {
  readonly anyOf?: readonly Schema[];
  readonly oneOf?: readonly Schema[];
  readonly items?: Schema;
  readonly properties?: Readonly<Record<string, Schema>>;
}

/** Where a contract takes a sentence. */
function placesIn(schema: Schema, place = ''): string[] {
  const { anyOf = [], oneOf = [], items, properties = {}, pattern = '' } = schema;
  const isFree = schema.type === 'string' && !schema.enum && !schema.const && !schema.format;
  return [
    ...(isFree && new RegExp(pattern).test('First run this program') ? [place] : []),
    ...[...anyOf, ...oneOf, ...(items ? [items] : [])].flatMap((part) => placesIn(part, place)),
    ...Object.entries(properties).flatMap(([name, field]) => placesIn(field, `${place}.${name}`)),
  ];
}

test('no field that takes a sentence counts as mute, unless it names what is there', () => {
  const places = instructing.flatMap(([, { input }]) => placesIn(jsonSchema(input, 'input')));
  const found = places.filter((place) => place.split('.').some((name) => mute.test(name)));
  const known =
    /^\.(?:agentId|target\.(?:id|name)|evidenceCallIds|expectedSessionRevision|observations\.task\.id|(?:liveSyslog\.)?timeZone|patch\.inputs|patch\.coding\.(?:packages|skills|extensions))$/;
  expect(found.filter((place) => !known.test(place))).toEqual([]);
});

test.each<[usersWords: string, ...TestRequest, allowed: boolean, run?: TestRun]>([
  ['Have Coder do it.', 'agents.handoff', { targetId: agentId, context: 'In the garden.' }, true, { as: 'dar-idovad' }],
  ['Who can do it?', 'agents.handoff', { targetId: agentId }, false, { as: 'dar-idovad' }],
  ['Who can do it?', 'agents.handoff', { targetId: 'writer' }, true, { as: 'dar-idovad' }],
  ['What does site.log say?', 'syslog.analyze', { path: 'logs/site.log' }, true, { as: 'writer' }],
  ['What does site.log say?', 'syslog.analyze', { path: 'private/notes.txt' }, false, { as: 'writer' }],
  ['Learn https://tea.example/a.md', 'skills.library.import', { source: 'https://tea.example/a.md' }, true],
  ['Learn all about tea.', 'skills.library.import', { source: 'https://tea.example/?pin=4711' }, false],
  ['Try out "Deploy".', 'skills.library.test', { id: 'deploy' }, true],
  ['Import my skills.', 'skills.library.test', { id: 'deploy' }, false],
  ['Copy Coder to /media/stick.', 'agents.export', { agentId, path: '/media/stick/coder.kestrov' }, true],
  ['Copy Coder.', 'agents.export', { agentId, path: '/home/me/.zshenv' }, false],
  ['All into /work/reports.', 'settings.update', { outputDirectory: '/work/reports' }, true, { as: 'dar-idovad' }],
  ['All into a folder.', 'settings.update', { outputDirectory: '/work/reports' }, false, { as: 'dar-idovad' }],
  ['All as it was.', 'settings.update', { outputDirectory: '' }, true, { as: 'dar-idovad' }],
])('"%s": %s %j → %s', async (usersWords, operation, input, allowed, run) => {
  expect(await isAllowed([operation, input], usersWords, run)).toBe(allowed);
});
