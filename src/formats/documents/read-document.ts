import { programFile } from '../../kernel/program-file.js';
import { LastingThread } from '../../kernel/threads/lasting-thread.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { work } from './document.thread.js';
import { ONLY_PICTURES } from './missing-text.js';

const program = programFile('document.thread.js', import.meta.url);
const limits = { timeoutMs: 30_000, memoryMb: 1_000 };
const inThread = threadOf<typeof work>(program, limits);

/** Whether the name says that this is a document of Office, old or new, or a PDF. */
export const isDocument = (path: string): boolean => /\.(docx?|xlsx?|pptx?|docm|xlsm|pptm|pdf)$/i.test(path);

/** The text of a document in lines, or a word of why there is none; undefined when it is something else in truth. */
export async function readDocument(bytes: Uint8Array, signal?: AbortSignal): Promise<string | undefined> {
  const text = await inThread('text', [bytes], { signal });
  return text === '' ? (isPdf(bytes) ? ONLY_PICTURES : '(empty)') : text;
}

const isPdf = (bytes: Uint8Array): boolean => Buffer.from(bytes.subarray(0, 5)).toString('latin1') === '%PDF-';

/** Reads many documents, one after the other: its thread starts with the first. Has to be closed. */
export class DocumentReader {
  readonly #thread = new LastingThread<typeof work>(program, limits);

  /** Fails for scanned pages: nobody can say what does not stand there. */
  async read(bytes: Uint8Array, signal?: AbortSignal): Promise<string | undefined> {
    const text = await this.#thread.call('text', [bytes], { signal });
    if (text === '' && isPdf(bytes)) throw new Error(ONLY_PICTURES);
    return text;
  }

  close(): Promise<void> {
    return this.#thread.close();
  }
}
