import { Refusal } from '../contracts/operation.js';
import { StoredFileError } from './json-store.js';
import { FileRefused, readRegularFile } from './regular-file.js';

/** The text of a file, or null when there is none. Bytes that are not UTF-8 become U+FFFD. */
export async function textFile(path: string, maxBytes = 1_048_576): Promise<string | null> {
  const file = await readRegularFile(path, maxBytes).catch(explainRefusedFile);
  return file?.bytes.toString('utf8') ?? null;
}

/** Tells of a refused file in the words of the agent services, and of every other failure as it is. */
export function explainRefusedFile(error: unknown): never {
  const reason = error instanceof StoredFileError && error.code === 'unreadable' ? error.cause : error;
  if (!(reason instanceof FileRefused)) throw reason;
  throw new Refusal('AGENT_INVALID', 'Expected a regular resource file no larger than 1 MiB.');
}
