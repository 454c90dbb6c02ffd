import { readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { parseSessionEntries, type SessionHeader, sideFolder } from '@ulmira/pi-runtime/session';
import { invalid } from '../../contracts/agents/refusals.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import { forgetUnheard } from '../../formats/unheard-words.js';
import { moveOver } from '../../kernel/atomic-file.js';
import { isMissing } from '../../kernel/errors.js';
import { groupBy } from '../../kernel/group.js';
import { entryAt, managedPath } from '../../kernel/managed-path.js';
import { FileRefused, readBeginning } from '../../kernel/regular-file.js';
import { removeTree } from '../../kernel/remove-tree.js';
import { explainRefusedFile } from '../../kernel/text-file.js';

export const SESSIONS = '.ruravo/sessions';
const TRASH = '.ruravo/session-trash';
const FILE_NAME = /_([0-9a-f-]{36})\.jsonl$/;
/** The first line names the conversation and its beginning, nothing else. */
const MAX_HEADER_BYTES = 4_096;

/** The files of all conversations, by their ids. Each should have one. */
export async function sessionFiles(directory: string): Promise<ReadonlyMap<string, readonly string[]>> {
  const files = (await namesIn(directory, SESSIONS)).flatMap((name) => {
    const id = FILE_NAME.exec(name)?.[1] ?? '';
    return UuidSchema.safeParse(id).success ? { id, path: join(directory, SESSIONS, name) } : [];
  });
  return new Map([...groupBy(files, ({ id }) => id)].map(([id, own]) => [id, own.map(({ path }) => path)]));
}

/** Undefined when the conversation has no file. Of two nobody can tell which is the right one. */
export async function findSessionFile(directory: string, sessionId: string): Promise<string | undefined> {
  const [path, second] = await filesOf(directory, SESSIONS, sessionId);
  if (second) throw invalid('Duplicate conversation files require inspection.');
  if (path) requireHeader(await readHeader(path), sessionId);
  return path;
}

/** The first line of a conversation, when it is one. */
export async function readHeader(path: string): Promise<SessionHeader | undefined> {
  const beginning = await readBeginning(path, MAX_HEADER_BYTES).catch(explainRefusedSession);
  const [line = ''] = beginning?.bytes.toString('utf8').split('\n', 1) ?? [];
  const [header] = parseSessionEntries(line);
  return header?.type === 'session' ? header : undefined;
}

function requireHeader(header: SessionHeader | undefined, sessionId: string): void {
  if (header?.id === sessionId) return;
  throw invalid('Saved conversation header is invalid; no context was replaced.');
}

export function explainRefusedSession(error: unknown): never {
  if (error instanceof FileRefused && error.code === 'not-regular') throw invalid('Invalid conversation file.');
  explainRefusedFile(error);
}

export const trashFile = (directory: string, sessionId: string): Promise<void> =>
  moveFiles(directory, sessionId, SESSIONS, TRASH);

export const restoreFile = (directory: string, sessionId: string): Promise<void> =>
  moveFiles(directory, sessionId, TRASH, SESSIONS);

/** Deletes a conversation from the trash for good, with its pictures, which never left their place. */
export async function purgeFile(directory: string, sessionId: string): Promise<void> {
  for (const path of await filesOf(directory, TRASH, sessionId)) await rm(path);
  await removeTree(sideFolder(join(directory, SESSIONS), sessionId));
  await forgetUnheard(directory, sessionId);
}

async function moveFiles(directory: string, sessionId: string, from: string, to: string): Promise<void> {
  for (const path of await filesOf(directory, from, sessionId)) {
    const target = await managedPath(directory, `${to}/${basename(path)}`, true);
    if (await entryAt(target)) throw invalid('Duplicate conversation files require inspection.');
    await moveOver(path, target);
  }
}

async function filesOf(directory: string, folder: string, sessionId: string): Promise<string[]> {
  const names = (await namesIn(directory, folder)).filter((name) => name.endsWith(`_${sessionId}.jsonl`));
  return names.map((name) => join(directory, folder, name));
}

async function namesIn(directory: string, folder: string): Promise<string[]> {
  return readdir(await managedPath(directory, folder)).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
}
