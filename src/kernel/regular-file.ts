import { type BigIntStats, constants } from 'node:fs';
import { type FileHandle, lstat, open } from 'node:fs/promises';
import { CodedError, failedWith, isMissing } from './errors.js';

export interface RegularFile {
  bytes: Buffer;
  stamp: string;
}

/** Changes whenever the file is replaced or edited. */
export const stampOf = ({ dev, ino, size, mtimeNs, ctimeNs }: BigIntStats): string =>
  [dev, ino, size, mtimeNs, ctimeNs].join();

/** Equal stamps mean an unchanged file, which needs no reading again. Undefined when there is none. */
export async function fileStamp(path: string): Promise<string | undefined> {
  try {
    return stampOf(await lstat(path, { bigint: true }));
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/** The refusal of `readRegularFile`: links, folders, devices, and files over the cap. */
export class FileRefused extends CodedError<'not-regular' | 'too-large'> {}

/** Reads a file of at most `maxBytes` whole; undefined when there is none. */
export const readRegularFile = (path: string, maxBytes: number): Promise<RegularFile | undefined> =>
  withRegularFile(path, async (handle) => {
    const stats = await handle.stat({ bigint: true });
    if (stats.size > maxBytes) throw new FileRefused('too-large', `${path} is larger than ${maxBytes} bytes.`);
    return { bytes: await handle.readFile(), stamp: stampOf(stats) };
  });

/** `readRegularFile` with only the first `count` bytes of a longer file. */
export const readBeginning = (path: string, count: number): Promise<RegularFile | undefined> =>
  withRegularFile(path, async (handle, before) => {
    const { buffer, bytesRead } = await handle.read(Buffer.allocUnsafe(count), 0, count, 0);
    return { bytes: buffer.subarray(0, bytesRead), stamp: stampOf(before) };
  });

const PIECE_BYTES = 2 ** 20;
const LINE_FEED = 10;

/** The bytes of a file of any size from one place to another, or as far as it went when it was opened. */
export async function* filePieces(path: string, from = 0, to = Number.POSITIVE_INFINITY): AsyncGenerator<Buffer> {
  const { handle } = (await openRegularFile(path)) ?? {};
  if (!handle) return;
  try {
    const end = Math.min(to, (await handle.stat()).size);
    for (let position = from; position < end; ) {
      const wanted = Math.min(PIECE_BYTES, end - position);
      const { buffer, bytesRead } = await handle.read(Buffer.allocUnsafe(wanted), 0, wanted, position);
      if (bytesRead === 0) break;
      position += bytesRead;
      yield buffer.subarray(0, bytesRead);
    }
  } finally {
    await handle.close();
  }
}

/**
 * The lines of a file of any size, without their ends, `from` a place where one begins; none when there is no file. Of a
 * line longer than `maxBytes`, its beginning.
 */
export async function* fileLines(path: string, maxBytes: number, from = 0): AsyncGenerator<Buffer> {
  let line: Buffer = Buffer.alloc(0);
  const add = (part: Buffer) => {
    const kept = part.subarray(0, maxBytes - line.length);
    line = line.length === 0 ? kept : Buffer.concat([line, kept]);
  };
  for await (const piece of filePieces(path, from)) {
    let start = 0;
    for (let end = piece.indexOf(LINE_FEED); end >= 0; end = piece.indexOf(LINE_FEED, start)) {
      add(piece.subarray(start, end));
      yield line;
      line = Buffer.alloc(0);
      start = end + 1;
    }
    add(piece.subarray(start));
  }
  if (line.length > 0) yield line;
}

/** Opens a file without following a link or waiting: some files of the system pass for regular ones, and have no end. */
export const READ = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

async function withRegularFile<Result>(
  path: string,
  use: (handle: FileHandle, before: BigIntStats) => Promise<Result>,
): Promise<Result | undefined> {
  const opened = await openRegularFile(path);
  if (!opened) return undefined;
  const { handle, before } = opened;
  try {
    return await use(handle, before);
  } catch (error) {
    if (failedWith(error, 'EAGAIN')) throw new FileRefused('not-regular', `${path} has no end.`);
    throw error;
  } finally {
    await handle.close();
  }
}

/** Tells what stood there just before: a change since then shows in the next stamp. Undefined when there is none. */
async function openRegularFile(path: string): Promise<{ handle: FileHandle; before: BigIntStats } | undefined> {
  try {
    // Opening a pipe would wait for its other end, so the look comes first; the flag covers a link that is put there since.
    const before = await lstat(path, { bigint: true });
    if (!before.isFile()) throw new FileRefused('not-regular', `${path} is not a regular file.`);
    return { handle: await open(path, READ), before };
  } catch (error) {
    if (isMissing(error)) return undefined;
    if (failedWith(error, 'ELOOP')) throw new FileRefused('not-regular', `${path} is a symbolic link.`);
    throw error;
  }
}
