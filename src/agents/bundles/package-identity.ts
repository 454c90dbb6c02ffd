import { join } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import { compareTexts } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { type BundleFile, isBelow } from './bundle-format.js';
import { BundleRoom, collect } from './collect.js';

/** What a package is known again by. */
export interface PackageIdentity {
  /** Undefined for a folder that no bundle could hold, and which therefore equals nothing in one. */
  readonly fingerprint: string | undefined;
  readonly name: string | undefined;
}

type HashedFile = Pick<BundleFile, 'path' | 'sha256' | 'executable'>;

const MANIFEST = 'package.json';
const MAX_MANIFEST_BYTES = 2 ** 20;

/** The identity of a package in a bundle. */
export function identityIn(files: readonly BundleFile[], root: string): PackageIdentity {
  const manifest = files.find(({ path }) => path === `${root}/${MANIFEST}`);
  return { fingerprint: treeHash(files, root), name: packageName(manifest && Buffer.from(manifest.data, 'base64')) };
}

/** The identity of an installed package. */
export async function identityOf(folder: string): Promise<PackageIdentity> {
  const manifest = await readRegularFile(join(folder, MANIFEST), MAX_MANIFEST_BYTES).catch(() => undefined);
  return { fingerprint: await folderHash(folder), name: packageName(manifest?.bytes) };
}

async function folderHash(folder: string): Promise<string | undefined> {
  const files: HashedFile[] = [];
  try {
    for await (const { bytes: _, ...file } of collect(folder, 'package', { room: new BundleRoom(), notes: [] })) {
      files.push(file);
    }
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
  return treeHash(files, 'package');
}

/** Equal for folders with the same names, bytes and execute flags. */
function treeHash(files: readonly HashedFile[], root: string): string {
  const entries = files
    .filter(({ path }) => isBelow(root, path))
    .map(({ path, sha256, executable }) => [path.slice(root.length + 1), sha256, executable] as const);
  return sha256(JSON.stringify(entries.sort(([left], [right]) => compareTexts(left, right))));
}

function packageName(manifest: Buffer | undefined): string | undefined {
  try {
    const { name } = JSON.parse(manifest?.toString('utf8') ?? '');
    return typeof name === 'string' ? name : undefined;
  } catch {
    return undefined;
  }
}
