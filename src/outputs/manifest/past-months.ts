import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import { ConnectionBindingsSchema, mergeConnectionSources } from '../../contracts/connections/connection-bindings.js';
import { Refusal } from '../../contracts/operation.js';
import { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { chunks } from '../../kernel/group.js';
import { fileLines } from '../../kernel/regular-file.js';
import type { OutputFolder } from '../output-folder.js';
import { isArchived, STATE_FOLDER } from '../output-path.js';
import { folded, type Manifest, ReceiptSchema } from './manifest.js';

/** The first line of a month. It answers most questions. */
const HeadSchema = z.strictObject({
  requests: z.array(z.string()).transform((ids): ReadonlySet<string> => new Set(ids)),
  connectionSources: ConnectionBindingsSchema,
});
type Head = z.output<typeof HeadSchema>;

/** Every other line of a month: the receipt of a request, or what was known of a version under its path in the archive. */
const RecordSchema = z.union([
  z.tuple([z.literal('receipt'), z.string(), ReceiptSchema]),
  z.tuple([z.literal('version'), z.string(), OutputWriteResultSchema]),
]);
type StoredRecord = z.output<typeof RecordSchema>;

const LINES_AT_ONCE = 64;

/** What the manifest no longer has room for, in a file for each month. They are written once and never changed. */
export class PastMonths {
  readonly #heads = new Map<string, Promise<Head>>();

  constructor(private readonly folder: Pick<OutputFolder, 'walk' | 'manifest'>) {}

  async receipt(requestId: string): Promise<ReceiptSchema | undefined> {
    for (const file of await this.#files()) {
      if (!(await this.#head(file)).requests.has(requestId)) continue;
      for await (const [kind, id, record] of recordsIn(file)) if (kind === 'receipt' && id === requestId) return record;
    }
    return undefined;
  }

  /** What was known of archived versions, by their paths in the archive. */
  async versions(paths: readonly string[]): Promise<OutputWriteResultSchema[]> {
    const asked = new Set(paths.map(folded).filter(isArchived));
    const found: OutputWriteResultSchema[] = [];
    if (asked.size === 0) return found;
    for (const file of await this.#files()) {
      for await (const [kind, path, record] of recordsIn(file)) {
        if (kind === 'version' && asked.has(folded(path))) found.push(record);
      }
    }
    return found;
  }

  async connectionSources(): Promise<ConnectionBindingsSchema> {
    const heads = await Promise.all((await this.#files()).map((file) => this.#head(file)));
    return mergeConnectionSources(
      [],
      heads.flatMap(({ connectionSources }) => connectionSources),
    );
  }

  /** Moves the oldest month out of the manifest. When that is cut short, both know of it, which harms nobody. */
  async takeOldest(manifest: Manifest): Promise<void> {
    const monthOf = ({ writtenAt }: OutputWriteResultSchema) => writtenAt.slice(0, 7);
    const [month = ''] = Array.from(manifest.receipts, ([, { result }]) => monthOf(result)).sort();
    const receipts = Array.from(manifest.receipts).filter(([, { result }]) => monthOf(result) === month);
    const versions = Array.from(manifest.files).filter(
      ([path, result]) => isArchived(path) && monthOf(result) === month,
    );
    const records: StoredRecord[] = [
      ...receipts.map(([id, receipt]): StoredRecord => ['receipt', id, receipt]),
      ...versions.map(([path, result]): StoredRecord => ['version', path, result]),
    ];
    const head = {
      requests: receipts.map(([id]) => id),
      connectionSources: mergeConnectionSources(
        [],
        versions.flatMap(([, { attribution }]) => attribution.connectionSources ?? []),
      ),
    };
    const { path: state } = await this.folder.walk([STATE_FOLDER], true);
    const place = join(state, month);
    await sweepStaged(place);
    const known = (await this.#files()).filter((file) => file.includes(month)).length;
    await atomicFile(`${place}.${known + 1}.jsonl`, linesOf(head, records), { durable: true });

    const staged = await this.folder.manifest.stage(crypto.randomUUID(), manifest, {
      files: versions.map(([path]) => [path, null] as const),
      receipts: receipts.map(([id]) => [id, null] as const),
    });
    await staged.commit();
  }

  async #files(): Promise<string[]> {
    const { path: state, entry } = await this.folder.walk([STATE_FOLDER]);
    const names = entry ? await readdir(state) : [];
    return names
      .filter((name) => /^\d{4}-\d\d\.\d+\.jsonl$/.test(name))
      .sort()
      .map((name) => join(state, name));
  }

  async #head(file: string): Promise<Head> {
    const head = this.#heads.get(file) ?? readHead(file);
    this.#heads.set(file, head);
    return head.catch((error) => {
      this.#heads.delete(file);
      throw error;
    });
  }
}

async function* linesOf(head: object, records: readonly StoredRecord[]): AsyncGenerator<Buffer> {
  yield Buffer.from(`${JSON.stringify(head)}\n`);
  for (const some of chunks(records, LINES_AT_ONCE)) {
    yield Buffer.from(some.map((record) => `${JSON.stringify(record)}\n`).join(''));
  }
}

async function readHead(file: string): Promise<Head> {
  for await (const line of fileLines(file, Number.POSITIVE_INFINITY)) return parsed(HeadSchema, line, file);
  return parsed(HeadSchema, Buffer.from(''), file);
}

async function* recordsIn(file: string): AsyncGenerator<StoredRecord> {
  let isHead = true;
  for await (const line of fileLines(file, Number.POSITIVE_INFINITY)) {
    if (!isHead) yield parsed(RecordSchema, line, file);
    isHead = false;
  }
}

function parsed<Schema extends z.ZodType>(schema: Schema, line: Buffer, file: string): z.output<Schema> {
  try {
    return schema.parse(JSON.parse(line.toString()));
  } catch (cause) {
    const place = join(STATE_FOLDER, file.slice(dirname(file).length + 1));
    const detail = `What is known of earlier outputs could not be read. Restore or remove ${place} in the output folder.`;
    throw new Refusal('OUTPUT_WRITE_FAILED', detail).because(cause);
  }
}
