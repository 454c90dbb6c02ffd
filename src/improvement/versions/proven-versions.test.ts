import { readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { emptyLibrary } from '../../agents/resources/global-resources.fixture.js';
import { AgentResources, Marks } from '../../agents/service.js';
import { openTestWorkspace } from '../../agents/workspace.fixture.js';
import { AgentImprovements } from './agent-improvements.js';

type Workspace = Awaited<ReturnType<typeof openTestWorkspace>>;

const improvementsOf = ({ agents }: Workspace, marks = new Marks(() => false)) =>
  new AgentImprovements({
    agents,
    resources: new AgentResources(agents, { library: emptyLibrary }),
    marks,
    runtime: { newSession: () => {} },
  });
const resources = [{ path: 'AGENTS.md', content: 'Count twice.' }];

test('versions are read once in their lives to list them, and again when nobody remembers', async () => {
  const workspace = await openTestWorkspace();
  const restart = () => improvementsOf(workspace);
  const { id: agentId, directory } = await workspace.agents.create(
    { name: 'Report', instructions: 'Count.' },
    'report',
  );
  const { id } = await restart().prepare({ agentId, expectedRevision: 1, summary: 'Better', resources });
  const listed = () => restart().list({ agentId, offset: 0 });

  const repository = join(directory, '.ruravo/harness.git');
  await rename(join(repository, 'objects'), join(repository, 'away'));
  expect(await listed()).toMatchObject({ improvements: [{ id }] });
  await rename(join(repository, 'away'), join(repository, 'objects'));

  const digests = join(repository, 'digests');
  const text = await readFile(digests, 'utf8');
  await writeFile(digests, text.slice(0, 150)); // the disk was full in the middle of a line
  expect(await listed()).toMatchObject({ improvements: [{ id }] });

  const record = join(directory, `.ruravo/improvements/${id}.json`);
  await writeFile(record, (await readFile(record, 'utf8')).replace(/("afterHash":")./, '$1-'));
  await expect(listed()).rejects.toThrow('.json is not valid.');
});

test('work that is cancelled while its version is written changes nothing', async () => {
  const workspace = await openTestWorkspace();
  const marks = new Marks(() => false);
  const improvements = improvementsOf(workspace, marks);
  const { id: agentId, directory } = await workspace.agents.create(
    { name: 'Report', instructions: 'Count.' },
    'report',
  );
  const version = { agentId, expectedRevision: 1 };
  const { id: improvementId } = await improvements.prepare({ ...version, summary: 'Better', resources });

  const cancelling = new AbortController();
  vi.spyOn(marks, 'admit').mockImplementation(() => cancelling.abort()); // asked after the first look at the signal
  const source = { directory, fingerprint: '', signal: cancelling.signal };
  await expect(improvements.apply({ ...version, improvementId }, source)).rejects.toThrow('Improvement was cancelled.');
  expect(await workspace.agents.get(agentId)).toMatchObject({ revision: 1 });
});
