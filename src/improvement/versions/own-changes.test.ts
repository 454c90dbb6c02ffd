import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { emptyLibrary } from '../../agents/resources/global-resources.fixture.js';
import { AgentResources, Marks } from '../../agents/service.js';
import { openTestWorkspace } from '../../agents/workspace.fixture.js';
import { AgentImprovements } from './agent-improvements.js';
import { KeptVersions } from './kept-versions.js';

async function openAgent() {
  const { agents } = await openTestWorkspace();
  const services = {
    agents,
    resources: new AgentResources(agents, { library: emptyLibrary }),
    marks: new Marks(() => false),
    runtime: { newSession: () => {} },
  };
  const { id: agentId, directory: cwd } = await agents.create({ name: 'Tides', instructions: 'Count.' }, 'tides');
  const versions = new KeptVersions(services);
  const improvements = new AgentImprovements(services);
  const user = (name: string, text: string) => writeFile(join(cwd, 'scripts', name), text);
  /** What a worker asks before it writes. */
  const announce = (name: string, text: string) =>
    versions.beforeOwnChange({ id: agentId, cwd }, { path: `scripts/${name}`, text }, 'run');
  return {
    cwd,
    user,
    announce,
    async run(name: string, text: string) {
      await announce(name, text);
      await user(name, text);
    },
    ways: async () => {
      const { improvements: first, nextOffset } = await improvements.list({ agentId, offset: 0 });
      return nextOffset === null
        ? first
        : [...first, ...(await improvements.list({ agentId, offset: 1 })).improvements];
    },
    async goBack(improvementId = '') {
      const { revision: expectedRevision } = await agents.get(agentId);
      await improvements.apply({ agentId, improvementId, expectedRevision });
      const { 'AGENTS.md': _, ...scripts } = (await agents.get(agentId)).harnessResources ?? {};
      return scripts;
    },
  };
}

test('a loop that writes scripts leaves one way back, also when its last write never came to the disk', async () => {
  const { user, run, announce, ways, goBack } = await openAgent();
  await user('tides.txt', 'Low.');
  await run('tides.txt', '1');
  await user('mine.txt', 'Mine.');
  for (const write of [announce, user]) await Promise.all(['a', 'b', 'c'].map((name) => write(name, name)));
  await run('tides.txt', '2');
  await announce('tides.txt', '3');
  const [way, ...others] = await ways();
  expect([way?.changedResources.length, others]).toEqual([4, []]);
  expect(await goBack(way?.id)).toEqual({ 'scripts/tides.txt': 'Low.', 'scripts/mine.txt': 'Mine.' });
});

test('what the user writes while a run changes the same script is a version of its own', async () => {
  const { user, run, ways, goBack } = await openAgent();
  await user('tides.txt', 'Low.');
  await run('tides.txt', '1');
  await user('tides.txt', 'Mine.');
  await run('tides.txt', '2');
  await run('tides.txt', '3');
  const [last, first] = await ways();
  await expect(goBack(first?.id)).rejects.toThrow('Agent configuration or resources changed');
  expect(await goBack(last?.id)).toEqual({ 'scripts/tides.txt': 'Mine.' });
});

test('a way back that was kept with a field of its own still leads back', async () => {
  const { cwd, user, run, ways, goBack } = await openAgent();
  await user('tides.txt', 'Low.');
  await run('tides.txt', '1');
  const folder = join(cwd, '.ruravo/improvements');
  const name = (await readdir(folder)).find((file) => file.endsWith('.json')) ?? '';
  const record = JSON.parse(await readFile(join(folder, name), 'utf8'));
  await writeFile(join(folder, name), JSON.stringify({ ...record, replaced: [] }));
  const [way] = await ways();
  expect(await goBack(way?.id)).toEqual({ 'scripts/tides.txt': 'Low.' });
});
