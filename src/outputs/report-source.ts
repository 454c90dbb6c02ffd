import { Refusal } from '../contracts/operation.js';
import type { OutputAttributionSchema } from '../contracts/outputs/output-result.js';
import { sha256 } from '../kernel/json.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { MAX_BINARY_OUTPUT_BYTES } from './limits.js';
import { missingFile, type OutputFolder } from './output-folder.js';

export interface ReportSource {
  readonly bytes: Buffer;
  readonly sha256: string;
  /** Of a file that is still what was published. */
  readonly attribution?: OutputAttributionSchema;
}

export async function readReportSource(
  folder: OutputFolder,
  path: string,
  expectedSha256: string | undefined,
): Promise<ReportSource> {
  const { absolute, entry } = await folder.file(path);
  if (entry.size > MAX_BINARY_OUTPUT_BYTES) {
    throw new Refusal('INVALID_REQUEST', 'Report conversion supports files up to 10 MiB.');
  }
  const { bytes } = (await readRegularFile(absolute, MAX_BINARY_OUTPUT_BYTES)) ?? missingFile();
  const digest = sha256(bytes);
  if (expectedSha256 !== undefined && digest !== expectedSha256) {
    throw new Refusal('OUTPUT_MATCH_CONFLICT', 'Source changed. Reopen the conversion dialog.');
  }
  const known = (await folder.manifest.read()).files.get(path);
  return { bytes, sha256: digest, ...(known?.sha256 === digest && { attribution: known.attribution }) };
}
