import { basename } from 'node:path';
import { codingPackage } from '../../formats/coding-packages.js';
import type { BundleContents } from './bundle-contents.js';
import { type AgentBundle, codingKinds } from './bundle-format.js';
import type { PackRequest } from './pack-bundle.js';

/** Copies what the agent was told to load in its project. The project itself stays. */
export async function addCodingAssets(
  contents: BundleContents,
  { directory, config: { coding } }: PackRequest,
): Promise<AgentBundle['codingAssets']> {
  const assets: AgentBundle['codingAssets'] = [];
  if (!coding) return assets;
  for (const kind of codingKinds) {
    for (const [place, source] of coding[kind].entries()) {
      const path = await codingPackage(directory, coding.projectDirectory, source);
      if (path === undefined) {
        contents.notes.push(`Coding package not found locally: ${source}. Pi may install it on the next run.`);
        continue;
      }
      const root = `coding/${kind}/${place}/${basename(path)}`;
      if (await contents.copy(path, root)) assets.push({ kind, source, root });
    }
  }
  return assets;
}
