import { Refusal } from '../contracts/operation.js';
import type { OfficeDocumentSchema } from '../contracts/outputs/office-document.js';
import { diagnoseOfficeDocument } from '../contracts/reports/diagnostics/office-document.js';
import { sha256 } from '../kernel/json.js';
import type { GeneratedContent } from './write.js';

export const generatedDocument = (
  document: OfficeDocumentSchema,
  generate: (document: OfficeDocumentSchema) => Promise<Uint8Array>,
): GeneratedContent => ({
  identity: document,
  diagnose: () => diagnoseOfficeDocument(document),
  bytes: () =>
    generate(document).catch((cause) => {
      const detail = 'Could not generate this document. Check image bytes and the document specification.';
      throw new Refusal('INVALID_REQUEST', detail).because(cause);
    }),
});

export const convertedReport = (bytes: Uint8Array): GeneratedContent => ({
  identity: { reportSha256: sha256(bytes) },
  diagnose: () => ({ status: 'good', warnings: [] }),
  bytes: () => bytes,
});
