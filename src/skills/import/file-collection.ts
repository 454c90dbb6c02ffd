import { isUtf8 } from 'node:buffer';
import type { SkillFiles } from '../library/skill-files.js';
import { refuseLargeSkill } from '../limits.js';

const MAX_PATH_CHARS = 240;
const MAX_PATHS_BYTES = 2_000;

/** The files of a skill while they are gathered. Each one is checked as it comes, whoever made it. */
export class FileCollection {
  readonly #files = new Map<string, string>();
  #bytes = 0;
  #pathBytes = 0;

  get files(): SkillFiles {
    return this.#files;
  }

  add(path: string, bytes: Uint8Array): void {
    if (!/^[\w. /-]+$/.test(path) || path.split('/').some((segment) => ['', '.', '..'].includes(segment))) {
      throw new Error('Unsupported skill filename.');
    }
    this.#bytes += bytes.length;
    refuseLargeSkill(this.#bytes, this.#files.size + 1);
    const text = skillText(bytes, path);
    this.#pathBytes += path.length;
    if (path.length > MAX_PATH_CHARS || this.#pathBytes > MAX_PATHS_BYTES) {
      throw new Error('Skill file paths exceed the inspection limit. Use shorter paths or fewer files.');
    }
    this.#files.set(path, text);
  }
}

/** The text of a file that agents are to read. `name` is what the user knows it by. */
export function skillText(bytes: Uint8Array, name: string): string {
  if (!isUtf8(bytes)) throw new Error(`${name} is not valid UTF-8.`);
  const text = new TextDecoder().decode(bytes);
  if (text.includes('\0')) {
    throw new Error('Binary skill files are not supported. Import text instructions and scripts only.');
  }
  return text;
}
