import { relative, sep } from 'node:path';
import {
  checkResource,
  isResourcePath,
  MAX_RESOURCE_BYTES,
  MAX_RESOURCE_FILES,
  resourceFiles,
} from '../../formats/agent-resources.js';

const EXAMPLE = '---\nname: tea\ndescription: How the user likes tea.\n---';

/** Throws before a write that would leave the agent's next run without the file, in words to correct it. */
export async function refuseBrokenResource(directory: string, path: string, text: string): Promise<void> {
  const name = relative(directory, path).split(sep).join('/');
  if (!isResourcePath(name)) return;
  try {
    checkResource(name, text);
  } catch (error) {
    throw new Error(`${(error as Error).message}\nBegin the file like this:\n${EXAMPLE}`, { cause: error });
  }
  let files = 1;
  let bytes = Buffer.byteLength(text);
  for await (const found of resourceFiles(directory)) {
    if ('error' in found || found.path === name) continue;
    files += 1;
    bytes += found.bytes;
  }
  if (files <= MAX_RESOURCE_FILES && bytes <= MAX_RESOURCE_BYTES) return;
  throw new Error(
    `AGENTS.md, skills/ and scripts/ can hold ${MAX_RESOURCE_FILES} files of 4 MiB together. Keep working files under work/, and put several small ones into one.`,
  );
}
