import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Application } from './application.js';

/** Puts that many agents more into the registry, which is much quicker than creating them. They have no folders. */
export async function registerAgents({ directory }: Application, count: number): Promise<void> {
  const file = join(directory, '.ruravo', 'agents.json');
  const registry = JSON.parse(await readFile(file, 'utf8'));
  const template = registry.agents.at(-1);
  for (let number = 0; number < count; number++) {
    const id = `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
    registry.agents.push({
      ...template,
      id,
      directory: join(directory, 'agents', `many-${id}`),
      name: `Agent ${number}`,
    });
  }
  await writeFile(file, JSON.stringify(registry));
}
