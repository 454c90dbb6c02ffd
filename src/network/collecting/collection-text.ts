import type { CollectionCommands } from '../../connections/service.js';
import { CollectionError } from './collection-error.js';

/** In characters, not in UTF-16 units, as the device tool counts. */
const SLICE = 64_000;

const CANCELLED = 'Collection cancelled.';
const TOO_LARGE = 'Collection exceeds its byte limit.';

/**
 * Everything that a command of the device tool has to say. The tool keeps a long output and names it; then it is fetched from
 * its beginning, slice by slice.
 */
export async function collectionText(
  commands: CollectionCommands,
  signal: AbortSignal,
  args: readonly string[],
  maxBytes: number,
): Promise<string> {
  const run = async (...args: string[]) => {
    if (signal.aborted) throw new CollectionError(CANCELLED);
    const { status, truncated, stdout } = await commands.runForCollection(args, signal);
    if (status === 'succeeded' && !truncated) return stdout;
    throw new CollectionError('torvek command failed, timed out or exceeded its output limit.');
  };

  const first = await run(...args);
  if (Buffer.byteLength(first) > maxBytes) throw new CollectionError(TOO_LARGE);
  if (!first.startsWith('output_id: ')) return first;
  const [, id] = /^output_id: ([\w-]+)\n/.exec(first) ?? [];
  if (id === undefined) throw new CollectionError('Unrecognized torvek continuation.');

  const { length, bytes } = sizeIn(await run('output', 'meta', id), maxBytes);
  const slices: string[] = [];
  let received = 0;
  for (let offset = 0; offset < length; offset += SLICE) {
    const size = Math.min(SLICE, length - offset);
    const reply = await run('output', 'slice', id, '--offset', `${offset}`, '--limit', `${size}`);
    const slice = sliceIn(reply, { id, size, next: offset + size < length ? offset + size : undefined });
    slices.push(slice);
    received += Buffer.byteLength(slice);
    if (received > maxBytes) throw new CollectionError(TOO_LARGE);
  }
  if (received !== bytes) throw new CollectionError('Collection byte count does not match metadata.');
  return slices.join('');
}

function sizeIn(reply: string, maxBytes: number): { length: number; bytes: number } {
  const numberOf = (name: string) => Number(new RegExp(`^${name}: (\\d+)$`, 'm').exec(reply)?.[1]);
  const [length, bytes] = [numberOf('total_runes'), numberOf('total_bytes')];
  const isSound = Number.isSafeInteger(length) && length >= 1 && length <= bytes && bytes <= maxBytes;
  if (!isSound) throw new CollectionError('Invalid or oversized torvek collection metadata.');
  return { length, bytes };
}

/** `next` is where the following slice begins, which the reply to every slice but the last has to name. */
function sliceIn(reply: string, { id, size, next }: { id: string; size: number; next: number | undefined }): string {
  const [header = '', named, advice = ''] = /^output_id: ([\w-]+)\noutput_next:\n(.*?\n\n)/s.exec(reply) ?? [];
  if (next !== undefined && !(named === id && advice.includes(`--offset ${next} `))) {
    throw new CollectionError('Incomplete torvek collection continuation.');
  }
  const body = reply.slice(header.length);
  const characters = [...body];
  if (characters.length === size) return body;
  if (characters.length === size + 1 && body.endsWith('\n')) return body.slice(0, -1);
  throw new CollectionError('Incomplete torvek collection slice.');
}
