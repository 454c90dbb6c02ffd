import { mkdtemp, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { AgentStore } from '../store/agent-store.js';
import { DECISIONS, DECISIONS_FILE } from '../store/assistant-files.js';
import { AgentMemory } from './agent-memory.js';

const agentId = 'dar-idovad';
let root: string;
let agents: AgentStore;
let directory: string;
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'memory-'));
  agents = new AgentStore(() => root);
  await agents.bootstrap();
  ({ directory } = await agents.get(agentId));
});
afterAll(() => rm(root, { recursive: true }));

let memory: AgentMemory;
beforeEach(async () => {
  await rm(fileOf(), { force: true });
  await rm(decisions(), { force: true });
  await writeFile(decisions(), DECISIONS);
  memory = new AgentMemory(agents);
});

const fileOf = () => join(directory, '.ruravo', 'memory.json');
const decisions = () => join(directory, DECISIONS_FILE);
const read = (offset = 0, expectedRevision?: number) => memory.read({ agentId, offset, expectedRevision });
const quoted = (key: string, expectedRevision: number) => ({
  agentId,
  key,
  expectedRevision,
  sourceQuote: 'Remember it.',
});
const save = (key: string, text: string, revision: number) => memory.save({ ...quoted(key, revision), text });
const edit = (key: string, revision: number, ...edits: [string, string][]) =>
  memory.save({ ...quoted(key, revision), edits: edits.map(([oldText, newText]) => ({ oldText, newText })) });
const refused = (code: string, message: string) => expect.objectContaining({ code, message });

test('what a run with accounts has noted is not for every model', async () => {
  const connectionSources = [{ connectionId: crypto.randomUUID(), capabilities: ['mail.read'] }];
  await save('tone', 'Be brief.', 0);
  await memory.save({ ...quoted('boss', 1), text: 'Ada.' }, { executionId: 'run', connectionSources });
  await edit('boss', 2, ['Ada', 'Ida']);
  expect(await memory.snapshot(agentId, async () => false)).toMatchObject({ content: '## tone\nBe brief.' });
  expect(await memory.snapshot(agentId, async () => true)).toMatchObject({ content: expect.stringContaining('Ida') });
});

test('a change takes place at the revision that its author has read, and nowhere else', async () => {
  const empty = { agentId, revision: 0, legacyImport: 'complete', content: '', nextOffset: 0, complete: true };
  expect(await read()).toEqual(empty);
  const writers = await Promise.allSettled(['a', 'b', 'c'].map((text) => save('report', text, 0)));
  expect(writers.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'rejected']);
  await save('tone', 'Be $& brief.', 1);
  await memory.save({ ...quoted('report', 2), text: 'Use HTML.' }, { executionId: 'run-1', connectionSources: [] });
  // Each edit finds what the one before has left, and "$&" is text like any other.
  await edit('tone', 3, ['brief', 'kind'], ['kind.', "$' polite."]);
  expect(await read(0, 4)).toMatchObject({ revision: 4, content: "## report\nUse HTML.\n\n## tone\nBe $& $' polite." });

  const before = await readFile(fileOf(), 'utf8');
  const stale = 'Memory changed. Read the latest revision before retrying.';
  await expect(save('tone', 'x', 3)).rejects.toEqual(refused('AGENT_CONFLICT', stale));
  await expect(read(0, 3)).rejects.toEqual(refused('AGENT_CONFLICT', 'Memory changed; restart reading at offset 0.'));
  const repeated = edit('tone', 4, ['$', 'x']);
  await expect(repeated).rejects.toEqual(
    refused('AGENT_CONFLICT', 'Memory edit must match exactly once; read current text.'),
  );
  await expect(edit('none', 4, ['a', 'b'])).rejects.toThrow('Read an existing entry before editing it.');
  await expect(edit('report', 4, ['Use HTML.', ' '])).rejects.toThrow('Use forget to remove an entire memory entry.');
  await expect(memory.forget(quoted('none', 4))).rejects.toThrow('Memory key was not found.');
  expect(await readFile(fileOf(), 'utf8')).toBe(before);

  await memory.forget(quoted('report', 4));
  const { entries, events } = JSON.parse(await readFile(fileOf(), 'utf8'));
  expect(entries).toMatchObject([{ key: 'tone' }]);
  expect(events).toHaveLength(5);
  expect(events[2]).toMatchObject({ action: 'save', key: 'report', executionId: 'run-1' });
  expect(events[4]).toEqual({ revision: 5, action: 'forget', key: 'report', at: expect.any(String) });
});

test('there is room for fifty entries or 16,000 bytes, beside the earlier decisions', async () => {
  const earlier = 'Decided: 日'.repeat(2_000);
  await writeFile(decisions(), earlier);
  const full = 'Memory is full. Consolidate existing entries before adding more.';
  for (const revision of [0, 1, 2, 3]) await save(`long-${revision}`, 'a'.repeat(3_980), revision);
  await expect(save('one-more', 'a'.repeat(30), 4)).rejects.toEqual(refused('AGENT_INVALID', full));
  for (let revision = 4; revision < 8; revision++) await save(`long-${revision - 4}`, 'a', revision);
  for (let revision = 8; revision < 53; revision++) await save(`short-${revision}`, 'a', revision);
  await expect(save('one-more', 'a', 53)).rejects.toEqual(refused('AGENT_INVALID', full));

  let text = '';
  for (let page = await read(); ; page = await read(page.nextOffset)) {
    expect(Buffer.byteLength(JSON.stringify(page.content))).toBeLessThanOrEqual(5_000);
    text += page.content;
    if (page.complete) break;
  }
  expect(text).toMatch(`## legacy-decisions\n${earlier}\n\n## long-0\na`);
});

test('a page never begins inside a character', async () => {
  await save('k', '😀', 0);
  const middle = '## k\n'.length + 1;
  for (const offset of [middle, middle + 2]) {
    await expect(read(offset)).rejects.toEqual(refused('AGENT_INVALID', 'Invalid memory page offset.'));
  }
  expect(await read(middle + 1)).toMatchObject({ content: '', complete: true });
});

// Put together here, so that no scanner takes this file for a leak.
const token = (prefix: string) => `the token ${prefix}${'a1'.repeat(8)} of the lab`;
test.each([
  ['-----BEGIN OPENSSH', 'PRIVATE KEY-----'].join(' '),
  ...['sk-', 'ghp_', 'github_pat_', 'xoxb-'].map(token),
  'The Password : tulip',
  'api key=tulip',
  'ACCESS_TOKEN=tulip',
])('no credential gets in, wherever it stands: %s', async (secret) => {
  const never = refused('AGENT_INVALID', 'Do not save credentials in Agent memory.');
  await expect(save('k', secret, 0)).rejects.toEqual(never);
  await expect(memory.save({ ...quoted('k', 0), text: 'x', sourceQuote: secret })).rejects.toEqual(never);
  await expect(memory.forget({ ...quoted('k', 0), sourceQuote: secret })).rejects.toEqual(never);
  await save('k', 'HERE', 0);
  const middle = secret.length >> 1; // neither half is one
  await expect(
    edit('k', 1, ['HERE', `${secret.slice(0, middle)}HERE`], ['HERE', secret.slice(middle)]),
  ).rejects.toEqual(never);
  expect(await read()).toMatchObject({ content: '## k\nHERE' });
});

test('words about credentials are no credentials', async () => {
  await save('k', 'Ask before you change a password. Sort the task-list: risk-assessment-for-the-lab first.', 0);
});

test.each<[string, () => Promise<void>]>([
  ['with a credential', () => writeFile(decisions(), '# User decisions\n\nPassword: tulip')],
  [
    'behind a link',
    async () => {
      await rename(decisions(), join(root, 'elsewhere'));
      await symlink(join(root, 'elsewhere'), decisions());
    },
  ],
])('earlier decisions %s stay outside, and the user can have them skipped for good', async (_name, prepare) => {
  await prepare();
  expect(await read()).toMatchObject({ legacyImport: 'rejected', content: '', revision: 0 });
  await save('k', 'x', 0);
  await memory.forget(quoted('legacy-decisions', 1));
  const content = '## k\nx';
  expect(await memory.snapshot(agentId, async () => true)).toEqual({
    legacyImport: 'skipped',
    revision: 2,
    content,
    complete: true,
  });
  await expect(memory.forget(quoted('legacy-decisions', 2))).rejects.toThrow('Memory key was not found.');
});

test('a damaged memory is neither read nor written over', async () => {
  await writeFile(fileOf(), '{"version":1,"entries":[{"key"');
  await expect(save('k', 'x', 0)).rejects.toThrow('is not valid');
  expect(await readFile(fileOf(), 'utf8')).toBe('{"version":1,"entries":[{"key"');
});
