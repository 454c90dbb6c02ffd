import { readdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { removeTree } from '../../kernel/remove-tree.js';
import type { Ground, Opened } from '../../kernel/roster.js';
import { AgentEvolution, type EvolutionServices } from './agent-evolution.js';

export interface Evolving {
  /** Has a model improve agents by what their runs have shown. */
  readonly evolution: AgentEvolution;
}

export function openEvolution({ roster }: Ground, services: EvolutionServices): Opened<Evolving> {
  removeCopiedSignIns().catch((error) => console.error('Copies of sign-ins of an earlier release remain:', error));
  return {
    evolution: roster.add('reviews of agents', new AgentEvolution(services), {
      close: (evolution) => evolution.close(),
      holdsWorkspace: (evolution) => evolution.isBusy(),
      isAtWork: (evolution) => evolution.isBusy(),
    }),
  };
}

/** Earlier releases gave each review a copy of a sign-in, which stayed when the application was killed. */
export async function removeCopiedSignIns(folder = tmpdir()): Promise<void> {
  const names = (await readdir(folder)).filter((name) => name.startsWith('ruravo-evolve-high-'));
  await Promise.all(names.map((name) => removeTree(join(folder, name))));
}
