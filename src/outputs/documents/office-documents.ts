import type { OfficeDocumentSchema } from '../../contracts/outputs/office-document.js';
import { programFile } from '../../kernel/program-file.js';
import { threadOf } from '../../kernel/threads/thread.js';
import type { work } from './documents.thread.js';

const inThread = threadOf<typeof work>(programFile('documents.thread.js', import.meta.url), {
  timeoutMs: 60_000,
  memoryMb: 800,
});

/** The bytes of the Word document or PowerPoint deck that is described. */
export const generateOfficeDocument = (document: OfficeDocumentSchema): Promise<Uint8Array> =>
  inThread('generate', [document]);
