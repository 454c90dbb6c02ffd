import { dirname, join } from 'node:path';
import type { AgentImportReviewSchema, AgentTransferResultSchema } from '../../contracts/agents/bundles.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { entryAt } from '../../kernel/managed-path.js';
import { cutText } from '../../kernel/text.js';
import { invalid } from './bundle-format.js';
import { copyFiles } from './copy-files.js';
import { readReceipt, writeReceipt } from './import-receipt.js';
import { type InstalledPlugin, type KnownPlugin, knownPlugins } from './installed-plugins.js';
import { identityIn, type PackageIdentity } from './package-identity.js';
import { type ReadBundle, readBundle } from './read-bundle.js';

export interface ImportRequest {
  readonly path: string;
  readonly review: AgentImportReviewSchema;
  /** The folder of the import key, which keeps what the new agent will load from it. */
  readonly folder: string;
  readonly installed: readonly InstalledPlugin[];
}

/** A bundle whose files are in place, without their bytes. */
export interface OpenedImport extends Pick<ReadBundle, 'connections' | 'digest'> {
  readonly reviewDigest: string;
  readonly bundle: Omit<ReadBundle['bundle'], 'files' | 'plugins'>;
  readonly plugins: readonly (ReadBundle['bundle']['plugins'][number] & PackageIdentity)[];
  readonly known: readonly KnownPlugin[];
  /** As much of the instructions as a new agent is made with. */
  readonly instructions: string;
}

/** Begins the paths of what belongs into the agent's folder. Everything else is shared. */
const OWN = 'agent/';

/** Checks the bundle and the review, and copies what the agent will share. A finished import gives its result again. */
export async function openImport(request: ImportRequest): Promise<OpenedImport | AgentTransferResultSchema> {
  const { path, review, folder, installed } = request;
  const read = await readBundle(path);
  const { bundle, digest, connections, instruction } = read;
  requireReviewed(read, review);
  const reviewDigest = sha256(JSON.stringify(review));
  await openFolder(dirname(folder), 'Transfer root cannot be a symbolic link');
  await openFolder(folder, 'Transfer directory cannot be a symbolic link');
  await sweepStaged(join(folder, 'receipt.json'));
  const receipt = await readReceipt(folder);
  if (receipt && receipt.digest !== digest) throw invalid('Import key already belongs to a different bundle');
  if (receipt && receipt.reviewDigest !== reviewDigest) {
    throw invalid('Import key belongs to a different review. Start a new import.');
  }
  if (receipt?.result) return receipt.result;
  await writeReceipt(folder, { digest, reviewDigest });

  const { files, plugins, ...rest } = bundle;
  await copyFiles(
    files.filter(({ path }) => !path.startsWith(OWN)),
    folder,
  );
  await atomicFile(join(folder, 'README.md'), bundle.notes);
  return {
    digest,
    reviewDigest,
    connections,
    bundle: rest,
    plugins: plugins.map((plugin) => ({ ...plugin, ...identityIn(files, plugin.root) })),
    known: plugins.length > 0 ? await knownPlugins(installed) : [],
    instructions: cutText(Buffer.from(instruction.data, 'base64').toString('utf8'), { units: 4_000 }),
  };
}

function requireReviewed({ bundle, digest }: ReadBundle, review: AgentImportReviewSchema): void {
  if (review.digest !== digest) throw invalid(REVIEW);
  if (Object.keys(review.connections).length > 0) {
    throw invalid(
      'Connections are requirements only. Import does not create or bind accounts; review them with the Agent after import.',
    );
  }
  const roots = bundle.plugins.map(({ root }) => root);
  if (!review.plugins.every((root) => roots.includes(root))) throw invalid('Unknown plugin selection.');
}

const REVIEW = 'Review this bundle before applying it. The file may have changed.';

async function openFolder(path: string, refusal: string): Promise<void> {
  if ((await entryAt(path))?.isSymbolicLink()) throw invalid(refusal);
  await makeFolder(path);
}

/** Puts the agent's own files into its folder. */
export async function copyOwnFiles(path: string, digest: string, directory: string): Promise<void> {
  const read = await readBundle(path);
  if (read.digest !== digest) throw invalid(REVIEW);
  const own = read.bundle.files.filter((file) => file.path.startsWith(OWN));
  await copyFiles(
    own.map((file) => ({ ...file, path: file.path.slice(OWN.length) })),
    directory,
  );
}
