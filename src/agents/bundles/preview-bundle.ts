import type { AgentImportPreviewResultSchema } from '../../contracts/agents/bundles.js';
import { fitPreview } from './fit-preview.js';
import {
  findSame,
  hasNamesake,
  type InstalledPlugin,
  type KnownPlugin,
  knownPlugins,
  stateOf,
} from './installed-plugins.js';
import { identityIn, type PackageIdentity } from './package-identity.js';
import { readBundle } from './read-bundle.js';

/** What is here, and may serve an agent that comes. */
export interface Surroundings {
  readonly plugins: readonly InstalledPlugin[];
  readonly accounts: readonly { readonly id: string; readonly label: string; readonly connectorId: string }[];
}

/** What the bundle would bring here. */
export async function previewBundle(
  path: string,
  { plugins: installed, accounts }: Surroundings,
): Promise<AgentImportPreviewResultSchema> {
  const { bundle, connections, digest } = await readBundle(path);
  const { config, version, files, plugins, notes, librarySkills = [] } = bundle;
  const known = plugins.length > 0 ? await knownPlugins(installed) : [];
  return fitPreview({
    digest,
    name: config.name,
    version,
    connections: connections.map(({ capabilities, ...connection }) => ({
      ...connection,
      capabilities: [...capabilities],
      candidates: accounts
        .filter(({ connectorId }) => connectorId === connection.connectorId)
        .map(({ id, label }) => ({ id, label })),
    })),
    plugins: plugins.map(({ root, source, enabled = true }) => {
      const identity = identityIn(files, root);
      return { root, label: identity.name ?? source, enabled, resolution: resolutionOf(known, identity) };
    }),
    skills: librarySkills.map(({ version, source, enabled }) => ({ version, source, enabled })),
    bash: config.bash,
    coding: config.coding,
    inputs: config.inputs,
    ontologyAccess: config.ontologyAccess,
    notes,
  });
}

function resolutionOf(known: readonly KnownPlugin[], identity: PackageIdentity): string {
  const same = findSame(known, identity);
  if (same) return `Reuse identical content; destination is ${stateOf(same)}.`;
  if (hasNamesake(known, identity)) return 'Same name with different content; copied disabled for review.';
  return 'Copy as a new package; load only if selected here.';
}
