import { execFileSync, fork } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { buildProgram } from '../../../tests/kit/build-program.js';
import { emptyLibrary } from '../../agents/resources/global-resources.fixture.js';
import { AgentResources, Marks } from '../../agents/service.js';
import { openTestWorkspace } from '../../agents/workspace.fixture.js';
import { AgentImprovements } from './agent-improvements.js';

/** Prepares and applies changes for ever. */
const changes = `
  import { AgentResources } from '../../agents/resources/agent-resources.js';
  import { AgentStore } from '../../agents/store/agent-store.js';
  import { AgentImprovements } from './agent-improvements.js';
  const [, , root, agentId] = process.argv;
  const agents = new AgentStore(() => root);
  const resources = new AgentResources(agents, { library: {} });
  const improvements = new AgentImprovements({
    agents, resources, marks: { admit() {} }, runtime: { newSession() {} },
  });
  process.on('disconnect', () => process.exit()); // the test itself was ended
  process.send('ready');
  for (let count = 0; ; count++) {
    const { revision: expectedRevision } = await agents.get(agentId);
    const content = 'Count to ' + count + ' of ' + process.pid;
    const change = { agentId, expectedRevision, summary: content, resources: [{ path: 'skills/a/' + count + '.md', content }] };
    const { id: improvementId } = await improvements.prepare(change);
    await improvements.apply({ agentId, improvementId, expectedRevision });
  }`;

test('a process killed at any moment leaves an agent that the next change finds whole', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'killed-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const program = await buildProgram(join(folder, 'changes.mjs'), changes, import.meta.dirname);
  await cp(join(import.meta.dirname, '../../agents/built-in'), join(folder, 'built-in'), { recursive: true });
  const { root, agents } = await openTestWorkspace();
  const { id: agentId, directory } = await agents.create({ name: 'Report', instructions: 'Count.' }, 'report');

  for (let kills = 0; kills < 12; kills++) {
    const child = fork(program, [root, agentId]);
    const end = once(child, 'exit');
    await Promise.race([once(child, 'message'), end.then(() => Promise.reject(new Error('It ended by itself.')))]);
    setTimeout(() => child.kill('SIGKILL'), Math.random() * 150);
    await end;
    const improvements = new AgentImprovements({
      agents,
      resources: new AgentResources(agents, { library: emptyLibrary }),
      marks: new Marks(() => false),
      runtime: { newSession: () => {} },
    });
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
