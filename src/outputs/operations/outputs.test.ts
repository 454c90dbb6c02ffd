import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';
import { sha256 } from '../../kernel/json.js';

let host: Awaited<ReturnType<typeof openTestHost>>;
beforeEach(async () => {
  host = await openTestHost();
});

const write = (path: string, content = 'x', more = {}) =>
  host.data('output.write', { path, content }, { idempotencyKey: crypto.randomUUID(), ...more });
const allPaths = async () =>
  (await host.data('output.list', { flat: true })).entries.map(({ path }: { path: string }) => path);

test('a write needs its key, and answers a repetition after a restart', async () => {
  const { ask, data, directory } = host;
  const request = { path: 'notes/a.md', content: 'a' };
  expect(await ask('output.write', request)).toMatchObject({
    error: { code: 'INVALID_REQUEST', invalidParameters: ['idempotencyKey'] },
  });
  const written = await data('output.write', request, { idempotencyKey: 'k' });
  await host.close();
  host = await openTestHost({ folder: directory });
  expect(await host.data('output.write', request, { idempotencyKey: 'k' })).toEqual(written);
  const full = 'x'.repeat(32_000);
  expect(
    await host.ask(
      'output.write',
      { path: 'é'.repeat(200), content: `${full.slice(300)}${'é'.repeat(300)}` },
      { idempotencyKey: 'l' },
    ),
  ).toMatchObject({
    error: { message: expect.stringContaining('exceeds 32 KiB') },
  });
});

test('what a run publishes by request bears its name, in its own folder', async () => {
  const agent = {
    agentId: 'create-agent',
    executionId: 'run',
    workspace: host.directory,
    root: join(host.directory, 'earlier'),
    connectionSources: [],
  };
  expect(await write('a.md', 'a', { agent })).toMatchObject({ attribution: { source: 'agent', executionId: 'run' } });
  expect(await readFile(join(host.directory, 'earlier', 'a.md'), 'utf8')).toBe('a');
  expect(await allPaths()).toEqual([]);
});

test('the files of an agent outlive it, apart from the others', async () => {
  const agentId = await host.createAgent({ name: 'Report' });
  const kept = await host.createAgent({ name: 'Kept' });
  for (const id of [agentId, kept]) {
    await host.data('output.write', { path: 'a.md', agentId: id, content: '' }, { idempotencyKey: id });
  }
  await host.data('agents.delete', { agentId, expectedRevision: 1, confirm: true });
  const removed = expect.stringMatching(new RegExp(`^removed/[^/]+/agents/${agentId}/a.md$`));
  expect((await allPaths()).sort()).toEqual([`agents/${kept}/a.md`, removed]);
  expect(await host.data('output.groups')).toMatchObject({ agentIds: ['__removed__', null] });
});

test('a look at the list puts orphans aside, but nothing while the registry is gone', async () => {
  const registry = join(host.directory, '.ruravo', 'agents.json');
  const left = join(host.directory, 'output', 'agents', crypto.randomUUID());
  await mkdir(left, { recursive: true });
  await writeFile(join(left, 'a.md'), '');
  const agents = await readFile(registry);
  await rm(registry);
  expect(await allPaths()).toEqual([expect.stringMatching(/^agents/)]);
  await writeFile(registry, agents);
  expect(await allPaths()).toEqual([expect.stringMatching(/^removed/)]);
});

test('the user chooses where a copy goes, and sees a file in its folder', async () => {
  const { desktop, data, ask, directory } = host;
  await write('notes/a.md', 'a');
  expect(await data('output.saveAs', { path: 'notes/a.md' })).toEqual({ saved: false, destination: null });
  expect(desktop.opened).toMatchObject([{ path: 'a.md' }]);
  desktop.answer = () => join(directory, 'copy.md');
  expect(await data('output.saveAs', { path: 'notes/a.md' })).toEqual({ saved: true, destination: desktop.answer() });
  expect(await readFile(join(directory, 'copy.md'), 'utf8')).toBe('a');
  expect(await ask('output.saveAs', { path: 'b.md' })).toMatchObject({ error: { code: 'OUTPUT_NOT_FOUND' } });
  expect(desktop.opened).toHaveLength(2);

  expect(await data('output.reveal', { path: 'notes/a.md' })).toEqual({ revealed: true });
  expect(desktop.opened.at(-1)).toBe(join(directory, 'output', 'notes', 'a.md'));
  desktop.answer = () => {
    throw new Error('There is no file manager.');
  };
  expect(await ask('output.reveal', { path: 'notes/a.md' })).toMatchObject({
    error: { code: 'OUTPUT_WRITE_FAILED', message: expect.stringContaining('file manager is unavailable') },
  });
});

test('a failure tells what is certain and where to look', async () => {
  const { ask, directory } = host;
  await write('a.md', 'a');
  const request = { path: 'a.md', expectedSha256: sha256('b'), confirm: true };
  expect(await ask('output.delete', request)).toMatchObject({
    error: { code: 'OUTPUT_MATCH_CONFLICT', partialState: 'unchanged' },
  });
  expect(await ask('output.list', { directory: 'a.md' })).toMatchObject({
    error: { code: 'OUTPUT_WRITE_FAILED', partialState: 'unknown' },
  });
  expect(await ask('settings.update', { outputDirectory: join(directory, '.ruravo') })).toMatchObject({
    error: { code: 'OUTPUT_PATH_INVALID', nextActions: [{ type: 'operation', value: 'settings.get' }] },
  });
  await writeFile(join(directory, 'output/.ruravo/manifest.json'), '{"files": [');
  expect(await allPaths()).toEqual(['a.md']);
});
