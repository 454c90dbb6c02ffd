import { isUtf8 } from 'node:buffer';
import { dirname } from 'node:path';
import { z } from 'zod';
import { atomicFile, sweepStaged } from './atomic-file.js';
import { CodedError } from './errors.js';
import { makeFolder } from './make-folder.js';
import { mapsAsObjects } from './records.js';
import { fileStamp, readRegularFile } from './regular-file.js';
import { SerialQueue } from './serial-queue.js';

export interface JsonStoreOptions<Value> {
  path: string;
  /** Checks what is read and what is written. Upgrade older files in a `z.preprocess` around it. */
  schema: z.ZodType<Value>;
  /** The value as long as there is no file. */
  initial: () => Value;
  /** A larger file is not read, and none is written; 16 MiB without it. */
  maxBytes?: number;
  /** Blanks for each level; compact without it. */
  indent?: number;
  finalNewline?: boolean;
  /** Every update survives a power cut as soon as it has returned; see `atomicFile`. */
  durable?: boolean;
}

const MAX_BYTES = 16 * 2 ** 20;

/** The file is there, but cannot be read or is not valid. It keeps its bytes: no update goes through until it is mended. */
export class StoredFileError extends CodedError<'unreadable' | 'invalid'> {
  /** Which file it is, what to do and what is wrong with it, in one line. */
  get reason(): string {
    const { cause } = this;
    const message = `${this.message} Mend it or restore a copy; nothing writes over it.`;
    if (!(cause instanceof Error)) return message;
    const isParsed = cause instanceof z.ZodError;
    const hasMore = isParsed && cause.issues.some(({ code }) => code === 'unrecognized_keys');
    const advice = hasMore ? 'If a newer version of the application has written it, update this one instead. ' : '';
    const reason = isParsed ? z.prettifyError(cause) : cause.message;
    return `${message} ${advice}${reason.replace(/\s+/g, ' ')}`;
  }
}

/** Owns one JSON file. Nobody sees a change that was not saved, and an edit by hand is seen at the next read. */
export class JsonStore<Value> {
  readonly #queue = new SerialQueue();
  #known: { stamp: string; value: Value } | undefined;
  #swept: Promise<void> | undefined;

  constructor(private readonly options: JsonStoreOptions<Value>) {}

  /** The saved value. It is shared and frozen. An unchanged file costs one look at its entry. */
  async read(): Promise<Value> {
    const { path, schema, initial, maxBytes = MAX_BYTES } = this.options;
    const unreadable = (cause: unknown) => {
      throw new StoredFileError('unreadable', `${path} cannot be read.`, [], { cause });
    };
    const stamp = await fileStamp(path).catch(unreadable);
    if (stamp !== undefined && stamp === this.#known?.stamp) return this.#known.value;

    this.#swept ??= sweepStaged(path);
    await this.#swept.catch(unreadable);
    const file = stamp !== undefined && (await readRegularFile(path, maxBytes).catch(unreadable));
    if (!file) return freeze(structuredClone(initial()));
    try {
      const value = freeze(schema.parse(JSON.parse(utf8Text(file.bytes))));
      this.#known = { stamp: file.stamp, value };
      return value;
    } catch (cause) {
      throw new StoredFileError('invalid', `${path} is not valid.`, [], { cause });
    }
  }

  /**
   * Saves what `change` makes of the current value. It gets a copy of its own, runs when every earlier update has ended,
   * and refuses by throwing.
   */
  update(change: (current: Value) => Value | Promise<Value>): Promise<Value> {
    return this.#queue.run(async () => {
      const next = await change(structuredClone(await this.read()));
      return this.#save(this.options.schema.parse(next));
    });
  }

  /**
   * `update` for a large file of which each change touches little: neither copied nor checked as a whole. `change` builds
   * the next value around the parts of the shared one that stay, and answers for what it adds. The same value again
   * writes nothing.
   */
  revise(change: (current: Value) => Value | Promise<Value>): Promise<Value> {
    return this.#queue.run(async () => {
      const current = await this.read();
      const next = await change(current);
      return next === current ? current : this.#save(next);
    });
  }

  async #save(value: Value): Promise<Value> {
    const { path, maxBytes = MAX_BYTES, indent, finalNewline, durable } = this.options;
    const bytes = Buffer.from(JSON.stringify(freeze(value), mapsAsObjects, indent) + (finalNewline ? '\n' : ''));
    if (bytes.length > maxBytes) throw new CodedError('too-large', `${path} would pass ${maxBytes} bytes.`);
    await makeFolder(dirname(path));
    await atomicFile(path, bytes, { named: true, durable });
    const stamp = await fileStamp(path);
    this.#known = stamp === undefined ? undefined : { stamp, value };
    return value;
  }

  /** Resolves when every update asked for so far has ended. */
  settled(): Promise<void> {
    return this.#queue.settled();
  }
}

/** As a strict `TextDecoder` does it, without taking most of the time that reading a large file needs. */
function utf8Text(bytes: Buffer): string {
  if (!isUtf8(bytes)) throw new TypeError('The text is not valid UTF-8.');
  return bytes.toString('utf8').replace(/^\ufeff/, '');
}

/** A caller that changes the shared value fails there and then, instead of showing everybody an unsaved change. */
function freeze<Value>(value: Value): Value {
  if (typeof value === 'object' && value !== null && !Object.isFrozen(value)) {
    Object.freeze(value);
    for (const part of value instanceof Map ? value.values() : Object.values(value)) freeze(part);
  }
  return value;
}
