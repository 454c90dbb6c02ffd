import type { OfficeDocumentSchema } from '../../contracts/outputs/office-document.js';
import { threadWork } from '../../kernel/threads/thread-work.js';
import { generateDocx } from './docx.js';
import { generatePptx } from './pptx.js';

export const work = threadWork({
  generate: (document: OfficeDocumentSchema): Promise<Uint8Array> =>
    document.format === 'docx' ? generateDocx(document) : generatePptx(document),
});
