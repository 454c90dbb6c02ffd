import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { type ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { canonicalPath, isInside } from '../kernel/canonical-path.js';
import { failedWith } from '../kernel/errors.js';
import { entryAt } from '../kernel/managed-path.js';
import { folded } from './manifest/manifest.js';
import type { OutputFolder } from './output-folder.js';
import { outputSegments, STATE_FOLDER } from './output-path.js';

/**
 * The accounts whose data went into some files, or into anything below some folders; with an empty path, into anything
 * at all.
 */
export async function connectionSources(
  folder: OutputFolder,
  paths: readonly string[],
): Promise<ConnectionBindingsSchema> {
  for (const path of paths) if (path !== '') outputSegments(path);
  const { files } = await folder.manifest.read();
  const asked = new Set(paths.map(folded));
  const named = Array.from(files).filter(([key]) => placesOf(folded(key)).some((place) => asked.has(place)));
  return mergeConnectionSources(
    asked.has('') ? await folder.past.connectionSources() : [],
    named.flatMap(([, { attribution }]) => attribution.connectionSources ?? []),
  );
}

/** Those of the paths at which, or below which, all that was published holds account data. */
export async function pathsOfAccounts(folder: OutputFolder, paths: readonly string[]): Promise<string[]> {
  const { files } = await folder.manifest.read();
  const asked = new Set(paths.map(folded));
  const areOfAccounts = new Map<string, boolean>();
  for (const [key, { attribution }] of files) {
    for (const place of placesOf(folded(key))) {
      if (!asked.has(place)) continue;
      areOfAccounts.set(place, areOfAccounts.get(place) !== false && !!attribution.connectionSources?.length);
    }
  }
  return paths.filter((path) => areOfAccounts.get(folded(path)));
}

/** What is known of those of the paths that are published files. */
export async function publishedFiles(
  folder: OutputFolder,
  paths: readonly string[],
): Promise<readonly OutputWriteResultSchema[]> {
  const manifest = await folder.manifest.read();
  return [...paths.flatMap((path) => manifest.named(path)), ...(await folder.past.versions(paths))];
}

/** The path itself and those of all folders above it: "", "a", "a/b" for "a/b". */
const placesOf = (path: string): string[] => [
  '',
  ...Array.from(path.matchAll(/\/|$/g), ({ index }) => path.slice(0, index)),
];

/** The output folders that some files of the workspace lie in, with their paths there. */
export async function outputFoldersOf(files: readonly string[], workspace: string): Promise<Map<string, string[]>> {
  const top = await canonicalPath(workspace);
  // A search asks for thousands of files at once, most of them in few folders.
  const folders = new Map<string, Promise<string>>();
  /** Files come by any road: through links, or in the spelling of whoever named them. */
  const inPlace = async (file: string): Promise<string> => {
    const folder = dirname(file);
    const place = folders.get(folder) ?? canonicalPath(folder);
    folders.set(folder, place);
    return join(await place, basename(file));
  };
  const roots = new Map<string, Promise<string | undefined>>();
  const find = async (place: string): Promise<string | undefined> => {
    if (await hasManifest(place)) return place;
    return place === top ? undefined : rootOf(dirname(place));
  };
  const rootOf = (place: string): Promise<string | undefined> => {
    const root = roots.get(place) ?? find(place);
    roots.set(place, root);
    return root;
  };
  const agents = join(top, 'agents'); // no output folder can lie there
  const inside = (await Promise.all(files.map((file) => inPlace(resolve(file))))).filter(
    (file) => isInside(top, file) && !isInside(agents, file),
  );
  const found = new Map<string, string[]>();
  for (const [index, root] of (await Promise.all(inside.map(rootOf))).entries()) {
    if (root === undefined) continue;
    const paths = found.get(root) ?? [];
    paths.push(
      relative(root, inside[index] ?? root)
        .split(sep)
        .join('/'),
    );
    found.set(root, paths);
  }
  return found;
}

async function hasManifest(folder: string): Promise<boolean> {
  try {
    return (await entryAt(join(folder, STATE_FOLDER, 'manifest.json')))?.isFile() ?? false;
  } catch (error) {
    if (failedWith(error, 'ENOENT', 'ENOTDIR')) return false;
    throw error;
  }
}
