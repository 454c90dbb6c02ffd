import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { StoredFileError } from '../../kernel/json-store.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { programFile } from '../../kernel/program-file.js';
import { fileStamp } from '../../kernel/regular-file.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import { threadOf } from '../../kernel/threads/thread.js';
import { MAX_LIBRARY_BYTES, type ReadLibrary, readLibrary, type StoredSkill } from './read-library.js';
import type { work } from './read-library.thread.js';

type Skills = readonly StoredSkill[];

/** A larger file is read in a thread of its own; starting one takes longer than reading less than this. */
const THREAD_BYTES = 2 ** 20;

const inThread = threadOf<typeof work>(programFile('read-library.thread.js', import.meta.url), {
  timeoutMs: 60_000,
  memoryMb: 1_000,
});

/**
 * Owns the file of all skills, which can be large: the texts stay packed in memory, so that a change is written without
 * putting them into JSON again. A file that cannot be read is never written over.
 */
export class LibraryFile {
  readonly #queue = new SerialQueue();
  #known: ReadLibrary | undefined;
  #reading: { readonly stamp: string; readonly skills: Promise<Skills> } | undefined;
  #swept = false;

  constructor(private readonly path: string) {}

  /** The skills as they are in the file now. An unchanged one costs a look at its entry. */
  async read(): Promise<Skills> {
    const stamp = await fileStamp(this.path);
    if (stamp === undefined) return [];
    if (stamp === this.#known?.stamp) return this.#known.skills;
    if (this.#reading?.stamp !== stamp) {
      const skills = this.#load().finally(() => {
        this.#reading = undefined; // what has failed once, as for want of memory, may work now
      });
      this.#reading = { stamp, skills };
    }
    return this.#reading.skills;
  }

  async #load(): Promise<Skills> {
    if (!this.#swept) await sweepStaged(this.path);
    this.#swept = true;
    const { size } = await stat(this.path);
    const reading = size > THREAD_BYTES ? inThread('readLibrary', [this.path]) : readLibrary(this.path);
    const library = await reading.catch((cause) => {
      throw new StoredFileError('invalid', `${this.path} is not valid.`, [], { cause });
    });
    this.#known = library;
    return library?.skills ?? [];
  }

  /** Saves what `change` makes of the skills, when every earlier change has ended. The same list again writes nothing. */
  update(change: (skills: Skills) => Skills): Promise<Skills> {
    return this.#queue.run(async () => {
      const skills = await this.read();
      const next = change(skills);
      if (next !== skills) await this.#save(next);
      return next;
    });
  }

  async #save(skills: Skills): Promise<void> {
    const pieces = jsonOf(skills);
    const bytes = pieces.reduce((sum, { length }) => sum + length, 0);
    if (bytes > MAX_LIBRARY_BYTES) throw new Error('Skill library exceeds 64 MiB. No changes saved.');
    await makeFolder(dirname(this.path));
    await atomicFile(this.path, pieces, { named: true });
    const stamp = await fileStamp(this.path);
    this.#known = stamp === undefined ? undefined : { stamp, skills };
  }

  settled(): Promise<void> {
    return this.#queue.settled();
  }
}

function jsonOf(skills: Skills): Uint8Array[] {
  const pieces = skills.flatMap((skill, index) => [
    `${index > 0 ? ',' : ''}${JSON.stringify(LibrarySkillSchema.parse(skill)).slice(0, -1)},"contents":{`,
    ...skill.contents.flatMap(([version, files], place) => [
      `${place > 0 ? ',' : ''}${JSON.stringify(version)}:`,
      files,
    ]),
    '}}',
  ]);
  return ['[', ...pieces, ']'].map((piece) => (typeof piece === 'string' ? Buffer.from(piece) : piece));
}
