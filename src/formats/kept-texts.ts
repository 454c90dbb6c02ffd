import { type FileHandle, open, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { isMissing } from '../kernel/errors.js';
import { sha256 } from '../kernel/json.js';
import { KeyedQueue } from '../kernel/keyed-queue.js';
import { managedPath } from '../kernel/managed-path.js';
import { Recent } from '../kernel/recent.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { EXECUTIONS } from './execution-files.js';
import { endsOfPieces } from './text-pieces.js';

/**
 * Stands for a text of which others have most already, as each question repeats the instructions and the conversation. Its
 * pieces lie in numbered files, each from one place to another.
 */
export const KeptTextSchema = z.strictObject({
  sha256: z.string(),
  pieces: z.array(z.tuple([z.int().min(1), z.int().min(0), z.int().min(0)])),
});
export type KeptText = z.output<typeof KeptTextSchema>;

const FOLDER = `${EXECUTIONS}/texts`;
/** Behind this size the next file begins, so that the first question after a start has little to read. */
const MAX_FILE_BYTES = 4 * 2 ** 20;
const MAX_TEXT_BYTES = 64 * 2 ** 20;

/** The last file, to which pieces are added, and where each lies in it. */
interface Shelf {
  readonly file: number;
  size: number;
  readonly places: Map<string, number>;
}

const shelves = new Recent<string, Shelf>(8);
const adding = new KeyedQueue();

/** Keeps texts among the files of an agent, where none ever changes, or goes before the agent does. They are on disk then. */
export async function keepTexts(directory: string, texts: readonly string[]): Promise<KeptText[]> {
  if (texts.length === 0) return [];
  return adding.run(directory, async () => {
    const folder = dirname(await managedPath(directory, `${FOLDER}/1`, true));
    const shelf = await lastShelf(folder, shelves.get(directory));
    shelves.set(directory, shelf);
    const added: Buffer[] = [];
    const kept = texts.map((text) => placed(Buffer.from(text), shelf, added));
    try {
      if (added.length > 0) await append(await managedPath(directory, `${FOLDER}/${shelf.file}`), Buffer.concat(added));
      return kept;
    } catch (error) {
      shelf.size = Number.NaN; // only the file itself knows now
      throw error;
    }
  });
}

async function lastShelf(folder: string, known: Shelf | undefined): Promise<Shelf> {
  const names = (await readdir(folder)).filter((name) => /^\d{1,9}$/.test(name));
  const file = Math.max(1, ...names.map(Number));
  const handle = names.length > 0 ? await open(join(folder, String(file))) : undefined;
  const size = (await handle?.stat())?.size ?? 0;
  await handle?.close();
  if (size >= MAX_FILE_BYTES) return { file: file + 1, size: 0, places: new Map() };
  if (known?.file === file && known.size === size) return known;
  const { bytes } = (await readRegularFile(join(folder, String(file)), MAX_FILE_BYTES)) ?? { bytes: Buffer.alloc(0) };
  const places = new Map<string, number>();
  let start = 0;
  for (const end of endsOfPieces(bytes)) {
    places.set(sha256(bytes.subarray(start, end)), start);
    start = end;
  }
  return { file, size: bytes.length, places };
}

/** Finds a place for each piece. Those that are new come to `added`. */
function placed(text: Buffer, shelf: Shelf, added: Buffer[]): KeptText {
  const pieces: KeptText['pieces'] = [];
  let start = 0;
  for (const end of endsOfPieces(text)) {
    const piece = text.subarray(start, end);
    const hash = sha256(piece);
    let place = shelf.places.get(hash);
    if (place === undefined) {
      place = shelf.size;
      shelf.places.set(hash, place);
      shelf.size += piece.length;
      added.push(piece);
    }
    const last = pieces.at(-1);
    if (last?.[2] === place) last[2] += piece.length;
    else pieces.push([shelf.file, place, place + piece.length]);
    start = end;
  }
  return { sha256: sha256(text), pieces };
}

async function append(path: string, bytes: Buffer): Promise<void> {
  const file = await open(path, 'a', 0o600);
  try {
    await file.appendFile(bytes);
    await file.datasync();
  } finally {
    await file.close();
  }
}

/** The texts as they were. Undefined for one whose pieces are not there any more. */
export async function readKept(directory: string, texts: readonly KeptText[]): Promise<(string | undefined)[]> {
  const files = new Map<number, FileHandle | undefined>();
  const read = async ([number, start, end]: KeptText['pieces'][number]) => {
    if (!files.has(number)) files.set(number, await openFile(directory, number));
    const length = Math.max(0, end - start);
    const result = await files.get(number)?.read(Buffer.allocUnsafe(length), 0, length, start);
    return result?.buffer.subarray(0, result.bytesRead) ?? Buffer.alloc(0);
  };
  try {
    const found: (string | undefined)[] = [];
    for (const { sha256: hash, pieces } of texts) {
      const bytes: Buffer[] = [];
      const size = pieces.reduce((sum, [, start, end]) => sum + Math.max(0, end - start), 0);
      if (size <= MAX_TEXT_BYTES) for (const piece of pieces) bytes.push(await read(piece));
      const text = Buffer.concat(bytes);
      found.push(sha256(text) === hash ? text.toString() : undefined);
    }
    return found;
  } finally {
    for (const file of files.values()) await file?.close();
  }
}

async function openFile(directory: string, number: number): Promise<FileHandle | undefined> {
  try {
    return await open(await managedPath(directory, `${FOLDER}/${number}`));
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}
