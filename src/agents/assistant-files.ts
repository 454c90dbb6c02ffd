import type { AgentRecordSchema } from '../contracts/agent.js';
import { atomicFile, sweepStaged } from '../kernel/atomic-file.js';
import { entryAt, managedPath } from '../kernel/managed-path.js';
import { textFile } from '../kernel/text-file.js';
import { builtinResources } from './built-in-texts.js';

export const DECISIONS_FILE = 'work/DECISIONS.md';
export const DECISIONS = `# User decisions

Explicit user decisions for this workspace. No automatic observations.
`;

/** The primary assistant reads its own texts from its folder; the user's decisions there are written once and stay. */
export async function writeAssistantFiles(agents: readonly AgentRecordSchema[]): Promise<void> {
  const assistant = agents.find(({ id }) => id === 'dar-idovad');
  if (!assistant) return;
  for (const [name, text] of builtinResources(assistant.id) ?? []) {
    const path = await managedPath(assistant.directory, name, true);
    if ((await textFile(path)) !== text) await replace(path, text);
  }
  const decisions = await managedPath(assistant.directory, DECISIONS_FILE, true);
  if (!(await entryAt(decisions))) await replace(decisions, DECISIONS);
}

/** A start that was killed while it wrote has left a staged file, and the text is still missing. */
async function replace(path: string, text: string): Promise<void> {
  await sweepStaged(path);
  await atomicFile(path, text);
}
