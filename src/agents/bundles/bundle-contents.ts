import { sha256 } from '../../kernel/json.js';
import { invalid, MAX_BUNDLE_BYTES, safePath } from './bundle-format.js';
import { BundleRoom, type CollectedFile, collect } from './collect.js';

/** Texts by their paths, as bytes that can be given to a thread. */
export type PackedTexts = Uint8Array;
export const packTexts = (texts: Iterable<readonly [string, string]>): PackedTexts =>
  Buffer.from(JSON.stringify([...texts]));

/** The files of a bundle in the making, each as the JSON that it will be there. */
export class BundleContents {
  /** What was left out, and why. */
  readonly notes: string[] = [];
  readonly #room = new BundleRoom();
  readonly #files: Buffer[] = [];

  /** Whether there was anything at `root`. */
  async copy(root: string, prefix: string): Promise<boolean> {
    const before = this.#files.length;
    for await (const file of collect(root, prefix, { room: this.#room, notes: this.notes })) this.#add(file);
    return this.#files.length > before;
  }

  addTexts(packed: PackedTexts, prefix: string): void {
    const texts: [string, string][] = JSON.parse(Buffer.from(packed).toString('utf8'));
    for (const [path, text] of texts) {
      const bytes = Buffer.from(text);
      this.#room.take(bytes.length);
      this.#add({ path: safePath(`${prefix}/${path}`), bytes, sha256: sha256(bytes), executable: false });
    }
  }

  #add({ path, bytes, sha256, executable }: CollectedFile): void {
    this.#files.push(Buffer.from(JSON.stringify({ path, data: bytes.toString('base64'), sha256, executable })));
  }

  /** The JSON of the whole bundle, in which the files stand between the other fields. They can be taken once. */
  takeJson(before: object, after: object): Buffer[] {
    const files = this.#files.splice(0).flatMap((file, index) => (index > 0 ? [COMMA, file] : [file]));
    const head = Buffer.from(`${JSON.stringify(before).slice(0, -1)},"files":[`);
    const pieces = [head, ...files, Buffer.from(`],${JSON.stringify(after).slice(1)}`)];
    if (pieces.reduce((sum, { length }) => sum + length, 0) > MAX_BUNDLE_BYTES) throw invalid('Bundle exceeds 128 MiB');
    return inBlocks(pieces);
  }
}

const COMMA = Buffer.from(',');
const BLOCK_BYTES = 2 ** 20;

/** Joins small pieces: each one that is written for itself costs a turn at the disk. */
function inBlocks(pieces: readonly Buffer[]): Buffer[] {
  const blocks: Buffer[] = [];
  let block: Buffer[] = [];
  let bytes = 0;
  for (const piece of pieces) {
    block.push(piece);
    bytes += piece.length;
    if (bytes < BLOCK_BYTES) continue;
    blocks.push(Buffer.concat(block));
    block = [];
    bytes = 0;
  }
  return [...blocks, Buffer.concat(block)];
}
