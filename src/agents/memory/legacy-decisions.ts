import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import { Refusal } from '../../contracts/operation.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textFile } from '../../kernel/text-file.js';
import { DECISIONS, DECISIONS_FILE } from '../store/assistant-files.js';
import { holdsCredential } from './credentials.js';
import { emptyMemory, type MemorySchema } from './memory-file.js';

export const LEGACY_KEY = 'legacy-decisions';

/** The first memory of an agent. That of the primary assistant takes over the decisions that its user wrote before. */
export async function firstMemory({ id, directory }: { id: string; directory: string }): Promise<MemorySchema> {
  const memory = emptyMemory();
  if (id !== ASSISTANT_ID) return memory;
  const text = await readDecisions(directory);
  if (text === undefined) return { ...memory, legacyImport: 'rejected' };
  if (text.trim() === '' || text.trim() === DECISIONS.trim()) return memory;
  const source = { quote: `Imported once from ${DECISIONS_FILE}` };
  return { ...memory, entries: [{ key: LEGACY_KEY, text, updatedAt: new Date().toISOString(), source }] };
}

/** The decisions of the user; undefined when they must stay outside. */
async function readDecisions(directory: string): Promise<string | undefined> {
  try {
    const text = (await textFile(await managedPath(directory, DECISIONS_FILE))) ?? '';
    return holdsCredential(text) ? undefined : text;
  } catch (error) {
    if (error instanceof Refusal) return undefined; // a link or a huge file must not stop the assistant
    throw error;
  }
}
