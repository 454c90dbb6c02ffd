import { readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { join, relative, resolve } from 'node:path';
import { isMissing } from '../kernel/errors.js';
import { sha256 } from '../kernel/json.js';
import { installPackage } from './install-package.js';

/** The folder in which the runtime keeps what belongs to one coding agent. */
export const codingFolder = (agentFolder: string): string => join(agentFolder, '.ruravo', 'pi-coding');

/** Has the place of an installed package. It is written last, so what has none is the rest of a broken attempt. */
const RECEIPT = 'installed.txt';

const packageFolder = (agentFolder: string, source: string) =>
  join(codingFolder(agentFolder), 'packages', sha256(source).slice(0, 16));

/** Where the files of a package lie, if they are on this computer. A local one counts from the project. */
export async function codingPackage(agentFolder: string, project: string, source: string): Promise<string | undefined> {
  if (!/^(npm|git):/.test(source)) return resolve(project, source);
  const folder = packageFolder(agentFolder, source);
  return readFile(join(folder, RECEIPT), 'utf8').then(
    (place) => join(folder, place),
    (error) => {
      if (isMissing(error)) return undefined;
      throw error;
    },
  );
}

/** Installs a package with its first use. It stays as it is until its source is written in another way. */
export async function useCodingPackage(
  agentFolder: string,
  project: string,
  source: string,
  signal?: AbortSignal,
): Promise<string> {
  const known = await codingPackage(agentFolder, project, source);
  if (known !== undefined) return known;
  const folder = packageFolder(agentFolder, source);
  await rm(folder, { recursive: true, force: true });
  const path = await installPackage(source, folder, () => {}, signal);
  await writeFile(join(folder, RECEIPT), relative(await realpath(folder), path));
  return path;
}
