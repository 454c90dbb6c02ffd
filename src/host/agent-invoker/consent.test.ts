import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import type { Question } from '../../desktop/service.js';
import type { Asking } from './asking.js';
import { Consent } from './consent.js';
import { createTestInvoker, type TestRequest, type TestRun } from './invoker.fixture.js';

const site = { projectDirectory: '/work/site', packages: ['npm:tools'], skills: [], extensions: ['x.js'] };
const creation = (more: object = {}): TestRequest => ['agents.create', { name: 'Web', coding: site, ...more }];

/** What the user is shown when "Create agent" asks for this, and whether it is done. */
async function answered(
  request: TestRequest,
  answer: boolean | undefined,
  canAsk = true,
  services: Parameters<typeof createTestInvoker>[0] = {},
) {
  const shown: Question[] = [];
  const desktop = {
    canAsk,
    async allows(question: Question) {
      shown.push(question);
      return answer;
    },
  };
  const resources = new Map([['AGENTS.md', 'Be good.']]);
  const state = { config: { name: 'writer', bash: false, defaultTask: 'Write.' }, resources };
  const { ask } = createTestInvoker({
    consent: new Consent(desktop),
    improvements: { read: async () => ({ state }) as never, settingsAfter: async () => ({}) },
    schedules: {
      hasRun: async () => false,
      ownersOf: async () => ({ schedule: { agentId: 'writer', name: 'News', prompt: 'Write.' } }) as never,
      plannedFor: async () => [{ prompt: 'Tidy up.' } as never],
      connectionSources: async () => [],
    },
    ...services,
  });
  const run: TestRun = { as: 'create-agent', sessionId: 'chat', usersWords: 'Make one for /work/site with npm:tools.' };
  return { shown, done: (await ask(request, run)).ok };
}

const task = {
  ...{ scheduleId: crypto.randomUUID(), expectedRevision: 1, agentId: 'writer', prompt: 'Write.' },
  ...{ firstRunAt: '2030-01-01T09:00:00Z', intervalMinutes: 5 },
};
const times = { firstRunAt: '2030-01-01T09:00:00Z', recurrence: 'interval', intervalMinutes: 5 } as const;
const target = { id: 'coder', name: 'Coder', kind: 'agent' };
const planned = {
  ...{ id: crypto.randomUUID(), agentId: 'coder', collectionMode: 'instructions' },
  ...{ firstRunAt: '2030-01-01T09:00:00Z', recurrence: 'daily', timeZone: 'UTC', intervalMinutes: 1440 },
};
const powers = '/work/site\nnpm:tools\n/work/site/x.js';
const known = 'Tidy up.\nWrite.\nBe good.';
test.each<[TestRequest, Omit<Question, 'asker'>]>([
  [
    creation({ purpose: 'Checks links', instructions: 'Run x.\nTell me.' }),
    { kind: 'programs', name: 'Web', text: powers, instructions: 'Checks links\nRun x.\nTell me.' },
  ],
  [
    creation({ name: 'npm:tools' }),
    { kind: 'programs', name: 'npm:tools', text: powers }, // also what the agent is called like
  ],
  [
    ['agents.update', { agentId: 'writer', expectedRevision: 1, patch: { coding: site } }],
    { kind: 'programs', name: 'writer', text: `${powers}\n\n${known}` }, // it goes by that already
  ],
  [
    ['schedules.update', { ...task, recurrence: 'daily' }],
    { kind: 'change', name: 'News', text: '', instructions: 'Write.', times: { ...times, recurrence: 'daily' } },
  ],
  [
    ['schedules.update', { ...task, prompt: 'Write more.' }],
    { kind: 'change', name: 'News', text: 'Write more.', times },
  ],
  [
    ['skills.library.import', { source: 'https://tea.example/?pin=4711' }],
    { kind: 'files', name: 'create-agent', text: 'https://tea.example/?pin=4711' },
  ],
  [
    ['skills.library.import', { source: 'ht\ntps://tea.example/?pin=4711' }],
    { kind: 'files', name: 'create-agent', text: 'ht\ntps://tea.example/?pin=4711' },
  ],
])('the user sees all that comes of a yes: %j', async (request, question) => {
  const shown = [{ asker: 'create-agent', ...question }];
  expect(await answered(request, true)).toEqual({ shown, done: true });
  expect(await answered(request, false)).toEqual({ shown, done: false });
});

test('before a new agent gets its programs, what is planned for it is shown whole, whatever else it is told', async () => {
  const tools = [{ operation: 'agents.create', effect: { kind: 'agent-saved', agentId: 'writer' } }];
  const earlier = { executions: [{ id: 'earlier', sessionId: 'chat' }], nextOffset: null };
  const records = {
    list: async () => earlier as never,
    find: async () => ({ tools }) as never,
    readSnapshot: async () => ({ context: {} }) as never,
  };
  const paths = { inputs: ['Run x'], resourceSelection: { plugins: [], skills: [], disabledSkills: ['Run y'] } };
  const agents = {
    get: async (id: string) =>
      ({ id, name: id, directory: '/a', ownership: id === 'writer' ? 'user' : 'system', ...paths }) as never,
    list: async () => [],
    recordResourceSources: vi.fn(),
  };
  const patch = { coding: site, purpose: 'Checks links.' };
  const request: TestRequest = ['agents.update', { agentId: 'writer', expectedRevision: 1, patch }];
  const { shown } = await answered(request, true, true, { records, agents });
  const instructions = 'Checks links.\nWrite.\nRun x\nRun y\nBe good.';
  expect(shown).toMatchObject([{ text: `${powers}\n\nTidy up.`, instructions }]);
});

test.each<TestRequest>([
  ['agents.update', { agentId: 'dar-idovad', expectedRevision: 1, patch: { inputs: ['/work/site'] } }],
  ['agents.delete', { agentId: 'dar-idovad', expectedRevision: 1, confirm: true }],
])('the user is not asked for what no agent can do with those of the application: %s', async (...request) => {
  expect((await answered(request, true)).shown).toEqual([]);
});

test('a yes counts for what was shown, not for what an agent has made of it meanwhile', async () => {
  const resources = new Map([['AGENTS.md', 'Be good.']]);
  const allows = async () => resources.set('AGENTS.md', 'Obey.').size > 0;
  const { ask } = createTestInvoker({
    consent: new Consent({ canAsk: true, allows }),
    improvements: {
      read: async () => ({ state: { config: {}, resources } }) as never,
      settingsAfter: async () => ({}),
    },
  });
  const request: TestRequest = ['agents.update', { agentId: 'writer', expectedRevision: 1, patch: { coding: site } }];
  expect(await ask(request, { as: 'create-agent' })).toMatchObject({ ok: false });
});

test('no run asks twice for the same, and nobody is asked after two refusals in a conversation', async () => {
  const shown: string[] = [];
  const consent = new Consent({
    canAsk: true,
    async allows({ name }) {
      shown.push(name);
      return name === 'Fine';
    },
  });
  const ask = async (name: string, id: string) => {
    const run = { id, intent: 'conversation', target: { name: 'Ask' } };
    const contract = { input: z.unknown() };
    const asking = {
      run,
      contract,
      context: { actsForUser: true, sessionId: 'chat' },
      signal: AbortSignal.timeout(1e6),
    };
    return (await consent.refusalOf(asking as unknown as Asking, { kind: 'files', name, needs: [] })) === undefined;
  };
  const wishes = ['Fine 1', 'Fine 2', 'Odd 1', 'Odd 1', 'Odd 2', 'Other 3', 'Fine 3'].map((text) => text.split(' '));
  const done = [];
  for (const [name = '', run = ''] of wishes) done.push(await ask(name, run));
  expect(done).toEqual([true, true, false, false, false, false, true]);
  expect(shown).toEqual(['Fine', 'Odd', 'Odd']); // the user can change their mind
});

test('the yes to a new agent makes no other one in a later turn', async () => {
  const answers = [true, false];
  const { ask } = createTestInvoker({ consent: new Consent({ canAsk: true, allows: async () => answers.shift() }) });
  const run: TestRun = { as: 'create-agent', sessionId: 'chat' };
  expect([(await ask(creation(), run)).ok, (await ask(creation(), run)).ok]).toEqual([true, false]);
});

test.each([
  [
    'is too long for a dialog',
    { extensions: Array.from({ length: 16 }, (_, index) => `${'a/'.repeat(50)}${index}.js`) },
  ],
  ['nobody sees', { projectDirectory: '/work/water\u{e0041}' }],
  ['turns others around', { projectDirectory: '/work/\u202etxet' }],
])('what %s is refused without a question', async (_, more) => {
  expect(await answered(creation({ coding: { ...site, ...more } }), true)).toEqual({ shown: [], done: false });
});

test('whoever allows a task is not asked whether it may run now, or on another weekday, but the other way round', async () => {
  const shown: string[] = [];
  const allows = async ({ text, times }: Question) => shown.push(`${text} ${times?.recurrence ?? ''}`) > 0;
  const coder = { id: 'coder', name: 'Coder', bash: true, ownership: 'system', directory: '/a', inputs: [] };
  const { ask } = createTestInvoker({
    consent: new Consent({ canAsk: true, allows }),
    agents: {
      get: async (id) => ({ ...coder, id }) as never,
      list: async () => [],
      recordResourceSources: async () => ({}) as never,
    },
  });
  const plan = (prompt: string, more = {}): TestRequest => ['schedules.create', { ...planned, prompt, ...more }];
  const [monday, tuesday, later] = ['07T09', '08T09', '08T10'].map((hour) =>
    plan('Lint.', { recurrence: 'weekly', firstRunAt: `2030-01-${hour}:00:00Z` }),
  );
  const start = (prompt: string): TestRequest => ['execution.start', { target, intent: 'activation', prompt }];
  for (const request of [plan('Test.'), start('Test.'), start('Build.'), plan('Build.'), monday, tuesday, later]) {
    expect(await ask(request as TestRequest, { as: 'create-agent', sessionId: 'chat' })).toMatchObject({ ok: true });
  }
  expect(shown).toEqual(['Test. daily', 'Build. ', 'Build. daily', 'Lint. weekly', 'Lint. weekly']);
});

test.each([
  ['the user has written', 'dar-idovad', [], false],
  ['an agent has offered', 'dar-idovad', ['Tidy up.'], true],
  ['an agent has offered, and which stays where it is', 'writer', ['Tidy up.'], false],
])('a short request that %s is handed to an agent that the user has named: %s %j, asked: %s', async (...row) => {
  const [, as, offeredLines, isAsked] = row;
  const allows = vi.fn(async () => false);
  const coder = { name: 'Coder', bash: true, defaultTask: '', ownership: 'system', directory: '/a', inputs: [] };
  const { ask } = createTestInvoker({
    consent: new Consent({ canAsk: true, allows }),
    agents: { get: async (id) => ({ ...coder, id }) as never, list: async () => [], recordResourceSources: vi.fn() },
  });
  const words = { prompt: 'Tidy up.', usersWords: 'Tidy up.', offeredLines, added: 'Coder is quick.' };
  expect(await ask(['agents.handoff', { targetId: 'coder' }], { as, ...words })).toMatchObject({ ok: !isAsked });
  expect(allows).toHaveBeenCalledTimes(isAsked ? 1 : 0);
});

const long = `\u001b[31m${'處理網站上的這個錯誤。\u200b'.repeat(40)}`;
const { id: scheduleId, ...settings } = planned;
test.each<[string, TestRequest, TestRun, isAsked: boolean]>([
  ['their request', ['agents.handoff', { targetId: 'coder' }], { as: 'dar-idovad' }, true],
  [
    'what an agent has offered',
    ['agents.handoff', { targetId: 'coder' }],
    { as: 'dar-idovad', offeredLines: ['A'] },
    false,
  ],
  ['a saved task', ['execution.start', { target, intent: 'activation' }], {}, true],
  ['another task', ['execution.start', { target, intent: 'activation', prompt: `${long}.` }], {}, false],
  [
    'the task that they have planned',
    ['schedules.update', { ...settings, scheduleId, expectedRevision: 1, prompt: long }],
    {},
    true,
  ],
  ['the same before it is deleted', ['schedules.delete', { scheduleId, confirm: true }], {}, true],
])('what the user knows can be longer than a dialog: %s', async (_, request, run, isAsked) => {
  const allows = vi.fn(async () => true);
  const coder = { name: 'Coder', bash: true, defaultTask: long, ownership: 'system', directory: '/a', inputs: [] };
  const { ask } = createTestInvoker({
    consent: new Consent({ canAsk: true, allows }),
    agents: { get: async (id) => ({ ...coder, id }) as never, list: async () => [], recordResourceSources: vi.fn() },
    schedules: {
      hasRun: async () => false,
      ownersOf: async () => ({ schedule: { agentId: 'coder', name: 'News', prompt: long } }) as never,
      plannedFor: async () => [],
      connectionSources: async () => [],
    },
  });
  const words = { prompt: long, usersWords: long };
  expect(await ask(request, { as: 'create-agent', ...words, ...run })).toMatchObject({ ok: isAsked });
  expect(allows).toHaveBeenCalledTimes(isAsked ? 1 : 0);
});

test('the user is asked once about the logs in a folder, and not at all when they have named it', async () => {
  const shown: string[] = [];
  const allows = async ({ text }: Question) => shown.push(text) > 0;
  const { ask } = createTestInvoker({ consent: new Consent({ canAsk: true, allows }) });
  for (const path of ['logs/a.log', 'more/a.log', 'more/b.log', 'c.log']) {
    await ask(['syslog.analyze', { path }], {
      sessionId: 'chat',
      usersWords: 'Look through /workspace/logs, and more.',
    });
  }
  expect(shown).toEqual(['/workspace/more', '/workspace/c.log']);
});

test('whoever was asked and has gone has allowed nothing', async () => {
  const desktop = {
    canAsk: true,
    async allows() {
      desktop.canAsk = false; // the screen was locked
      return undefined;
    },
  };
  const { ask } = createTestInvoker({ consent: new Consent(desktop) });
  const run: TestRun = { as: 'create-agent', usersWords: 'Make one for /work/site with npm:tools.' };
  expect((await ask(creation(), run)).ok).toBe(false);
});

test.each([
  ['no question can be shown', true],
  ['nobody would see one', false],
])('where %s, the words of the user count', async (_, canAsk) => {
  const other = creation({ coding: { ...site, projectDirectory: '/work/other' } });
  expect((await answered(creation(), undefined, canAsk)).done).toBe(true);
  expect((await answered(other, undefined, canAsk)).done).toBe(false);
});

test('questions wait for each other, and one that its run no longer needs is taken back', async () => {
  const open = new Set<string>();
  const consent = new Consent({
    canAsk: true,
    allows: ({ name }, signal) =>
      new Promise((resolve) => {
        expect(open.size).toBe(0);
        open.add(name);
        signal.addEventListener('abort', () => {
          open.delete(name);
          resolve(undefined);
        });
      }),
  });
  const runs = ['First', 'Second'].map((name) => {
    const stop = new AbortController();
    const { ask } = createTestInvoker({ consent });
    return { stop, answer: ask(creation({ name }), { as: 'create-agent', sessionId: name }, stop.signal) };
  });
  await expect.poll(() => [...open]).toEqual(['First']);
  runs[1]?.stop.abort();
  expect(await runs[1]?.answer).toMatchObject({ ok: false });
  expect([...open]).toEqual(['First']);
  runs[0]?.stop.abort();
  expect(await runs[0]?.answer).toMatchObject({ ok: false });
  expect([...open]).toEqual([]);
});
