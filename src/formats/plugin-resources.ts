import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from '../kernel/errors.js';

/** What a plug-in brings, as the files of its folder say. */
export interface PluginResources {
  /** Modules of which each exports an `ExtensionFactory`. */
  readonly extensions: readonly string[];
  /** The "SKILL.md" of each skill. */
  readonly skills: readonly string[];
}

const indexes = ['index.js', 'index.mjs', 'index.ts'];

export async function findPluginResources(folder: string): Promise<PluginResources> {
  const extensions = (await entriesOf(join(folder, 'extensions'))).map(extensionModule);
  const skills = (await entriesOf(join(folder, 'skills'))).map((path) => firstFile([join(path, 'SKILL.md')]));
  return { extensions: await present(extensions), skills: await present(skills) };
}

/** The module of an extension that is a file or a folder; undefined for everything else. */
export async function extensionModule(path: string): Promise<string | undefined> {
  if (await isFile(path)) return /(?<!\.d)\.[cm]?[jt]s$/.test(path) ? path : undefined;
  return firstFile(indexes.map((name) => join(path, name)));
}

async function entriesOf(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return names.sort().map((name) => join(folder, name));
}

async function firstFile(paths: readonly string[]): Promise<string | undefined> {
  for (const path of paths) if (await isFile(path)) return path;
  return undefined;
}

const isFile = (path: string): Promise<boolean> =>
  stat(path).then(
    (entry) => entry.isFile(),
    () => false,
  );

const present = async (paths: readonly Promise<string | undefined>[]): Promise<string[]> =>
  (await Promise.all(paths)).filter((path) => path !== undefined);
