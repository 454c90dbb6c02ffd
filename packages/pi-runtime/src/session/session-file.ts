import {
  closeSync,
  constants,
  fdatasyncSync,
  fstatSync,
  ftruncateSync,
  openSync,
  rmSync,
  type Stats,
  statSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { readJson } from '../json.js';
import { moveOverSync } from '../move-over.js';
import { readRegularFileSync } from '../regular-file.js';

const stampOf = ({ ino, size, mtimeMs }: Stats): string => [ino, size, mtimeMs].join();

/** The lines of one conversation on disk. Written synchronously: a line is safe from a killed process on return. */
export class SessionFile {
  /** Where the last whole line ends, and what follows it. */
  private end = 0;
  private rest = '';
  /** Of the file as this object knows it. */
  private stamp = '';

  constructor(readonly path: string) {}

  /** The file appears with its first line or not at all. */
  static create(path: string, firstLine: string): void {
    const staged = `${path}.${process.pid}.tmp`;
    try {
      writeFileSync(staged, `${firstLine}\n`, { mode: 0o600, flush: true });
      moveOverSync(staged, path);
    } finally {
      rmSync(staged, { force: true });
    }
  }

  /** Whether nobody else has written since. */
  get isCurrent(): boolean {
    const status = statSync(this.path, { throwIfNoEntry: false });
    return status !== undefined && stampOf(status) === this.stamp;
  }

  read(): Buffer {
    this.stamp = stampOf(statSync(this.path)); // before: a change in between shows later
    const bytes = readRegularFileSync(this.path);
    this.end = bytes.lastIndexOf('\n') + 1;
    this.rest = bytes.toString('utf8', this.end);
    return bytes;
  }

  /** Call after `read`: ends the last line where a process was killed while it wrote. */
  mend(): void {
    if (this.rest === '') return;
    if (readJson(this.rest) === undefined) {
      truncateSync(this.path, this.end);
      this.stamp = stampOf(statSync(this.path));
    } else this.append('');
    this.rest = '';
  }

  /**
   * Opened anew for each line: the file may be moved between two of them, and must never be made without its head. When it
   * is to `last`, not even a power cut takes the line back.
   */
  append(line: string, { last = false } = {}): void {
    const bytes = Buffer.from(`${line}\n`);
    const file = openSync(this.path, constants.O_WRONLY | constants.O_APPEND);
    try {
      const before = fstatSync(file);
      const written = writeSync(file, bytes);
      if (written === bytes.length) {
        if (last) fdatasyncSync(file);
        if (stampOf(before) === this.stamp) this.stamp = stampOf(fstatSync(file));
        return;
      }
      ftruncateSync(file, before.size); // the next line must not continue this one
      throw new Error(`Only ${written} of ${bytes.length} bytes could be written to ${this.path}. Is the disk full?`);
    } finally {
      closeSync(file);
    }
  }
}
