import { type Entry, fromBufferPromise, type ZipFile } from 'yauzl';

interface Limits {
  readonly maxParts: number;
  readonly maxBytes: number;
}

/** With 2 before 10. */
const natural = new Intl.Collator('en', { numeric: true });

/** The texts in an Office file whose names are wanted, in the order of these names. Belongs into a thread of its own. */
export async function officeParts(
  bytes: Uint8Array,
  isWanted: (name: string) => boolean,
  { maxParts, maxBytes }: Limits,
): Promise<Map<string, string>> {
  refuseCompound(bytes);
  const file = await fromBufferPromise(Buffer.from(bytes), { lazyEntries: true });
  const entries: Entry[] = [];
  for await (const entry of file.eachEntry()) if (isWanted(entry.fileName)) entries.push(entry);
  if (entries.length < 1 || entries.length > maxParts) {
    throw new Error('This Office file has no readable content or too many sections.');
  }
  entries.sort((left, right) => natural.compare(left.fileName, right.fileName));
  const parts = new Map<string, string>();
  let room = maxBytes;
  for (const entry of entries) {
    const part = await inflated(file, entry, room);
    room -= part.length;
    const isWide = part[0] === 0xff && part[1] === 0xfe; // rare, but allowed
    parts.set(entry.fileName, part.toString(isWide ? 'utf16le' : 'utf8'));
  }
  return parts;
}

/** The format of old Office files, which new ones use for their encryption. */
export const isCompound = (bytes: Uint8Array): boolean =>
  Buffer.from(bytes.subarray(0, 8)).equals(Buffer.from('d0cf11e0a1b11ae1', 'hex'));

/** Says what to do with a file that cannot be read. */
export function refuseCompound(bytes: Uint8Array): void {
  if (!isCompound(bytes)) return;
  const isLocked = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes('EncryptedPackage', 0, 'utf16le');
  throw new Error(
    isLocked
      ? 'This Office file is protected by a password. Save a copy without one and use that.'
      : 'This is an Office file of the old kind (.doc, .xls, .ppt). Save it as .docx, .xlsx or .pptx and use that.',
  );
}

async function inflated(file: ZipFile, entry: Entry, maxBytes: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let bytes = 0;
  for await (const chunk of await file.openReadStreamPromise(entry)) {
    bytes += chunk.length;
    if (bytes > maxBytes) throw new Error('Office XML exceeds the conversion limit.');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
