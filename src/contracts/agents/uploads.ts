import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import type { Family } from '../operation.js';
import { AgentSelectSchema } from './agent-changes.js';
import { agentErrors } from './agents.js';
import { ResourceSavedSchema, replacedHash, resourceChange, resourceContent } from './resources.js';

/** The largest file that can be uploaded, in UTF-8 bytes. */
export const MAX_UPLOAD_BYTES = 1_048_576;

/** Announces a text, which then comes in chunks. A model cannot compute its size and digest: they are checked when given. */
export const UploadBeginSchema = resourceChange.extend({
  expectedHash: replacedHash,
  totalBytes: z.int().min(0).max(MAX_UPLOAD_BYTES).optional(),
  sha256: DigestSchema.optional(),
});
export type UploadBeginSchema = z.output<typeof UploadBeginSchema>;

export const UploadSelectSchema = AgentSelectSchema.extend({ uploadId: UuidSchema });
export type UploadSelectSchema = z.output<typeof UploadSelectSchema>;

export const UploadChunkSchema = UploadSelectSchema.extend({
  /** Counted in UTF-8 bytes of the upload. */
  offset: z.int().min(0),
  content: resourceContent,
});
export type UploadChunkSchema = z.output<typeof UploadChunkSchema>;

export const UploadStateSchema = z.enum(['staging', 'committing', 'committed', 'discarded']);

export const UploadProgressSchema = z.strictObject({
  uploadId: z.string(),
  state: UploadStateSchema,
  receivedBytes: z.int(),
});
export type UploadProgressSchema = z.output<typeof UploadProgressSchema>;

const common = {
  mutation: true,
  changes: 'texts',
  agents: 'allowed',
  shows: 'nothing',
  needs: ['workspace'],
  errors: agentErrors,
} as const;

export const uploads = {
  'resources.begin': {
    ...common,
    summary:
      'Begin to upload an instruction, skill or script file that is too large for resources.write. Declares the hash of the file that it replaces.',
    input: UploadBeginSchema,
    reply: UploadProgressSchema,
    constraints: [
      'Only Agents that the user owns. The target is AGENTS.md or a file beneath skills/ or scripts/, without traversal or links.',
      "Give the Agent's current revision and the target's current hash (null for a new file).",
      'Whoever can compute them also gives the final size in UTF-8 bytes and the SHA-256, which the commit then checks. Never guess them: leave them out.',
      'A file may have 1 MiB, and an Agent 32 uploads, committed ones included. What is not committed within 24 hours is dropped when a later upload begins.',
      'Staged text is never loaded by an execution.',
    ],
    examples: ['ruruvevev call resources.begin --input-file upload.json'],
  },
  'resources.chunk': {
    ...common,
    summary: 'Add the next piece of text to an upload. Sending the same piece again does no harm.',
    input: UploadChunkSchema,
    reply: UploadProgressSchema,
    constraints: [
      'Offsets count UTF-8 bytes, not characters: each piece goes to the current receivedBytes.',
      'A piece may have 3000 characters, and the whole request with its JSON escapes must keep to 32768 bytes. Text outside ASCII needs smaller pieces. Split between characters.',
    ],
    examples: ['ruruvevev call resources.chunk --input-file chunk.json'],
  },
  'resources.commit': {
    ...common,
    summary: 'Check a complete upload and replace its target in one step. Repeat it safely.',
    tells: 'changed',
    input: UploadSelectSchema,
    reply: ResourceSavedSchema,
    constraints: [
      'Succeeds only with the declared size and SHA-256, if any, the Agent at the revision of the beginning and the target still at its expected hash.',
      'The revision stays as it is. Running executions keep what they started with; the new file counts from the next one on.',
    ],
    examples: [`ruruvevev call resources.commit '{"agentId":"<id>","uploadId":"<upload UUID>"}'`],
  },
  'resources.discard': {
    ...common,
    summary: "Drop an upload that has not replaced its target. The Agent's files stay as they are.",
    input: UploadSelectSchema,
    reply: z.strictObject({ uploadId: z.string(), discarded: z.boolean() }),
    constraints: [
      'A commit that was interrupted after it had replaced the target can only be finished: repeat resources.commit.',
    ],
    examples: [`ruruvevev call resources.discard '{"agentId":"<id>","uploadId":"<upload UUID>"}'`],
  },
} as const satisfies Family;
