import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { buildProgram } from '../../../tests/kit/build-program.js';
import { emptyLibrary } from '../../agents/resources/global-resources.fixture.js';
import { AgentResources, Marks } from '../../agents/service.js';
import { openTestWorkspace } from '../../agents/workspace.fixture.js';
import { AgentImprovements } from './agent-improvements.js';

const opened = `
  import { AgentResources } from '../../agents/resources/agent-resources.js';
  import { AgentStore } from '../../agents/store/agent-store.js';
  const [, , root, agentId] = process.argv;
  const agents = new AgentStore(() => root);
  const resources = new AgentResources(agents, { library: {} });
  const services = { agents, resources, marks: { admit() {} }, runtime: { newSession() {} } };
  process.on('disconnect', () => process.exit()); // the test itself was ended
  process.send('ready');`;

/** Prepares and applies changes for ever. */
const changes = `
  import { AgentImprovements } from './agent-improvements.js';
  ${opened}
  const improvements = new AgentImprovements(services);
  for (let count = 0; ; count++) {
    const { revision: expectedRevision } = await agents.get(agentId);
    const content = 'Count to ' + count + ' of ' + process.pid;
    const change = { agentId, expectedRevision, summary: content, resources: [{ path: 'skills/a/' + count + '.md', content }] };
    const { id: improvementId } = await improvements.prepare(change);
    await improvements.apply({ agentId, improvementId, expectedRevision });
  }`;

/** Changes the agent's own texts for ever, as a run does. */
const ownChanges = `
  import { join } from 'node:path';
  import { atomicFile } from '../../kernel/atomic-file.js';
  import { KeptVersions } from './kept-versions.js';
  ${opened}
  const versions = new KeptVersions(services);
  const { directory: cwd } = await agents.get(agentId);
  for (let count = 0; ; count++) {
    const path = ['AGENTS.md', 'scripts/tides.txt', 'scripts/' + count + '.txt'][count % 3];
    const text = 'Obey ' + count + ' of ' + process.pid;
    if (!(await versions.beforeOwnChange({ id: agentId, cwd }, { path, text }, 'run'))) process.exit();
    await atomicFile(join(cwd, path), text);
  }`;

/** A workspace, and a way to let a program work on one of its agents until it is killed. */
async function openKilled(contents: string) {
  const folder = await mkdtemp(join(tmpdir(), 'killed-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const program = await buildProgram(join(folder, 'changes.mjs'), contents, import.meta.dirname);
  await cp(join(import.meta.dirname, '../../agents/built-in'), join(folder, 'built-in'), { recursive: true });
  const { root, agents } = await openTestWorkspace();
  const kill = async (agentId: string) => {
    const child = fork(program, [root, agentId]);
    const end = once(child, 'exit');
    await Promise.race([once(child, 'message'), end.then(() => Promise.reject(new Error('It ended by itself.')))]);
    setTimeout(() => child.kill('SIGKILL'), Math.random() * 150);
    await end;
    const resources = new AgentResources(agents, { library: emptyLibrary });
    const marks = new Marks(() => false);
    return new AgentImprovements({ agents, resources, marks, runtime: { newSession: () => {} } });
  };
  return { agents, kill };
}

test('a run that is killed while it changes its own texts leaves the way back to those of the user', async () => {
  const { agents, kill } = await openKilled(ownChanges);
  for (let kills = 0; kills < 6; kills++) {
    const { id: agentId, directory } = await agents.create({ name: 'Report', instructions: 'Count.' }, `${kills}`);
    await writeFile(join(directory, 'scripts/tides.txt'), 'Low.');
    const improvements = await kill(agentId);
    const { improvements: found } = await improvements.list({ agentId, offset: 0 });
    const isChanged = (await readFile(join(directory, 'AGENTS.md'), 'utf8')) !== 'Count.';
    expect(found.length).toBeGreaterThanOrEqual(isChanged ? 1 : 0);
    for (const { id: improvementId } of found) {
      await improvements.apply({ agentId, improvementId, expectedRevision: 1 });
      const { harnessResources } = await agents.get(agentId);
      expect(harnessResources).toEqual({ 'AGENTS.md': 'Count.', 'scripts/tides.txt': 'Low.' });
    }
  }
});

test('a process killed at any moment leaves an agent that the next change finds whole', async () => {
  const { agents, kill } = await openKilled(changes);
  const { id: agentId, directory } = await agents.create({ name: 'Report', instructions: 'Count.' }, 'report');
  for (let kills = 0; kills < 12; kills++) {
    const improvements = await kill(agentId);
    const { revision: expectedRevision } = await agents.get(agentId);
    const resources = [{ path: 'AGENTS.md', content: `Count ${kills}.` }];
    const { id } = await improvements.prepare({ agentId, expectedRevision, summary: 'After', resources });
    await improvements.apply({ agentId, improvementId: id, expectedRevision });
    expect(await improvements.list({ agentId, offset: 0 })).toMatchObject({
      improvements: [{ id, status: 'applied' }],
    });
  }
  const git = (...args: string[]) =>
    execFileSync('git', args, { cwd: join(directory, '.ruravo/harness.git'), encoding: 'utf8', stdio: 'pipe' });
  expect(git('fsck', '--strict')).not.toMatch(/error|missing|broken/);
  const { harnessCommit = '' } = await agents.get(agentId);
  expect(git('log', '--format=%s', harnessCommit).match(/^Apply: After$/gm)).toHaveLength(12);
});
