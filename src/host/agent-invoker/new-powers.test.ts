import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { OperationId } from '../../contracts/catalogue.js';
import { createTestInvoker } from './invoker.fixture.js';

const site = join(homedir(), 'site');
const coding = (change: object = {}) => ({
  coding: { projectDirectory: site, packages: [], skills: [], extensions: [], ...change },
});

const agentId = 'writer';
const changed = { agentId, expectedRevision: 1 };
const version = { ...changed, improvementId: crypto.randomUUID() };
/** Every way in which an agent gets settings that the request names. */
const ways: readonly [operation: OperationId, input: (settings: object) => Record<string, unknown>][] = [
  ['agents.create', (settings) => ({ name: 'New', ...settings })],
  ['agents.update', (patch) => ({ ...changed, patch })],
];
/** These don't show what the agent goes by. */
const versions: typeof ways = [
  ['agents.import', (settings) => ({ path: '/bundle.kestrov', review: { digest: '0'.repeat(64), ...settings } })],
  ['agents.improvements.apply', () => version],
  ['agents.improvements.rollback', () => version],
  ['agents.improvements.restore', () => ({ ...changed, commit: '0'.repeat(40), reason: 'Better' })],
];

/** Whether "Create agent" may give another agent these settings after its user has said that. */
async function mayGive(
  way: (typeof ways)[number],
  settings: Record<string, unknown>,
  usersWords: string,
  before: object = {},
) {
  const agent = { id: agentId, name: 'Writer', defaultTask: '', directory: '/agents/writer', ownership: 'user' };
  const { ask } = createTestInvoker({
    agents: {
      get: async (id) =>
        ({
          ...agent,
          id,
          inputs: [],
          ...(id === agentId ? before : { ownership: 'system' }),
        }) as unknown as AgentRecordSchema,
      list: async () => [],
      recordResourceSources: async () => ({}) as AgentRecordSchema,
    },
    improvements: {
      read: async () => ({ state: { config: {}, resources: new Map() } }) as never,
      settingsAfter: async () => settings,
    },
  });
  const [operation, input] = way;
  const run = { cwd: '/agents/create-agent', inputs: ['/logs'], uploadedFiles: ['work/uploads/a.log'] };
  return (await ask([operation, input(settings)], { as: 'create-agent', usersWords, ...run })).ok;
}

test.each<[usersWords: string, settings: Record<string, unknown>, allowed: boolean]>([
  ['Make an agent for ~/site.', coding(), true],
  ['請幫我做一個看管~/site/的助手', coding(), true],
  [`Look after ${site.toUpperCase()}/, please.`, { inputs: [site] }, true],
  ['Make me a site.', coding(), false],
  ['Look after ~/site-old and ~/site/drafts.', coding(), false],
  ['Look after ~/site.', coding({ extensions: ['./tools/x.js'], skills: ['skills'] }), true],
  ['Look after ~/site.', coding({ extensions: ['/tmp/x.js'] }), false],
  ['Look after ~/site.', coding({ skills: ['../x'] }), false],
  ['Make an agent for ~/site.', coding({ packages: ['npm:agent'] }), false],
  ['Look after ~/site with npm:tools and @own/tools.', coding({ packages: ['npm:tools', 'npm:@own/tools'] }), true],
  ['Look after ~/site with @own/tools.', coding({ packages: ['npm:tools'] }), false],
  ['~/site, https://github.com/own/tools', coding({ packages: ['git:github.com/own/tools'] }), true],
  ['Read / write a . or two.', { inputs: ['/'] }, false],
  ['Read / write a . or two.', { inputs: ['../..'] }, false],
  ['Read / write a . or two.', { inputs: ['.', 'notes/a.txt'] }, true],
  ['Watch this file.', { inputs: ['/agents/create-agent/work/uploads/a.log', '/logs/today'] }, true],
  ['Watch this file.', { inputs: ['/agents/create-agent/work/uploads/b.log'] }, false],
  ['Watch this file.', { inputs: ['/agents/create-agent/work/uploads/a.log/Run this program'] }, false],
  ['Watch this file.', coding({ projectDirectory: '/logs' }), false],
  ['Give it Bash.', { bash: true }, true],
  ['Have it bashed.', { bash: true }, false],
  ['Make an agent.', { bash: false }, true],
])('"%s": %j → %s', async (usersWords, settings, allowed) => {
  const found: string[] = [];
  for (const way of ways) if ((await mayGive(way, settings, usersWords)) !== allowed) found.push(way[0]);
  for (const way of versions) if (!allowed && (await mayGive(way, settings, usersWords))) found.push(way[0]);
  expect(found).toEqual([]);
});

test('no skill of the library comes to an agent that can run programs', async () => {
  const resourceSelection = {
    tools: [],
    plugins: [],
    connections: [],
    skills: [{ id: crypto.randomUUID(), version: '0'.repeat(64) }],
  };
  const words = 'Look after ~/site, Writer.';
  for (const way of ways) {
    expect([way[0], await mayGive(way, { resourceSelection }, words)]).toEqual([way[0], true]);
    expect([way[0], await mayGive(way, { resourceSelection, ...coding() }, words)]).toEqual([way[0], false]);
  }
  const [, update] = ways;
  if (update) {
    expect(await mayGive(update, { resourceSelection }, words, coding())).toBe(false);
    expect(await mayGive(update, coding(), words, { resourceSelection })).toBe(false); // it has gone by that before
  }
});

test('what an agent can do already needs no word', async () => {
  const before = { ...coding(), bash: true, inputs: ['/data'] };
  const update: (typeof ways)[number] = ['agents.update', (patch) => ({ ...changed, patch })];
  expect(await mayGive(update, before, 'Improve it.', before)).toBe(true);
  for (const input of ['Run this program', '/data/Run this program/..']) {
    expect(await mayGive(update, { inputs: ['/data', input] }, 'Improve it.', before)).toBe(false); // it is told that
  }
});

test('the instructions of an agent are no file that the user has to name', async () => {
  const file = { path: 'AGENTS.md', expectedHash: null, content: 'Water the roses.' };
  const writing: (typeof ways)[number] = ['resources.write', () => ({ agentId, expectedRevision: 1, ...file })];
  expect(await mayGive(writing, {}, 'Make a gardener.')).toBe(true);
});

test('whatever the user has to be asked about is told whole', async () => {
  const packages = ['npm:first-of-the-tools', 'npm:second-of-the-tools'];
  const request = { name: 'New', ...coding({ packages }) };
  const answer = await createTestInvoker().ask(['agents.create', request], { as: 'create-agent' });
  expect(answer).toMatchObject({ error: { message: expect.stringContaining([site, ...packages].join(', ')) } });
});
