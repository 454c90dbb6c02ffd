import { join } from 'node:path';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentImportReviewSchema, AgentTransferResultSchema } from '../../contracts/agents/bundles.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import type { InThread, TransferServices } from './agent-transfer.js';
import { writeReceipt } from './import-receipt.js';
import { importedConfiguration } from './imported-configuration.js';
import type { OpenedImport } from './open-import.js';
import { boundedResult } from './transfer-result.js';

export interface ImportPlace {
  readonly path: string;
  readonly review: AgentImportReviewSchema;
  readonly folder: string;
  readonly key: string;
}

/** Makes the agent of a bundle whose shared files are in place. */
export async function finishImport(
  services: TransferServices,
  { path, review, folder, key }: ImportPlace,
  opened: OpenedImport,
  inThread: InThread,
): Promise<AgentTransferResultSchema> {
  const { bundle, connections, digest, reviewDigest, instructions } = opened;
  const { configuration, checks } = await importedConfiguration(services, opened, review, folder);

  const prepare = async ({ directory }: AgentRecordSchema) => {
    const requirements = { version: 2, bundleDigest: digest, review, source: sourceOf(opened), checks };
    await atomicFile(join(directory, 'IMPORT-REQUIREMENTS.json'), JSON.stringify(requirements, null, 2));
    await inThread('copyOwnFiles', [path, digest, directory]);
    return { icon: bundle.icon, connectionRequirements: requirementsOf(connections) };
  };
  const { id: agentId } = await services.agents.create({ ...configuration, instructions }, `transfer:${sha256(key)}`, {
    imported: { fingerprint: digest, prepare },
  });

  const notesPath = join(folder, 'README.md');
  const listed = checks.map((check) => `- ${check}`).join('\n');
  await atomicFile(notesPath, `${bundle.notes}\n\n## Import checks\n${listed}`);
  const message = `Import complete. ${checks.length} checks; full details in the explanation file.`;
  const result = boundedResult({ agentId, path, notesPath, checks, message }, 10);
  await writeReceipt(folder, { digest, reviewDigest, result });
  return result;
}

/** What the agent had where it comes from, for whoever sets it up. */
function sourceOf({ bundle, connections, plugins }: OpenedImport) {
  const { coding, inputs, bash } = bundle.config;
  return {
    connections,
    librarySkills: bundle.librarySkills,
    plugins: plugins.map(({ root, source, enabled }) => ({ root, source, enabled })),
    coding,
    inputs,
    bash,
  };
}

/** An agent's record holds a hundred; the file of its requirements has all. */
const requirementsOf = (connections: OpenedImport['connections']): AgentRecordSchema['connectionRequirements'] =>
  connections.slice(0, 100).map(({ id, capabilities, ...connection }) => ({
    sourceConnectionId: id,
    ...connection,
    capabilities: [...capabilities],
  }));
