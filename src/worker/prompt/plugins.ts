import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type ExtensionFactory, findSkills, type LoadedSkills } from '@ulmira/pi-runtime';
import { findPluginResources } from '../../formats/plugin-resources.js';

/** What the plug-ins in these folders bring into a session. */
export interface LoadedPlugins {
  readonly skills: LoadedSkills;
  readonly extensions: readonly ExtensionFactory[];
}

export async function loadPlugins(folders: readonly string[]): Promise<LoadedPlugins> {
  const resources = await Promise.all(folders.map(findPluginResources));
  return {
    skills: await findSkills(folders.map((folder) => ({ path: join(folder, 'skills'), scope: 'user' }))),
    extensions: resources.flatMap(({ extensions }) => extensions.map(extensionAt)),
  };
}

/** The module is loaded with the session, where one that fails is named and left out. */
export function extensionAt(path: string): ExtensionFactory {
  const load: ExtensionFactory = async (session) => {
    const { mtimeMs } = await stat(path); // a module that has changed is loaded again
    const module: { default?: unknown } = await import(`${pathToFileURL(path).href}?${mtimeMs}`);
    if (typeof module.default !== 'function') throw new Error('Its default export must be an ExtensionFactory.');
    await module.default(session);
  };
  return Object.defineProperty(load, 'name', { value: path });
}
