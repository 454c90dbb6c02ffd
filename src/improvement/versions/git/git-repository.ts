import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { deflateSync, inflateSync } from 'node:zlib';
import { moveOver } from '../../../kernel/atomic-file.js';
import { makeFolder } from '../../../kernel/make-folder.js';
import { entryAt } from '../../../kernel/managed-path.js';
import { readRegularFile } from '../../../kernel/regular-file.js';
import { readSmallFile } from '../../../kernel/small-file.js';
import { decoded, encoded, type GitObject, type GitObjects, idOf } from './git-object.js';
import { GitPacks } from './git-packs.js';

const MAX_OBJECT_BYTES = 16 * 2 ** 20;

/**
 * A bare Git repository that any other program may read and pack. Its owner lets only one caller write at a time.
 *
 * An object is never read again to see whether it is whole, so each file is written beside and moved to its place.
 */
export class GitRepository {
  readonly #packs: GitPacks;
  /** What was read. It goes with this object, so use one only for as long as a task takes. */
  readonly #known = new Map<string, GitObject>();

  constructor(private readonly folder: string) {
    this.#packs = new GitPacks(join(folder, 'objects', 'pack'));
  }

  /** Makes the repository, or clears it of what a killed process has left. Call it before anything is written. */
  async init(): Promise<void> {
    const head = join(this.folder, 'HEAD');
    if (await entryAt(head)) return this.#sweep();
    for (const name of ['objects', 'refs']) await makeFolder(join(this.folder, name));
    await this.#place(join(this.folder, 'config'), '[core]\n\trepositoryformatversion = 0\n\tbare = true\n');
    await this.#place(head, 'ref: refs/heads/main\n'); // last: without it, this is no repository
  }

  /** Writes the objects that are not there yet. Each is checked, since a killed process may have left only some of them. */
  async write(objects: GitObjects): Promise<void> {
    await Promise.all([...objects.bytes].map(([id, bytes]) => this.#write(id, bytes)));
  }

  async #write(id: string, bytes: Buffer): Promise<void> {
    const path = this.#pathOf(id);
    if (existsSync(path) || (await this.#packs.find(id))) return; // a version has hundreds, nearly all from the one before
    await makeFolder(dirname(path));
    await this.#place(path, deflateSync(bytes));
  }

  async read(id: string): Promise<GitObject> {
    const known = this.#known.get(id);
    if (known) return known;
    const path = this.#pathOf(id);
    const file = readSmallFile(path) ?? (await readRegularFile(path, MAX_OBJECT_BYTES))?.bytes;
    const found = file ? decoded(inflateSync(file, { maxOutputLength: MAX_OBJECT_BYTES })) : await this.#packs.find(id);
    if (!found || idOf(encoded(found)) !== id) throw new Error(`The Git object ${id} is missing or damaged.`);
    this.#known.set(id, found);
    return found;
  }

  /** `name` begins with "refs/". */
  async point(name: string, id: string): Promise<void> {
    const path = join(this.folder, name);
    await makeFolder(dirname(path));
    await this.#place(path, `${id}\n`);
  }

  #pathOf(id: string): string {
    return join(this.folder, 'objects', id.slice(0, 2), id.slice(2));
  }

  async #sweep(): Promise<void> {
    const objects = join(this.folder, 'objects');
    for (const name of await readdir(objects)) if (name.startsWith(STAGED)) await rm(join(objects, name));
  }

  async #place(path: string, content: string | Uint8Array): Promise<void> {
    const staged = join(this.folder, 'objects', `${STAGED}${randomUUID()}`);
    try {
      await writeFile(staged, content, { mode: 0o600, flag: 'wx', flush: true });
      await moveOver(staged, path);
    } catch (error) {
      await rm(staged, { force: true }).catch(() => {}); // the first failure is the one to tell
      throw error;
    }
  }
}

/** Git itself takes files of such a name for unfinished ones. */
const STAGED = 'tmp_obj_';
