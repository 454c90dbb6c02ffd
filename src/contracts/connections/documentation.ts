import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { RevisionSchema } from './account.js';

const MAX_TEXT = 262_144;
const FormatSchema = z.enum(['text', 'openapi']);
const KeySchema = z.string().regex(/^[a-z0-9][a-z0-9-]{0,79}$/, 'Invalid key');

/** What a text is about: a connector, or a request to create one. */
export const DocumentationTargetSchema = z.strictObject({ kind: z.enum(['connector', 'creation']), id: text(1, 100) });
export type DocumentationTargetSchema = z.output<typeof DocumentationTargetSchema>;

export const DocumentationSnapshotSchema = z.strictObject({
  title: text(0, 120),
  origin: text(0, 500),
  format: FormatSchema,
  revision: RevisionSchema,
  hash: DigestSchema,
  text: text(0, MAX_TEXT),
  importedAt: z.number(),
  outline: text(0, 500),
});
export type DocumentationSnapshotSchema = z.output<typeof DocumentationSnapshotSchema>;

export const DocumentationSourceSchema = z.strictObject({
  id: UuidSchema,
  target: DocumentationTargetSchema,
  title: text(0, 120),
  origin: text(0, 500),
  format: FormatSchema,
  /** The last one counts. */
  versions: z.array(DocumentationSnapshotSchema).max(8),
  /** What has arrived of the next version. */
  pending: z
    .strictObject({
      target: DocumentationTargetSchema,
      sourceId: UuidSchema,
      expectedRevision: z.int().min(0),
      title: text(1, 120),
      origin: text(1, 500),
      format: FormatSchema,
      shareWithAgents: z.literal(true),
      text: text(0, MAX_TEXT),
    })
    .optional(),
});
export type DocumentationSourceSchema = z.output<typeof DocumentationSourceSchema>;

export const DocumentationEntrySchema = z.strictObject({
  id: KeySchema,
  title: text(1, 120),
  level: z.enum(['overview', 'operation', 'reference']),
  topic: KeySchema,
  operationId: KeySchema.optional(),
  content: text(1, 2_500),
  /** The passages of snapshots on which the content rests. */
  citations: z
    .array(
      z.strictObject({
        sourceId: UuidSchema,
        revision: RevisionSchema,
        hash: DigestSchema,
        start: z.int().min(0),
        end: z.int().min(1),
      }),
    )
    .min(1)
    .max(8),
});
export type DocumentationEntrySchema = z.output<typeof DocumentationEntrySchema>;

export const DocumentationStateSchema = z.strictObject({
  sources: z.array(DocumentationSourceSchema).max(40),
  entries: z
    .array(
      z.strictObject({ target: DocumentationTargetSchema, revision: RevisionSchema, entry: DocumentationEntrySchema }),
    )
    .max(2_000),
});
export type DocumentationStateSchema = z.output<typeof DocumentationStateSchema>;
