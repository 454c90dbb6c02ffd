import { readdir, readFile, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, it } from 'vitest';
import type { AgentSummarySchema } from '../../src/contracts/agents/agent-list.js';
import { type Application, startApplication } from '../kit/application.js';

const ROUNDS = 4;

it('starts after every kill, with all confirmed agents and their files, and without half-made folders', async () => {
  const application = await startApplication();
  const known = new Map<string, AgentSummarySchema>();
  for (let round = 0; round < ROUNDS; round++) {
    await killWhileInUse(application, known, round);
    await application.start();
    await expectSound(application, known);
  }
});

/** Six callers create, change and delete agents. The kill is counted in replies, so that it strikes everywhere on slow computers too. */
async function killWhileInUse(
  application: Application,
  known: Map<string, AgentSummarySchema>,
  round: number,
): Promise<void> {
  let left = Math.floor(Math.random() * 40);
  const ask: Application['invoke'] = async (...request) => {
    const reply = await application.invoke(...request);
    if (left-- === 0) setTimeout(() => application.signal('SIGKILL'), Math.random() * 30);
    return reply;
  };
  const useAgents = async (lane: number) => {
    for (let count = 0; ; count++) {
      const created = await ask('agents.create', { name: `Agent ${lane}` }, `${round}-${lane}-${count}`);
      if (!created.ok) return;
      const agent = created.data as AgentSummarySchema;
      await writeFile(join(agent.directory, 'work', 'notes.txt'), agent.id);
      known.set(agent.id, agent);

      const seen = { agentId: agent.id, expectedRevision: 1 };
      const updated = await ask('agents.update', { ...seen, patch: { new: true } });
      if (!updated.ok) return;
      known.set(agent.id, updated.data as AgentSummarySchema);
      if (count % 2 === 0) continue;
      known.delete(agent.id); // from here on it may be there or not
      await ask('agents.delete', { ...seen, expectedRevision: 2, confirm: true });
    }
  };
  await Promise.all([0, 1, 2, 3, 4, 5].map(useAgents));
  await application.kill();
}

async function expectSound({ directory }: Application, known: Map<string, AgentSummarySchema>): Promise<void> {
  const { agents, creating, deleting } = JSON.parse(await readFile(join(directory, '.ruravo', 'agents.json'), 'utf8'));
  expect([creating, deleting]).toEqual([[], []]);
  const folders = agents.map((agent: AgentSummarySchema) => basename(agent.directory));
  expect((await readdir(join(directory, 'agents'))).sort()).toEqual(folders.sort());
  for (const agent of known.values()) {
    const saved = agents.find(({ id }: AgentSummarySchema) => id === agent.id);
    expect(saved?.revision).toBeGreaterThanOrEqual(agent.revision);
    expect(await readFile(join(agent.directory, 'work', 'notes.txt'), 'utf8')).toBe(agent.id);
  }
}
