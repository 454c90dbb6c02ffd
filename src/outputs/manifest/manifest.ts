import { setImmediate as otherWork } from 'node:timers/promises';
import { z } from 'zod';
import { DigestSchema } from '../../contracts/identifiers.js';
import { OutputWriteResultSchema } from '../../contracts/outputs/output-result.js';
import { groupBy } from '../../kernel/group.js';
import { type Change, Entries, type Revision } from './entries.js';
import { JsonMembers } from './json-members.js';

/** Answers a repeated request, whatever has become of the file since. */
export const ReceiptSchema = z.strictObject({
  /** Tells a repetition from another request that uses the same id by mistake. */
  fingerprint: DigestSchema,
  result: OutputWriteResultSchema,
});
export type ReceiptSchema = z.output<typeof ReceiptSchema>;

export interface ManifestChange {
  readonly files: Iterable<Change<OutputWriteResultSchema>>;
  readonly receipts?: Iterable<Change<ReceiptSchema>>;
}

const SLICE_MS = 5;

/** Many disks take names for the same that differ in case, or in how an accent is written. */
export const folded = (path: string): string => path.normalize('NFC').toLowerCase();

/** What is known of the files in an output folder. */
export class Manifest {
  /** The current version of each live path, and archived versions under their archive paths. */
  readonly files = new Entries<OutputWriteResultSchema>();
  /** By request id. */
  readonly receipts = new Entries<ReceiptSchema>();
  #byName: ReadonlyMap<string, readonly (readonly [string, OutputWriteResultSchema])[]> | undefined;

  /** Throws when it is no sound manifest. A large one is read with pauses for other work. */
  static async parse(bytes: Buffer): Promise<Manifest> {
    const manifest = new Manifest();
    const json = new JsonMembers(bytes);
    const missing = new Set<string>(['files', 'receipts']);
    for (const field of json.keys()) {
      if (!missing.delete(field)) throw new SyntaxError(`Unexpected or repeated field ${field}.`);
      if (field === 'files') await fill(manifest.files, OutputWriteResultSchema, json);
      else await fill(manifest.receipts, ReceiptSchema, json);
    }
    json.end();
    if (missing.size > 0) throw new SyntaxError(`Missing: ${[...missing]}.`);
    return manifest;
  }

  /** The files that some disk takes for the one of this path. */
  named(path: string): readonly OutputWriteResultSchema[] {
    this.#byName ??= groupBy(this.files, ([key]) => folded(key));
    return (this.#byName.get(folded(path)) ?? []).map(([, known]) => known);
  }

  /** The JSON text of the manifest with these changes, which hold once they are applied. */
  revise({ files, receipts = [] }: ManifestChange): Revision {
    const revised = [this.files.revise(files), this.receipts.revise(receipts)] as const;
    return {
      json: [
        Buffer.from('{"files":{'),
        ...revised[0].json,
        Buffer.from('},"receipts":{'),
        ...revised[1].json,
        Buffer.from('}}'),
      ],
      apply: () => {
        for (const { apply } of revised) apply();
        this.#byName = undefined;
      },
    };
  }
}

async function fill<Value>(entries: Entries<Value>, schema: z.ZodType<Value>, json: JsonMembers): Promise<void> {
  let members: Change<Value>[] = [];
  let pause = performance.now() + SLICE_MS;
  for (const key of json.keys()) {
    members.push([key, schema.parse(json.value())]);
    if (performance.now() < pause) continue;
    entries.revise(members).apply();
    members = [];
    await otherWork();
    pause = performance.now() + SLICE_MS;
  }
  entries.revise(members).apply();
}
