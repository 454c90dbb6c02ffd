import { randomUUID } from 'node:crypto';
import { mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import { Refusal } from '../contracts/operation.js';
import {
  type OutputAttributionSchema,
  type OutputDiagnosticsSchema,
  OutputWriteResultSchema,
} from '../contracts/outputs/output-result.js';
import type { OutputWriteSchema } from '../contracts/outputs/output-write.js';
import { diagnoseTextOutput } from '../contracts/reports/diagnostics/text-output.js';
import { canonicalJson, sha256 } from '../kernel/json.js';
import { pathRefusal } from '../kernel/output-root.js';
import { unportable } from '../kernel/portable-name.js';
import { composedContent, readOutputText } from './content.js';
import { MAX_BINARY_OUTPUT_BYTES, MAX_FILE_BYTES } from './limits.js';
import type { Manifest, ReceiptSchema } from './manifest/manifest.js';
import type { OutputFolder } from './output-folder.js';
import { isArchived, outputSegments } from './output-path.js';
import { publishVersion } from './version.js';

export interface WriteOptions {
  /** The same request under the same id is written once. Without an id, what stands there already is not written again. */
  readonly requestId?: string;
  readonly attribution: OutputAttributionSchema;
  /** Asked until the file is in place. */
  readonly isCancelled?: () => boolean;
}

/** What a file is made of. A text is judged and encoded as it is after the write. */
export interface Content {
  readonly diagnose: () => OutputDiagnosticsSchema;
  readonly bytes: () => Promise<Uint8Array> | Uint8Array;
}

/** A file that is not text. */
export interface GeneratedContent extends Content {
  /** Tells the content from any other: its bytes may differ each time that it is made. */
  readonly identity: unknown;
}

/** In the manifest, which is written anew with each change. */
const MAX_RECEIPTS = 10_000;
const MAX_FILES_OF_A_RUN = 300;

/** The request with the path at which its file will be. Refuses places that nobody may write to. */
export async function withFinalPath(folder: OutputFolder, request: OutputWriteSchema): Promise<OutputWriteSchema> {
  const { path, agentId } = request;
  if (outputSegments(path)[0]?.toLowerCase() === 'removed') {
    throw pathRefusal('"removed" keeps files of removed agents, and nobody writes there.');
  }
  const own = agentId === undefined ? '' : `agents/${agentId}/`;
  const named = path.replace(/^output\/(?=.)/, '');
  // Agents name their files as they were told of them: from the shared folder on.
  const isWhole = own !== '' && named.startsWith(own);
  const isRepeated = !isWhole && named !== path && !(await folder.find(`${own}output`)).entry;
  const final = isWhole ? named : own + (isRepeated ? named : path);
  const fault = unportable(outputSegments(final));
  if (fault && !(await folder.find(final)).entry) throw pathRefusal(fault);
  return { ...request, path: final };
}

/** Writes a new version of a file. A repeated request gets the result of the first and changes nothing. */
export async function writeOutput(
  folder: OutputFolder,
  request: OutputWriteSchema,
  { requestId, attribution, isCancelled = () => false }: WriteOptions,
  { generated, isDiagnosed }: { generated?: GeneratedContent | undefined; isDiagnosed: boolean },
): Promise<{ result: OutputWriteResultSchema; isNew: boolean }> {
  const { path } = request;
  const { path: target, entry } = await folder.find(path, true);
  const manifest = await folder.manifest.read();
  const fingerprint = fingerprintOf(request, attribution, generated);
  const known = requestId === undefined ? undefined : await receiptOf(folder, requestId, fingerprint);
  if (known) return { result: known.result, isNew: false };
  if (!entry) requireShare(manifest, attribution);
  if (generated && entry && (!entry.isFile() || entry.size > MAX_BINARY_OUTPUT_BYTES)) {
    throw new Refusal('OUTPUT_WRITE_FAILED', 'Existing binary output must be a regular file up to 10 MiB.');
  }
  const content = generated ?? textContent(path, composedContent(request, await readOutputText(target)));

  const refuseIfCancelled = () => {
    if (isCancelled()) throw new Refusal('OUTPUT_WRITE_FAILED', 'Execution stopped before output publication.');
  };
  refuseIfCancelled();
  const bytes = await content.bytes();
  if (bytes.length > (generated ? MAX_BINARY_OUTPUT_BYTES : MAX_FILE_BYTES)) {
    throw new Refusal('OUTPUT_WRITE_FAILED', 'Generated output exceeds the file size limit.');
  }
  const digest = sha256(bytes);
  const { entry: previous } = await folder.find(path); // documents take a while, and somebody may have put a file there
  if (requestId === undefined && previous) {
    const standing = await folder.verified(manifest, { path, absolute: target, entry: previous });
    if (standing?.sha256 === digest) return { result: standing, isNew: false };
  }
  if (requestId !== undefined && manifest.receipts.size >= MAX_RECEIPTS) await folder.past.takeOldest(manifest);
  const revision = randomUUID();
  const diagnostics = isDiagnosed ? diagnosticsOf(content) : undefined;
  const result = OutputWriteResultSchema.parse({
    path,
    revision,
    bytes: bytes.length,
    sha256: digest,
    archivePath: previous ? `deleted/${revision}/${path}` : null,
    ...origin(manifest, path, attribution),
    writtenAt: new Date().toISOString(),
    ...(diagnostics && { diagnostics }),
  });
  const receipts = requestId === undefined ? [] : [[requestId, { fingerprint, result }] as const];
  await publishVersion(folder, manifest, { result, receipts, bytes, refuseIfCancelled });
  return { result, isNew: true };
}

/** Undefined for a new request. */
async function receiptOf(
  { manifest, past }: OutputFolder,
  requestId: string,
  fingerprint: string,
): Promise<ReceiptSchema | undefined> {
  const receipt = (await manifest.read()).receipts.get(requestId) ?? (await past.receipt(requestId));
  if (receipt && receipt.fingerprint !== fingerprint) {
    throw new Refusal('INVALID_REQUEST', 'This output request key already belongs to different content.');
  }
  return receipt;
}

/** A run that has lost its way would fill the folder. */
function requireShare({ files }: Manifest, { source, executionId }: OutputAttributionSchema): void {
  if (source !== 'agent' || executionId === null) return;
  const made = Array.from(files).filter(
    ([path, file]) => file.attribution.executionId === executionId && !isArchived(path),
  );
  if (made.length < MAX_FILES_OF_A_RUN) return;
  const detail = `This run has published ${MAX_FILES_OF_A_RUN} files, and no run makes more. Change one of them, or ask the user to delete what is not needed.`;
  throw new Refusal('OUTPUT_WRITE_FAILED', detail);
}

const textContent = (path: string, text: string): Content => ({
  diagnose: () => diagnoseTextOutput(path, text),
  bytes: () => Buffer.from(text),
});

/** Without the accounts: their list grows while a run goes on, and its repeated request is still the same. */
function fingerprintOf(
  input: OutputWriteSchema,
  { connectionSources: _, ...attribution }: OutputAttributionSchema,
  generated: GeneratedContent | undefined,
): string {
  return sha256(canonicalJson({ input, attribution, artifact: generated?.identity }));
}

/** Accounts and agents of earlier versions stay named, even if the file was changed by others since. */
function origin(manifest: Manifest, path: string, attribution: OutputAttributionSchema) {
  const previous = manifest.files.get(path);
  const before = previous?.attribution;
  const connectionSources = mergeConnectionSources(
    before?.connectionSources ?? [],
    attribution.connectionSources ?? [],
  );
  const agents = [...(previous?.contributors ?? []), before?.agentId, attribution.agentId];
  return {
    attribution: { ...attribution, ...(connectionSources.length > 0 && { connectionSources }) },
    contributors: [...new Set(agents.filter((id) => typeof id === 'string'))],
  };
}

function diagnosticsOf({ diagnose }: Content): OutputDiagnosticsSchema | undefined {
  try {
    return diagnose();
  } catch {
    return undefined; // advice only: the file is published without it
  }
}
