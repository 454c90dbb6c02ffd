import { randomUUID } from 'node:crypto';
import { readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { entryAt } from '../../kernel/managed-path.js';
import { BundleContents, type PackedTexts } from './bundle-contents.js';
import { type AgentBundle, platformName } from './bundle-format.js';
import { bundleNotes, missingResources } from './bundle-notes.js';
import { addCodingAssets } from './coding-assets.js';
import { publishNewFile } from './publish-new-file.js';
import { readBundle } from './read-bundle.js';

/** All that the host knows of an agent that is to travel. */
export interface PackRequest extends Pick<AgentBundle, 'config' | 'icon' | 'connectionRequirements' | 'connections'> {
  /** Where the bundle goes. */
  readonly path: string;
  /** The agent's folder, from which its instructions, skills and scripts come unless it has `texts`. */
  readonly directory: string;
  /** What of the agent's folder travels, unless there are `texts`. */
  readonly places: readonly string[];
  readonly texts: PackedTexts | null;
  readonly skills: readonly TravellingSkill[];
  /** The packages in the order of the selection. One without a folder is not installed. */
  readonly plugins: readonly { readonly id: string; readonly path?: string; readonly enabled?: boolean }[];
  readonly missingConnections: readonly string[];
}

interface TravellingSkill {
  readonly id: string;
  readonly version: string;
  readonly enabled: boolean;
  readonly source: string;
  /** Null when the version is gone. */
  readonly texts: PackedTexts | null;
}

/** How many of its notes an export shows; the bundle has all. */
const SHOWN_NOTES = 8;

/** Writes the bundle and gives the first notes of what was left out. */
export async function packBundle(request: PackRequest): Promise<string[]> {
  const { path, config, icon, connectionRequirements, connections } = request;
  if (await entryAt(path)) throw Object.assign(new Error(`${path} exists.`), { code: 'EEXIST' }); // spares the work
  const contents = new BundleContents();
  const { notes } = contents;
  await addOwnFiles(contents, request);
  const librarySkills = addSkills(contents, request);
  const plugins = await addPlugins(contents, request);
  const codingAssets = await addCodingAssets(contents, request);
  notes.push(...request.missingConnections);

  const staged = join(dirname(path), `.agent-export-${randomUUID()}.tmp`);
  const json = contents.takeJson(
    {
      format: 'vuduzuzo-agent',
      version: 3,
      librarySkills,
      connectionRequirements,
      missingResources: missingResources(notes),
      config,
      icon,
    } satisfies Partial<AgentBundle>,
    {
      plugins,
      codingAssets,
      connections,
      definitions: [],
      notes: bundleNotes(notes),
      sourcePlatform: platformName,
    } satisfies Partial<AgentBundle>,
  );
  await sweepExports(dirname(path));
  try {
    await writeFile(staged, json, { flag: 'wx', mode: 0o600, flush: true });
    json.length = 0; // reading it takes as much memory again
    await readBundle(staged); // what nobody could import is no export
    await publishNewFile(staged, path);
  } finally {
    await rm(staged, { force: true });
  }
  return notes.slice(0, SHOWN_NOTES);
}

const HOUR_MS = 3_600_000;

/** Removes what killed exports have left in a folder of the user. No export takes an hour. */
async function sweepExports(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    if (!/^\.agent-export-[0-9a-f-]{36}\.tmp$/.test(name)) continue;
    const entry = await entryAt(join(folder, name));
    if (entry && Date.now() - Number(entry.mtimeMs) > HOUR_MS) await rm(join(folder, name), { force: true });
  }
}

async function addOwnFiles(contents: BundleContents, { directory, places, texts }: PackRequest): Promise<void> {
  if (texts) return contents.addTexts(texts, 'agent');
  for (const place of places) await contents.copy(join(directory, place), `agent/${place}`);
}

function addSkills(contents: BundleContents, { skills }: PackRequest): AgentBundle['librarySkills'] {
  return skills.flatMap(({ id, version, enabled, source, texts }) => {
    const root = `library/${id}`;
    if (texts) contents.addTexts(texts, root);
    else contents.notes.push(`Missing library skill: ${id}@${version}`);
    return texts ? [{ id, version, root, enabled, source }] : [];
  });
}

async function addPlugins(contents: BundleContents, request: PackRequest): Promise<AgentBundle['plugins']> {
  const plugins: AgentBundle['plugins'] = [];
  for (const [place, { id, path: source, enabled }] of request.plugins.entries()) {
    const root = `plugins/${place}`;
    if (source === undefined) contents.notes.push(`Missing plugin: ${id}`);
    else if (await contents.copy(source, root)) plugins.push({ root, source, enabled });
    else contents.notes.push(`Missing plugin files: ${id}`);
  }
  return plugins;
}
