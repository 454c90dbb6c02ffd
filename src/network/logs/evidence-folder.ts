import { readdir, readFile, realpath, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { SyslogEvidencePage, SyslogEvidenceReadSchema } from '../../contracts/network/syslog-history.js';
import { atomicFile, sweepStaged, syncFolder } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { confinedPath } from '../../kernel/managed-path.js';
import { textPage } from '../../kernel/pages.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { refused } from '../refusal.js';
import type { EvidenceFile } from './saving/evidence-parts.js';

/** In the workspace. Its files are the application's own and no published results. */
const FOLDER = '.ruravo-syslog/evidence/';
const accepted =
  /^\.ruravo-syslog\/evidence\/[a-f0-9]{32}(?:-(?:evidence|retentionDecisions|candidateDecisions|observationGroups)-\d+)?\.json$/;

/** What the names of all files of a save begin with. */
const nameOf = (saveKey: string): string => sha256(JSON.stringify(saveKey)).slice(0, 32);

/** Equal for the same save, so that a repeated one writes the same files. */
export const evidencePath = (saveKey: string): string => `${FOLDER}${nameOf(saveKey)}.json`;

/** Writes each file whole, in the order given, and gives the digest of the last, which names the others. */
export async function writeEvidence(
  workspace: string,
  files: readonly EvidenceFile[],
  signal: AbortSignal | undefined,
): Promise<string> {
  const last = files.at(-1);
  if (!last) throw new Error('There is no evidence to write.');
  for (const file of files) {
    if (signal?.aborted) {
      throw refused(file === last ? 'Save cancelled.' : 'Save cancelled before manifest publication');
    }
    await atomicFile(await location(workspace, file.path, true), file.bytes, { durable: file === last });
  }
  return sha256(last.bytes);
}

/** Holds the key of a save from its first file to its end, and longer only when it was interrupted. */
const UNFINISHED = `${FOLDER}unfinished`;

export async function beginEvidence(workspace: string, saveKey: string): Promise<void> {
  const note = await place(workspace, UNFINISHED, true);
  await sweepStaged(note);
  await atomicFile(note, saveKey, { durable: true });
  await syncFolder(dirname(dirname(note))); // the folder may be new
}

/** The save that has begun to write evidence; undefined when each has ended. */
export async function unfinishedSave(workspace: string): Promise<string | undefined> {
  const note = await readRegularFile(await place(workspace, UNFINISHED), 1_000);
  return note?.bytes.toString();
}

/** Ends the save that has begun, and removes all files of those that are named. */
export async function endEvidence(workspace: string, needless: readonly string[]): Promise<void> {
  const note = await place(workspace, UNFINISHED);
  const names = new Set(needless.map(nameOf));
  for (const name of await readdir(dirname(note))) {
    if (names.has(name.slice(0, 32))) await rm(join(dirname(note), name), { force: true });
  }
  await rm(note, { force: true });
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

async function location(workspace: string, path: string, create = false): Promise<string> {
  if (!accepted.test(path)) throw new Error('Invalid syslog evidence path');
  return place(workspace, path, create);
}

/** Where a file of this folder stands. Neither it nor its folders may be links. */
async function place(workspace: string, path: string, create = false): Promise<string> {
  const refusal = () => new Error(`${dirname(path)} holds a link in place of its folder or file.`);
  return confinedPath(await realpath(workspace), path.split('/'), create, refusal);
}
