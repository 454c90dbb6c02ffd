import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { ConnectionSchema } from './account.js';
import { ChangeSchema } from './changes.js';
import { CreationSchema } from './creations.js';
import { DocumentationStateSchema } from './documentation.js';
import { ConnectorDraftSchema } from './drafts.js';
import { FixedCaseSchema, FixedStateSchema } from './fixed-flow.js';
import { PluginStateSchema } from './plugins.js';
import { ConnectionSetupSchema } from './setups.js';

/** A list that may be absent. No two of its records have the same id. */
const records = <Schema extends z.ZodType<{ id: string }>>(record: Schema, max: number, duplicate: string) =>
  z
    .array(record)
    .max(max)
    .refine((list) => new Set(list.map(({ id }) => id)).size === list.length, duplicate);

/** The whole of "connections.json": everything about the user's accounts that is not secret. */
export const ConnectionStateSchema = z.strictObject({
  fixed: z.array(FixedStateSchema).max(100).default([]),
  cases: z.array(FixedCaseSchema).max(200).default([]),
  /** Ids that are never used again. */
  removedConnectionIds: z.array(UuidSchema).max(10_000).default([]),
  documentation: DocumentationStateSchema.default({ sources: [], entries: [] }),
  changes: records(ChangeSchema, 100, 'Duplicate change ID').default([]),
  creations: records(CreationSchema, 100, 'Duplicate creation ID').default([]),
  drafts: z.array(ConnectorDraftSchema).max(20).default([]),
  setups: records(ConnectionSetupSchema, 100, 'Duplicate setup ID').default([]),
  version: z.literal(1),
  connections: records(ConnectionSchema, 100, 'Duplicate connection ID'),
  plugins: z.array(PluginStateSchema).max(100).default([]),
});
export type ConnectionStateSchema = z.output<typeof ConnectionStateSchema>;
