import { fork } from 'node:child_process';
import { once } from 'node:events';
import { cp, mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildProgram } from '../../tests/kit/build-program.js';
import { SYSTEM_AGENT_IDS } from '../contracts/agents/agent.js';
import { AgentStore } from './store/agent-store.js';

let folder: string;
let program: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'killed-'));
  program = await buildProgram(join(folder, 'changes.mjs'), changes, import.meta.dirname);
  await cp(join(import.meta.dirname, 'built-in'), join(folder, 'built-in'), { recursive: true });
});
afterAll(() => rm(folder, { recursive: true }));

/** Makes, changes and deletes agents for ever, and tells first what it is about to delete and then what it has kept. */
const changes = `
  import { randomUUID } from 'node:crypto';
  import { writeFile } from 'node:fs/promises';
  import { AgentStore } from './store/agent-store.js';
  process.on('disconnect', () => process.exit()); // the test itself was ended
  const tell = (message) => new Promise((resolve) => process.send(message, resolve));
  const store = new AgentStore(() => process.argv[2]);
  await tell({});
  await store.bootstrap();
  for (;;) {
    const agent = await store.create({ name: 'Report', instructions: 'Work.' }, randomUUID());
    await store.access(agent.id, {}, ({ directory }) => writeFile(directory + '/work/notes.md', agent.id));
    await tell({ made: agent.id });
    await store.update({ agentId: agent.id, expectedRevision: 1, patch: { purpose: 'Changed' } });
    if (Math.random() < 0.5) continue;
    await tell({ deleted: agent.id });
    await store.delete({ agentId: agent.id, expectedRevision: 2, confirm: true });
  }`;

/** Counted in what the process tells, so that a slow computer gets as far as a quick one. */
async function killWhileChanging(root: string, kept: Set<string>): Promise<void> {
  const child = fork(program, [root]);
  let until = Math.floor(Math.random() * 8);
  child.on('message', ({ made, deleted }: { made?: string; deleted?: string }) => {
    if (made) kept.add(made);
    if (deleted) kept.delete(deleted);
    if (until-- === 0) setTimeout(() => child.kill('SIGKILL'), Math.random() * 30);
  });
  await once(child, 'disconnect'); // by then every message has arrived
}

test('a process killed at any moment leaves no half-made folder, and no file of the user is lost', async () => {
  const liveIn = async (root: string) => {
    await mkdir(root);
    const kept = new Set<string>();
    for (let life = 0; life < 3; life++) {
      await killWhileChanging(root, kept);
      const store = new AgentStore(() => root);
      await store.bootstrap();
      const agents = await store.list();
      expect(agents.slice(0, 6).map(({ id }) => id)).toEqual(SYSTEM_AGENT_IDS);
      expect((await readdir(join(root, 'agents'))).sort()).toEqual(
        agents.map(({ directory }) => basename(directory)).sort(),
      );
      expect(await readdir(join(root, '.ruravo'))).toEqual(['agents.json']);
      for (const id of kept) {
        const { directory } = await store.get(id);
        expect(await readFile(join(directory, 'work', 'notes.md'), 'utf8')).toBe(id);
      }
    }
  };
  await Promise.all(['a', 'b', 'c', 'd'].map((name) => liveIn(join(folder, name))));
});
