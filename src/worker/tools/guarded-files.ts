import { constants, lstatSync } from 'node:fs';
import { access, readdir } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import { toUtf8 } from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { isResourcePath } from '../../formats/agent-resources.js';
import { isDocument } from '../../formats/documents/read-document.js';
import { atomicFile, changeMode } from '../../kernel/atomic-file.js';
import { isMissing } from '../../kernel/errors.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { entryAt } from '../../kernel/managed-path.js';
import { unportable } from '../../kernel/portable-name.js';
import { FileRefused, readBeginning, readRegularFile } from '../../kernel/regular-file.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { FileGuard, type GuardOptions } from './file-guard.js';
import { refuseBrokenResource } from './resource-limits.js';
import type { ResourceSnapshot } from './resource-snapshot.js';

const MIB = 2 ** 20;
const MAX_READ_BYTES = 4 * MIB;
const MAX_WRITE_BYTES = MIB;
const MAX_SEARCHED_BYTES = 64 * MIB;
/** So much of a file tells whether it is text. */
const TOLD_BY = 8_192;
const MAX_WALKED_PATHS = 100_000;

const hidden = new Set(['.ruravo', '.git']);
/** Copies of the agent's texts, one for each version that ever ran: in lists and searches they would bury its own files. */
const VERSIONS = 'harness-resources';

export interface FoundFile {
  readonly path: string;
  /** From the start of the search on, with "/" between its parts. */
  readonly name: string;
}

/** The files that an agent sees: its own folder, with the resources of this execution, and what it was given to read. */
export class GuardedFiles {
  readonly #guard: FileGuard;
  readonly #root: string;

  constructor(
    context: AgentContext,
    private readonly options: GuardOptions,
    private readonly snapshot: ResourceSnapshot,
  ) {
    this.#guard = new FileGuard(context, this.snapshot, options);
    this.#root = context.cwd;
  }

  /** The one place of a path, however it is written. All others take only that. */
  placeOf(path: string): string {
    return this.#guard.placeOf(path);
  }

  /** Fails when there is nothing to read. */
  async findToRead(path: string): Promise<void> {
    await this.#guard.check(path, 'resource');
    if (this.snapshot.textOf(path) === undefined) await access(path);
  }

  async read(path: string): Promise<Buffer> {
    await this.#guard.check(path, 'resource');
    const resource = this.snapshot.textOf(path);
    if (resource !== undefined) return Buffer.from(resource);
    const bytes = await readFromDisk(path, MAX_READ_BYTES);
    await this.#guard.checkAfterRead(path);
    return bytes;
  }

  async findToEdit(path: string): Promise<void> {
    await this.#guard.check(path, 'write');
    await access(path);
  }

  async readToEdit(path: string): Promise<Buffer> {
    await this.#guard.check(path, 'write');
    return readFromDisk(path, MAX_SEARCHED_BYTES);
  }

  async write(path: string, text: string): Promise<void> {
    await this.#guard.check(path, 'write');
    if (Buffer.byteLength(text) > MAX_WRITE_BYTES) throw new Error('Working-file writes are limited to 1 MiB.');
    const before = await entryAt(path);
    if (before && !before.isFile()) throw new Error(`${path} is not a regular file.`);
    const fault = before ? undefined : unportable(relative(this.#root, path).split(sep));
    if (fault) throw new Error(fault);
    await refuseBrokenResource(this.#root, path, text);
    if (before) await access(path, constants.W_OK); // replacing a file would not mind that it is read-only
    await this.#prepareOwnChange(path, text);
    await makeFolder(dirname(path), this.#root);
    await atomicFile(path, text);
    if (before) await changeMode(path, Number(before.mode)); // a script stays one
    await this.snapshot.renew(path);
  }

  async #prepareOwnChange(path: string, text: string): Promise<void> {
    const name = relative(this.#root, path).split(sep).join('/');
    if (!isResourcePath(name) || (await this.options.prepareOwnChange(name, text))) return;
    throw new Error('The present version of this file could not be kept for the user, so nothing was written.');
  }

  /** Fails for what the agent may not read: nobody is to hear that the user's own folder is not there. */
  async exists(path: string): Promise<boolean> {
    await this.#guard.check(path, 'read');
    if (this.snapshot.textOf(path) !== undefined || this.snapshot.namesIn(path)) return true;
    return access(path).then(
      () => true,
      () => false,
    );
  }

  /** Whether the agent could look there, and there is nothing. Asks the disk alone, and only about places that are open. */
  async lacks(path: string): Promise<boolean> {
    const isKnown = this.snapshot.textOf(path) !== undefined || this.snapshot.namesIn(path);
    return !isKnown && this.#guard.isOpen(path) && !(await entryAt(path).catch(() => true));
  }

  async isFolder(path: string): Promise<boolean> {
    await this.#guard.check(path, 'read');
    return this.#isFolder(path);
  }

  /** To some models, the host tells no names of files that hold account data. */
  async namesIn(folder: string): Promise<string[]> {
    await this.#guard.check(folder, 'read');
    const paths = (await this.#namesIn(folder)).map((name) => join(folder, name));
    return (await this.#guard.authorized(paths, true)).map((path) => basename(path));
  }

  /**
   * The file itself, or all files below the folder in a stable order. What the agent may not read is passed over: the
   * host is asked once for each folder.
   */
  async filesBelow(start: string, signal?: AbortSignal): Promise<FoundFile[]> {
    if (!(await this.isFolder(start))) return [{ path: start, name: basename(start) }];
    const found: FoundFile[] = [];
    let walked = 1;
    const walk = async (folder: string, names: readonly string[], way: string): Promise<void> => {
      walked += names.length;
      if (walked > MAX_WALKED_PATHS) {
        throw new Error(`Search exceeds ${MAX_WALKED_PATHS} paths. Select a narrower directory.`);
      }
      const paths = names.map((name) => join(folder, name));
      for (const path of await this.#guard.readable(paths, folder)) {
        signal?.throwIfAborted();
        const name = way + basename(path);
        const isFolder = this.#isFolderNow(path);
        if (isFolder === false) found.push({ path, name });
        if (isFolder) await walk(path, await this.#namesIn(path).catch(() => []), `${name}/`);
      }
    };
    await walk(start, await this.#namesIn(start), '');
    return found;
  }

  /** Reads one of `filesBelow`. Before anybody else sees what is in it, `release` has to agree. */
  async readFound({ path }: FoundFile): Promise<Buffer> {
    const resource = this.snapshot.textOf(path);
    if (resource !== undefined) return Buffer.from(resource);
    const small = readSmallFile(path);
    if (small) return small;
    const { bytes } = (!isDocument(path) && (await readBeginning(path, TOLD_BY).catch(() => undefined))) || {};
    const isPicture = bytes && toUtf8(bytes).includes(0); // or a film, or anything else that is no text
    return isPicture ? bytes : readFromDisk(path, MAX_SEARCHED_BYTES);
  }

  /** Fails when one of these files, or the permission to read it, has changed since. */
  async release(files: readonly FoundFile[]): Promise<void> {
    const read = files.flatMap(({ path }) => (this.snapshot.textOf(path) === undefined ? [path] : []));
    if (read.length > 0) await this.#guard.checkAfterRead(...read);
  }

  #isFolder(path: string): boolean {
    if (this.snapshot.textOf(path) !== undefined) return false;
    try {
      return lstatSync(path).isDirectory();
    } catch (error) {
      if (isMissing(error) && this.snapshot.namesIn(path)) return true;
      throw error;
    }
  }

  /** Undefined for what is gone meanwhile. */
  #isFolderNow(path: string): boolean | undefined {
    try {
      return this.#isFolder(path);
    } catch {
      return undefined;
    }
  }

  async #namesIn(folder: string): Promise<string[]> {
    const names = await readdir(folder).catch((error) => {
      if (isMissing(error)) return [];
      throw error;
    });
    const isShown = (name: string) => !hidden.has(name) && !(name === VERSIONS && folder === this.#root);
    const resources = [...(this.snapshot.namesIn(folder) ?? [])];
    return [...new Set([...names, ...resources])].filter(isShown).sort();
  }
}

async function readFromDisk(path: string, maxBytes: number): Promise<Buffer> {
  try {
    const file = await readRegularFile(path, maxBytes);
    if (file) return file.bytes;
  } catch (error) {
    if (!(error instanceof FileRefused)) throw error;
    const isSearched = maxBytes > MAX_READ_BYTES;
    throw new Error(
      error.code === 'too-large'
        ? `File is larger than the 4 MiB basic-read limit.${isSearched ? '' : ' Its text can be searched with grep.'}`
        : `${path} is not a file. List a folder with ls.`,
    );
  }
  throw new Error('The file does not exist any more.');
}
