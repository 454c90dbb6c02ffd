import { programFile } from '../../kernel/program-file.js';
import { SerialQueue } from '../../kernel/serial-queue.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { work } from './compile-skill.thread.js';

const inThread = threadOf<typeof work>(programFile('compile-skill.thread.js', import.meta.url), {
  timeoutMs: 60_000,
  memoryMb: 1_500,
});
const queue = new SerialQueue();

/**
 * Compiles beside everything else, one text after the other: what strangers wrote may ask for any amount of time and
 * memory, and the memory is that of the whole process.
 */
export const compileSkill: typeof inThread = (name, args, options) => queue.run(() => inThread(name, args, options));
