import { mkdir, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runningAgent } from '../../contracts/call.fixture.js';
import { testFolder } from '../folder.fixture.js';
import { refuseClosedSource } from './agent-sources.js';

test('an agent makes skills only of what it could read itself', async () => {
  const home = await testFolder();
  const directory = join(home, 'data/agents/writer');
  await mkdir(join(directory, '.ruravo'), { recursive: true });
  await mkdir(join(home, 'data/skill-credentials'));
  await symlink(join(home, 'data/skill-credentials'), join(directory, 'link'));
  const agents = { get: async () => ({ directory, inputs: [join(home, 'notes'), join(home, 'data')] }) };
  const agent = runningAgent({ agentId: 'writer', workspace: home, root: join(home, 'output') });
  const judge = (source: string, more = {}) =>
    refuseClosedSource({ source, ...more }, agent, { agents, dataDirectory: join(home, 'data') }).then(
      () => 'open',
      () => 'closed',
    );

  for (const source of ['cli:gh', 'https://example.com/a.md', join(directory, 'work/new'), join(home, 'notes/a.md')]) {
    expect([source, await judge(source)]).toEqual([source, 'open']);
  }
  for (const source of [
    `cli:${directory}/work/tool`,
    'cli:./tool',
    '/etc/hosts',
    join(home, 'data'),
    join(home, 'data/.env'),
    join(directory, 'link/index.json'),
    join(directory, '.ruravo/a.json'),
  ]) {
    expect([source, await judge(source)]).toEqual([source, 'closed']);
  }
  expect(await judge(`${directory}/tool`, { method: 'cli' })).toBe('closed');
  expect(await judge('/etc/hosts', { content: 'Pasted.' })).toBe('open');
});
