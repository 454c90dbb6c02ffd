import { programFile } from '../kernel/program-file.js';
import { threadOf } from '../kernel/threads/thread.js';
import type { work } from './pdf.thread.js';

const inThread = threadOf<typeof work>(programFile('pdf.thread.js', import.meta.url), {
  timeoutMs: 90_000,
  memoryMb: 800,
});

/** Takes the page away. With its images it may be many megabytes, which take long to hand to a browser. */
export const printPdf = (page: Uint8Array): Promise<Uint8Array> => inThread('printPdf', [page], { give: true });
