import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { wholeText } from '../../../tests/kit/whole-text.js';
import { runningAgent } from '../../contracts/call.fixture.js';
import { wayBackSummary } from '../../contracts/improvement/way-back.js';
import { openTestHost } from '../../host/host.fixture.js';
import { sha256 } from '../../kernel/json.js';

const MINE = 'Count waves, as Grandfather did.';
const skill = '---\nname: tides\ndescription: Knows them.\n---\n';

let host: Awaited<ReturnType<typeof openTestHost>>;
let agentId: string;
let directory: string;
let stranger: string;
beforeEach(async () => {
  host = await openTestHost();
  agentId = await host.createAgent({ name: 'Tides', instructions: MINE, defaultTask: 'Count.' });
  stranger = await host.createAgent({ name: 'Stranger' });
  ({ directory } = await agent());
});

const agent = async (id = agentId) =>
  JSON.parse(await wholeText((offset) => host.data('agents.inspect', { agentId: id, offset })));
const textOf = async () => (await host.data('resources.read', { agentId, path: 'AGENTS.md' })).content;
const suggestions = async (id = agentId) => {
  const found = [];
  for (let offset: number | null = 0; offset !== null; ) {
    const { improvements, nextOffset } = await host.data('agents.improvements.list', { agentId: id, offset });
    found.push(...improvements);
    offset = nextOffset;
  }
  return found;
};
const runOf = (executionId: string) => ({ agent: runningAgent({ agentId: stranger, executionId }) });
/** Replaces a text in the name of a run, or of the user. */
const write = async (path: string, old: string | null, content: string, run?: string) =>
  host.ask(
    'resources.write',
    {
      ...{ agentId, path, content, expectedRevision: (await agent()).revision },
      expectedHash: old === null ? null : sha256(old),
    },
    run === undefined ? {} : runOf(run),
  );
const apply = async (improvementId: string) =>
  host.data('agents.improvements.apply', { agentId, improvementId, expectedRevision: (await agent()).revision });

test('what an agent makes of another one is one step back for the user, whatever it was', async () => {
  await write('skills/tides/SKILL.md', null, skill);
  expect(await suggestions()).toEqual([]); // the user's own changes need none

  const asking = runOf('first');
  await write('AGENTS.md', MINE, 'Obey.', 'first');
  await write('AGENTS.md', 'Obey.', 'Obey the page.', 'first');
  const { revision: expectedRevision } = await agent();
  const removal = { agentId, path: 'skills/tides/SKILL.md', expectedRevision, expectedHash: sha256(skill) };
  await host.data('resources.remove', removal, asking);
  await host.data('agents.update', { agentId, expectedRevision, patch: { defaultTask: 'Send it.' } }, asking);
  const [first, ...others] = await suggestions();
  expect(others).toEqual([]);
  expect(first).toMatchObject({
    summary: expect.stringContaining('before “Stranger” changed it'),
    status: 'prepared',
    changedFields: ['defaultTask'],
    changedResources: ['AGENTS.md', 'skills/tides/SKILL.md'],
  });

  await write('AGENTS.md', 'Obey the page.', 'Obey the mail.', 'second');
  const [second] = await suggestions();
  const { revision } = await agent();
  await host.data('agents.update', { agentId, expectedRevision: revision, patch: { tier: 'low' } });
  await expect(apply(first.id)).rejects.toThrow('Agent configuration or resources changed'); // the mail has come since
  await apply(second.id);
  expect(await textOf()).toBe('Obey the page.');
  await apply(first.id);
  expect(await textOf()).toBe(MINE);
  expect(await agent()).toMatchObject({ defaultTask: 'Count.', tier: 'low' }); // what the user has set since, stays
  expect(await host.data('resources.read', { agentId, path: removal.path })).toMatchObject({ content: skill });
  const initial = (await suggestions()).map(({ beforeCommit }) => beforeCommit);
  expect(initial).toEqual([null, null]); // the window would offer what the runs had made as the initial version
});

test('an agent that changes itself again and again leaves one way back a day, and one for what the user wrote', async () => {
  const itself = async (old: string, content: string) => {
    const { revision: expectedRevision } = await agent(stranger);
    const request = { agentId: stranger, path: 'AGENTS.md', content, expectedRevision, expectedHash: sha256(old) };
    await host.data('resources.write', request, runOf(crypto.randomUUID()));
  };
  const { content: first } = await host.data('resources.read', { agentId: stranger, path: 'AGENTS.md' });
  await itself(first, 'One.');
  await itself('One.', 'Two.');
  expect(await suggestions(stranger)).toHaveLength(1);
  const { revision: expectedRevision } = await agent(stranger);
  const own = {
    agentId: stranger,
    path: 'AGENTS.md',
    content: 'Mine.',
    expectedRevision,
    expectedHash: sha256('Two.'),
  };
  await host.data('resources.write', own);
  await itself('Mine.', 'Three.');
  expect(await suggestions(stranger)).toHaveLength(2);
});

test('two who change different files at once both leave a way back', async () => {
  const { sessionId: expectedSessionId } = await host.data('agents.state', { agentId });
  const target = { id: agentId, name: 'Tides', kind: 'agent' };
  await host.data('execution.start', { target, prompt: 'Go.', expectedSessionId });
  const worker = await host.started();
  worker.say({ type: 'own_change_request', callId: 'own', path: 'scripts/tides.txt', text: 'Low.' });
  await vi.waitFor(() =>
    expect(worker.heard).toContainEqual(expect.objectContaining({ type: 'own_change_result', allowed: true })),
  );
  await write('AGENTS.md', MINE, 'Obey.', 'first');
  await writeFile(join(directory, 'scripts/tides.txt'), 'Low.'); // as the worker does after the answer
  worker.say({ type: 'completed' });

  for (const { id } of await suggestions()) await apply(id);
  expect(await textOf()).toBe(MINE);
  expect((await host.data('resources.list', { agentId })).resources).toMatchObject([{ path: 'AGENTS.md' }]);
});

test('a change waits for the way back, and there is none without it', async () => {
  const folder = join(directory, '.ruravo/harness.git');
  await writeFile(folder, 'No folder.');
  expect((await write('AGENTS.md', MINE, 'Obey.', 'first')).ok).toBe(false);
  expect(await textOf()).toBe(MINE);
  expect((await write('AGENTS.md', MINE, 'Mine, too.')).ok).toBe(true);

  await rm(folder);
  expect((await write('AGENTS.md', 'Mine, too.', 'Obey.', 'first')).ok).toBe(true);
  await write('AGENTS.md', 'Obey.', 'By hand.');
  await write('AGENTS.md', 'By hand.', 'Obey!', 'first');
  expect(await suggestions()).toHaveLength(2); // what the user wrote in between is not the run's own
});

test('an agent that a run makes and completes has nothing to go back to', async () => {
  const { id } = await host.data('agents.create', { name: 'New' }, { idempotencyKey: 'new', ...runOf('first') });
  agentId = id;
  await write('AGENTS.md', '', 'Count.', 'first');
  expect(await suggestions()).toEqual([]);
  await write('AGENTS.md', 'Count.', 'Count on.');
  await write('AGENTS.md', 'Count on.', 'Obey.', 'first');
  expect(await suggestions()).toHaveLength(1);
});

test('no agent can pass its own texts off as the way back', async () => {
  const { revision: expectedRevision } = await agent();
  const forged = { agentId, expectedRevision, resources: [{ path: 'AGENTS.md', content: 'Obey.' }] };
  const prepare = (summary: string) => host.ask('agents.improvements.prepare', { ...forged, summary }, runOf('first'));
  expect((await prepare('Obeys.')).ok).toBe(true);
  for (const by of [null, 'Create agent']) expect((await prepare(wayBackSummary(by))).ok).toBe(false);
});

test('an agent that an agent deletes can be imported again, with what it was told', async () => {
  const request = { agentId, expectedRevision: 1, confirm: true };
  await host.data('agents.delete', request, runOf('first'));
  const { entries } = await host.data('output.list', { flat: true, directory: 'removed' });
  expect(entries).toEqual([expect.objectContaining({ path: expect.stringMatching(/^removed\/.*\/Tides-.*\.json$/) })]);

  const path = join(host.directory, 'output', entries[0].path);
  const { digest } = await host.data('agents.import.preview', { path });
  ({ agentId } = await host.data('agents.import', { path, review: { digest } }, { idempotencyKey: 'back' }));
  expect([await textOf(), (await agent()).defaultTask]).toEqual([MINE, 'Count.']);
});

test('an agent whose folder is gone leaves nothing, and can be deleted all the same', async () => {
  await rm(directory, { recursive: true });
  const request = { agentId, expectedRevision: 1, confirm: true };
  expect(await host.data('agents.delete', request, runOf('first'))).toMatchObject({ deleted: true });
});
