import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { jsonBytes } from '../request.js';
import { text, trimmedText } from '../text.js';
import { RevisionSchema } from './account.js';
import { ConnectorParametersSchema } from './transport-definition.js';

/** How far the connection to a source that the user has named was reviewed, checked and saved. */
export const FixedStateSchema = z.strictObject({
  creationId: UuidSchema,
  revision: z.int().min(0),
  reviewed: DigestSchema.optional(),
  saved: DigestSchema.optional(),
  basic: z
    .strictObject({
      hash: DigestSchema,
      checkedAt: z.iso.datetime(),
      operation: z.string(),
      authorizationGeneration: z.int(),
      connectionId: UuidSchema.optional(),
    })
    .optional(),
});
export type FixedStateSchema = z.output<typeof FixedStateSchema>;

/** A tried example of one operation. */
export const FixedCaseSchema = z.strictObject({
  id: UuidSchema,
  creationId: UuidSchema,
  revision: RevisionSchema,
  title: trimmedText(1, 120),
  operation: text(1, 40),
  parameters: ConnectorParametersSchema.refine(
    (parameters) => jsonBytes(parameters) <= 1_200,
    'Example inputs exceed 1200 bytes',
  ),
  expected: trimmedText(1, 300),
  outcome: z.enum(['untested', 'passed', 'failed']),
  hash: DigestSchema.optional(),
  testedAt: z.iso.datetime().optional(),
  summary: text(0, 400).optional(),
  actualPreview: text(0, 600).optional(),
  actualTruncated: z.boolean().optional(),
});
export type FixedCaseSchema = z.output<typeof FixedCaseSchema>;
