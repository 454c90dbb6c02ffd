import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { conflict, invalid } from '../../contracts/agents/refusals.js';
import type { ResourceSavedSchema } from '../../contracts/agents/resources.js';
import {
  MAX_UPLOAD_BYTES,
  type UploadBeginSchema,
  type UploadChunkSchema,
  type UploadProgressSchema,
  type UploadSelectSchema,
} from '../../contracts/agents/uploads.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, sweepStaged } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { managedPath } from '../../kernel/managed-path.js';
import { textIdentity } from '../../kernel/pages.js';
import { textFile } from '../../kernel/text-file.js';
import type { BeforeChange } from '../kept-versions.js';
import { requirePortable, requireUsable } from '../resources/resource-files.js';
import type { AgentStore } from '../store/agent-store.js';
import { readUpload, sweepUploads, type UploadSchema, uploadPath, writeUpload } from './upload-record.js';

const MAX_UPLOADS = 32;

/**
 * Brings files into an agent's folder that are too large for one request. Each step can be repeated after a lost reply,
 * and whatever interrupts it, the target holds its old text or the whole new one.
 */
export class ResourceUploads {
  constructor(private readonly agents: Pick<AgentStore, 'access'>) {}

  async begin(request: UploadBeginSchema): Promise<UploadProgressSchema> {
    const { agentId, path, expectedRevision, expectedHash } = request;
    return this.agents.access(agentId, { expectedRevision, mutableDefinition: true }, async ({ directory }) => {
      if ((await hashOf(await managedPath(directory, path))) !== expectedHash) {
        throw conflict('Resource changed. Read its current hash before uploading.');
      }
      if (expectedHash === null) requirePortable(path);
      const uploadId = randomUUID();
      const record = await uploadPath(directory, uploadId);
      if ((await sweepUploads(record, MAX_UPLOADS)) >= MAX_UPLOADS) {
        throw invalid(`At most ${MAX_UPLOADS} resource uploads per Agent; discard unneeded uploads.`);
      }
      const upload = { ...request, uploadId, createdAt: Date.now(), state: 'staging', content: '' } as const;
      await writeUpload(record, upload);
      return progressOf(upload);
    });
  }

  async chunk({ agentId, uploadId, offset, content }: UploadChunkSchema): Promise<UploadProgressSchema> {
    return this.agents.access(agentId, {}, async (agent) => {
      requireOwnFiles(agent);
      const record = await uploadPath(agent.directory, uploadId);
      const upload = await readUpload(record);
      if (upload.state !== 'staging') throw conflict('Upload is no longer staging.');
      const received = Buffer.from(upload.content);
      const piece = Buffer.from(content);
      const isRepeated = offset < received.length && received.subarray(offset, offset + piece.length).equals(piece);
      if (isRepeated) return progressOf(upload);
      if (offset !== received.length) throw conflict('Chunk offset does not match receivedBytes.');
      const size = received.length + piece.length;
      if (upload.totalBytes !== undefined && size > upload.totalBytes) {
        throw invalid('Chunk exceeds declared totalBytes.');
      }
      if (size > MAX_UPLOAD_BYTES) throw invalid('A file may have 1 MiB.');
      const grown = { ...upload, content: upload.content + content };
      await writeUpload(record, grown);
      return progressOf(grown);
    });
  }

  async commit({ agentId, uploadId }: UploadSelectSchema, before?: BeforeChange): Promise<ResourceSavedSchema> {
    return this.agents.access(agentId, {}, async (agent) => {
      requireOwnFiles(agent);
      const record = await uploadPath(agent.directory, uploadId);
      const upload = await readUpload(record);
      const { path, state, content, expectedRevision, expectedHash } = upload;
      const saved = { path, ...textIdentity(content) };
      if (state === 'discarded') throw conflict('Upload was discarded.');
      if (state === 'committed') return saved;
      if (!(await hasReplaced(agent, upload))) {
        if (agent.revision !== expectedRevision) throw conflict('Agent configuration changed during upload.');
        const { totalBytes = saved.totalBytes, sha256: digest = saved.sha256 } = upload;
        if (saved.totalBytes !== totalBytes || saved.sha256 !== digest) {
          throw conflict('Upload is incomplete or its digest does not match.');
        }
        requireUsable(path, content);
        const target = await managedPath(agent.directory, path, true);
        const current = await textFile(target);
        if (hashOfText(current) !== expectedHash) {
          throw conflict('Resource changed while uploading; inspect before retrying.');
        }
        await before?.(agent, { file: { path, before: current, after: content } });
        await writeUpload(record, { ...upload, ...saved, state: 'committing' });
        await sweepStaged(target);
        await atomicFile(target, content);
      }
      await writeUpload(record, { ...upload, ...saved, state: 'committed' });
      return saved;
    });
  }

  async discard({ agentId, uploadId }: UploadSelectSchema): Promise<{ uploadId: string; discarded: true }> {
    return this.agents.access(agentId, {}, async (agent) => {
      const record = await uploadPath(agent.directory, uploadId);
      const upload = await readUpload(record);
      const isUnfinished = upload.state === 'committing' && !(await hasReplaced(agent, upload));
      if (upload.state !== 'staging' && !isUnfinished) {
        throw conflict('Only uncommitted staging uploads can be discarded.');
      }
      await rm(record);
      return { uploadId, discarded: true };
    });
  }
}

const progressOf = ({ uploadId, state, content }: UploadSchema): UploadProgressSchema => ({
  uploadId,
  state,
  receivedBytes: Buffer.byteLength(content),
});

const hashOfText = (text: string | null): string | null => (text === null ? null : sha256(text));
const hashOf = async (path: string): Promise<string | null> => hashOfText(await textFile(path));

/** Whether a commit that was interrupted got as far as the target. Then only its last note is missing. */
const hasReplaced = async (
  { directory }: Pick<AgentRecordSchema, 'directory'>,
  { state, path, content }: UploadSchema,
): Promise<boolean> => state === 'committing' && (await hashOf(await managedPath(directory, path))) === sha256(content);

/** Refuses agents that work with texts which are not in their folder. */
function requireOwnFiles({ ownership, harnessResources }: AgentRecordSchema): void {
  if (harnessResources) throw conflict('This Agent uses versioned resources. Propose a new improvement instead.');
  if (ownership === 'system') throw new Refusal('AGENT_PROTECTED', 'System resources are product-owned.');
}
