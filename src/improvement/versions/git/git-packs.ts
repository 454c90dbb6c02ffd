import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { inflateSync } from 'node:zlib';
import { isMissing } from '../../../kernel/errors.js';
import { readRegularFile } from '../../../kernel/regular-file.js';
import type { GitObject, GitObjectType } from './git-object.js';

/** Far more than the versions of any agent take. */
const MAX_PACK_BYTES = 2 ** 30;
const ID_BYTES = 20;
const types: Readonly<Record<number, GitObjectType>> = { 1: 'commit', 2: 'tree', 3: 'blob' };
const OFFSET_DELTA = 6;
const NAMED_DELTA = 7;

/** The objects that another program has packed. We write none of these files ourselves. */
export class GitPacks {
  #packs: Promise<readonly Pack[]> | undefined;

  constructor(private readonly folder: string) {}

  async find(id: string): Promise<GitObject | undefined> {
    for (const pack of await this.#read()) {
      const found = pack.find(id);
      if (found) return found;
    }
    return undefined;
  }

  #read(): Promise<readonly Pack[]> {
    this.#packs ??= readPacks(this.folder);
    return this.#packs;
  }
}

async function readPacks(folder: string): Promise<readonly Pack[]> {
  const names = await readdir(folder).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const packs: Pack[] = [];
  for (const name of names.filter((name) => name.endsWith('.idx'))) {
    const [index, data] = await Promise.all(
      [name, name.replace(/idx$/, 'pack')].map((file) => readRegularFile(join(folder, file), MAX_PACK_BYTES)),
    );
    if (index && data) packs.push(new Pack(index.bytes, data.bytes)); // a repack takes them away at any time
  }
  return packs;
}

/** One file of objects with its index, of which only the second version has been written for twenty years. */
class Pack {
  readonly #count: number;

  constructor(
    private readonly index: Buffer,
    private readonly data: Buffer,
  ) {
    if (index.readUInt32BE(0) !== 0xff744f63 || index.readUInt32BE(4) !== 2) {
      throw new Error('Unknown kind of Git pack index.');
    }
    this.#count = index.readUInt32BE(8 + 255 * 4);
  }

  find(id: string): GitObject | undefined {
    const wanted = Buffer.from(id, 'hex');
    const first = wanted.readUInt8();
    let low = first === 0 ? 0 : this.index.readUInt32BE(8 + (first - 1) * 4);
    let high = this.index.readUInt32BE(8 + first * 4);
    while (low < high) {
      const middle = (low + high) >>> 1;
      const start = NAMES + middle * ID_BYTES;
      const order = this.index.compare(wanted, 0, ID_BYTES, start, start + ID_BYTES);
      if (order === 0) return this.#at(this.#offset(middle));
      if (order < 0) low = middle + 1;
      else high = middle;
    }
    return undefined;
  }

  #offset(place: number): number {
    const offsets = NAMES + this.#count * (ID_BYTES + 4); // behind the names and a checksum for each
    const offset = this.index.readUInt32BE(offsets + place * 4);
    const isLarge = offset >= 2 ** 31;
    return isLarge ? Number(this.index.readBigUInt64BE(offsets + this.#count * 4 + (offset - 2 ** 31) * 8)) : offset;
  }

  #at(offset: number): GitObject {
    const reader = new Numbers(this.data, offset);
    const kind = reader.kind();
    const type = types[kind];
    if (type) return { type, content: inflateSync(this.data.subarray(reader.position)) };

    let base: GitObject | undefined;
    if (kind === OFFSET_DELTA) base = this.#at(offset - reader.distance());
    if (kind === NAMED_DELTA) base = this.find(reader.id());
    if (!base) throw new Error('Unreadable Git pack.');
    return { type: base.type, content: patched(base.content, inflateSync(this.data.subarray(reader.position))) };
  }
}

/** Where the names begin in an index: behind its mark, its version and the counts by first byte. */
const NAMES = 8 + 256 * 4;

/** Rebuilds a content from parts of another one and new bytes. */
function patched(base: Buffer, delta: Buffer): Buffer {
  const reader = new Numbers(delta);
  reader.size(); // of the base
  const size = reader.size();
  const parts: Buffer[] = [];
  while (reader.position < delta.length) {
    const order = reader.byte();
    if (order & 0x80) {
      const start = reader.chosenBytes(order, 4);
      const length = reader.chosenBytes(order >> 4, 3) || 0x10000;
      parts.push(base.subarray(start, start + length));
    } else {
      parts.push(delta.subarray(reader.position, reader.position + order));
      reader.position += order;
    }
  }
  const content = Buffer.concat(parts);
  if (content.length !== size) throw new Error('Unreadable Git pack.');
  return content;
}

/** The several ways in which a pack writes its numbers. */
class Numbers {
  constructor(
    private readonly bytes: Buffer,
    public position = 0,
  ) {}

  byte(): number {
    return this.bytes.readUInt8(this.position++);
  }

  /** The kind of the object that begins here. Its size is known from its content. */
  kind(): number {
    const first = this.byte();
    if (first & 0x80) this.size();
    return (first >> 4) & 7;
  }

  size(): number {
    let size = 0;
    for (let scale = 1; ; scale *= 128) {
      const byte = this.byte();
      size += (byte & 0x7f) * scale;
      if (byte < 0x80) return size;
    }
  }

  /** How far back another object of the pack begins. */
  distance(): number {
    let byte = this.byte();
    let distance = byte & 0x7f;
    while (byte & 0x80) {
      byte = this.byte();
      distance = (distance + 1) * 128 + (byte & 0x7f);
    }
    return distance;
  }

  id(): string {
    this.position += ID_BYTES;
    return this.bytes.toString('hex', this.position - ID_BYTES, this.position);
  }

  /** Only the bytes that are not zero are there; the lowest bits of `flags` tell which. */
  chosenBytes(flags: number, count: number): number {
    let number = 0;
    for (let place = 0; place < count; place++) if (flags & (1 << place)) number += this.byte() * 256 ** place;
    return number;
  }
}
