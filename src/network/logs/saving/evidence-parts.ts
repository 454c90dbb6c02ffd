import { sha256 } from '../../../kernel/json.js';
import { refused } from '../../refusal.js';
import type { Attribution, ReviewDocument, ReviewSections } from './document.js';

/** A file of evidence on its way to the disk. */
export interface EvidenceFile {
  readonly path: string;
  readonly bytes: Uint8Array;
}

const MAX_FILE_BYTES = 2 ** 18;
const MAX_DOCUMENT_BYTES = 2 ** 25;
const MAX_ITEM_BYTES = MAX_FILE_BYTES - 3; // brackets and a comma

/** In the order in which they are written. */
export const sections = [
  'evidence',
  'retentionDecisions',
  'candidateDecisions',
  'observationGroups',
] as const satisfies (keyof ReviewSections)[];

/** The files of a review, in the order in which they must be written: the one that names the others comes last. */
export function evidenceFiles(path: string, document: ReviewDocument, attribution: Attribution): EvidenceFile[] {
  const whole = Buffer.from(JSON.stringify({ ...document, attribution }));
  if (whole.length > MAX_DOCUMENT_BYTES) {
    throw refused('Evidence exceeds the 32 MiB evidence budget; use smaller collection batches.');
  }
  if (whole.length <= MAX_FILE_BYTES) return [{ path, bytes: whole }];

  const { evidence, retentionDecisions, candidateDecisions, observationGroups, ...rest } = document;
  const parts = sections.flatMap((section) =>
    packed(document[section] ?? []).map(({ text, count }, index) => ({
      section,
      count,
      bytes: Buffer.from(text),
      path: `${path.slice(0, -'.json'.length)}-${section}-${index}.json`,
    })),
  );
  const evidenceParts = parts.map(({ section, path, bytes, count }) => ({
    section,
    path,
    sha256: sha256(bytes),
    count,
  }));
  const manifest = { ...rest, schemaVersion: 6, attribution, evidenceParts, partsRequired: true };
  const bytes = Buffer.from(JSON.stringify(manifest));
  if (bytes.length > MAX_FILE_BYTES) throw refused('Evidence manifest exceeds limit');
  return [...parts.map(({ path, bytes }) => ({ path, bytes })), { path, bytes }];
}

/** Lists of consecutive items as JSON text, each as long as one file may be. */
function packed(items: readonly object[]): { text: string; count: number }[] {
  const lists: string[][] = [];
  let size = Number.POSITIVE_INFINITY;
  for (const item of items) {
    const text = JSON.stringify(item);
    const bytes = Buffer.byteLength(text);
    if (bytes > MAX_ITEM_BYTES) throw refused('One evidence record exceeds the part limit');
    if (size + bytes + 1 > MAX_FILE_BYTES) {
      lists.push([]);
      size = 2;
    }
    lists.at(-1)?.push(text);
    size += bytes + 1;
  }
  return lists.map((texts) => ({ text: `[${texts.join()}]`, count: texts.length }));
}
