import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { UuidSchema } from '../contracts/identifiers.js';
import { atomicFile, sweepStaged } from '../kernel/atomic-file.js';
import { isMissing } from '../kernel/errors.js';
import { managedPath } from '../kernel/managed-path.js';
import { textFile } from '../kernel/text-file.js';

/**
 * What the user has said to an execution, in order, for as long as its conversation may not have it: the worker writes it
 * there a moment later, or never.
 */
export interface UnheardWords {
  readonly executionId: string;
  readonly words: readonly string[];
}

const FOLDER = '.ruravo/unheard';
const MAX_BYTES = 2 ** 24;
const fileOf = (sessionId: string, executionId: string) => `${FOLDER}/${sessionId}_${executionId}.json`;

export async function keepUnheard(directory: string, sessionId: string, unheard: UnheardWords): Promise<void> {
  const path = await managedPath(directory, fileOf(sessionId, unheard.executionId), true);
  await sweepStaged(path);
  await atomicFile(path, JSON.stringify(unheard.words), { durable: true });
}

/** Forgets what the user has said to an execution; without one, to all in the conversation. */
export async function forgetUnheard(directory: string, sessionId: string, executionId?: string): Promise<void> {
  const ids = executionId === undefined ? await unheardIn(directory, sessionId) : [executionId];
  for (const id of ids) await rm(await managedPath(directory, fileOf(sessionId, id)), { force: true });
}

/** What the user has said, of which the conversation can have some by now. */
export async function readUnheard(directory: string, sessionId: string): Promise<UnheardWords[]> {
  const ids = await unheardIn(directory, sessionId);
  const read = async (executionId: string): Promise<UnheardWords> => {
    const text = await textFile(join(directory, fileOf(sessionId, executionId)), MAX_BYTES);
    return { executionId, words: text === null ? [] : JSON.parse(text) };
  };
  return Promise.all(ids.map(read));
}

async function unheardIn(directory: string, sessionId: string): Promise<string[]> {
  const names = await readdir(await managedPath(directory, FOLDER)).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const own = names.filter((name) => name.startsWith(`${sessionId}_`) && name.endsWith('.json'));
  return own
    .map((name) => name.slice(sessionId.length + 1, -'.json'.length))
    .filter((id) => UuidSchema.safeParse(id).success);
}
