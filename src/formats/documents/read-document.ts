import { programFile } from '../../kernel/program-file.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { work } from './document.thread.js';

const inThread = threadOf<typeof work>(programFile('document.thread.js', import.meta.url), {
  timeoutMs: 30_000,
  memoryMb: 1_000,
});

/** Whether the name says that this is a document of Office, old or new, or a PDF. */
export const isDocument = (path: string): boolean => /\.(docx?|xlsx?|pptx?|docm|xlsm|pptm|pdf)$/i.test(path);

/** Its text in lines, or undefined when it is something else in truth. */
export const readDocument = (bytes: Uint8Array, signal?: AbortSignal): Promise<string | undefined> =>
  inThread('text', [bytes], { signal });
