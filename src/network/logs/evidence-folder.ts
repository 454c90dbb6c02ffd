import { readFile, realpath } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { SyslogEvidencePage, SyslogEvidenceReadSchema } from '../../contracts/network/syslog-history.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { confinedPath } from '../../kernel/managed-path.js';
import { textPage } from '../../kernel/pages.js';
import { refused } from '../refusal.js';
import type { EvidenceFile } from './saving/evidence-parts.js';

/** In the workspace. Its files are the application's own and no published results. */
const FOLDER = '.ruravo-syslog/evidence/';
const accepted =
  /^\.ruravo-syslog\/evidence\/[a-f0-9]{32}(?:-(?:evidence|retentionDecisions|candidateDecisions|observationGroups)-\d+)?\.json$/;

/** The same for the same save, so that a repeated one writes the same files. */
export const evidencePath = (saveKey: string): string =>
  `${FOLDER}${sha256(JSON.stringify(saveKey)).slice(0, 32)}.json`;

/** Writes each file whole, in the order given, and gives the digest of the last, which names the others. */
export async function writeEvidence(
  workspace: string,
  files: readonly EvidenceFile[],
  signal: AbortSignal | undefined,
): Promise<string> {
  const last = files.at(-1);
  if (!last) throw new Error('There is no evidence to write.');
  await sweepStaged(await location(workspace, last.path, true));
  for (const file of files) {
    if (signal?.aborted) {
      throw refused(file === last ? 'Save cancelled.' : 'Save cancelled before manifest publication');
    }
    await atomicFile(await location(workspace, file.path, true), file.bytes, { durable: file === last });
  }
  return sha256(last.bytes);
}

const PAGE = { units: 3_000, jsonBytes: 6_500 };

export async function readEvidence(
  workspace: string,
  { path, offset = 0, expectedHash }: SyslogEvidenceReadSchema,
): Promise<SyslogEvidencePage> {
  const text = await readFile(await location(workspace, path), 'utf8');
  const digest = sha256(text);
  if (expectedHash !== undefined && expectedHash !== digest) {
    throw new Error('Syslog evidence changed; restart the read');
  }
  if (offset > text.length) throw new Error('Invalid syslog evidence offset');
  const { content, ...end } = textPage(text, offset, PAGE);
  return { path, text: content, sha256: digest, ...end };
}

/** Where a file of evidence stands. Neither it nor its folders may be links. */
async function location(workspace: string, path: string, create = false): Promise<string> {
  if (!accepted.test(path)) throw new Error('Invalid syslog evidence path');
  const refusal = () => new Error(`${dirname(path)} holds a link in place of its folder or file.`);
  return confinedPath(await realpath(workspace), path.split('/'), create, refusal);
}
