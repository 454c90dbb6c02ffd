import { join } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { entryAt, managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';
import { builtinResources } from '../built-in-texts.js';

export const DECISIONS_FILE = 'work/DECISIONS.md';
export const DECISIONS = `# User decisions

Explicit user decisions for this workspace. No automatic observations.
`;

/** The primary assistant reads its own texts from its folder; the user's decisions there are written once and stay. */
export async function writeAssistantFiles(agents: readonly AgentRecordSchema[]): Promise<void> {
  const assistant = agents.find(({ id }) => id === ASSISTANT_ID);
  if (!assistant) return;
  const { id, directory } = assistant;
  for (const [name, text] of builtinResources(id) ?? []) await keepFile(directory, name, text);
  await keepFile(directory, DECISIONS_FILE, DECISIONS, { once: true });
}

/** `once` leaves whatever stands there. */
async function keepFile(directory: string, name: string, text: string, { once = false } = {}): Promise<void> {
  try {
    const path = await managedPath(directory, name, true);
    if (once ? await entryAt(path) : (await textFile(path)) === text) return;
    await sweepStaged(path); // a start that was killed here has left a staged file, and the text is still missing
    await atomicFile(path, text);
  } catch (cause) {
    const refusal = new Refusal('AGENT_STORAGE_FAILED', `Cannot write ${join(directory, name)}.`);
    throw refusal.because(cause); // it stops the start, so its owner must be able to mend it
  }
}
