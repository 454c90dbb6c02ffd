import { programFile } from '../../kernel/program-file.js';
import { LastingThread } from '../../kernel/threads/lasting-thread.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { work } from './document.thread.js';

const program = programFile('document.thread.js', import.meta.url);
const limits = { timeoutMs: 30_000, memoryMb: 1_000 };
const inThread = threadOf<typeof work>(program, limits);

/** Whether the name says that this is a document of Office, old or new, or a PDF. */
export const isDocument = (path: string): boolean => /\.(docx?|xlsx?|pptx?|docm|xlsm|pptm|pdf)$/i.test(path);

/** Its text in lines, or undefined when it is something else in truth. */
export const readDocument = (bytes: Uint8Array, signal?: AbortSignal): Promise<string | undefined> =>
  inThread('text', [bytes], { signal });

/** Reads many documents, one after the other: its thread starts with the first. Has to be closed. */
export class DocumentReader {
  readonly #thread = new LastingThread<typeof work>(program, limits);

  read(bytes: Uint8Array, signal?: AbortSignal): Promise<string | undefined> {
    return this.#thread.call('text', [bytes], { signal });
  }

  close(): Promise<void> {
    return this.#thread.close();
  }
}
