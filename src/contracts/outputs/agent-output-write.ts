import { z } from 'zod';
import { OutputPathSchema } from './output-result.js';
import { refineOutputWrite, writeFields } from './output-write.js';

/** Where an agent's output goes. Its model reads the descriptions. */
export const agentPlace = {
  path: OutputPathSchema.describe(
    'Path relative to your default agents/<agentId> folder, unless pathBase is shared. Use / separators; no absolute paths, traversal or output/ prefix. Returned paths are relative to the shared root.',
  ),
  pathBase: z
    .enum(['agent', 'shared'])
    .optional()
    .describe(
      "Default agent: path is relative to your agents/<agentId> folder. Use shared for an exact path relative to the shared output root, including another Agent's output or a previously returned path.",
    ),
};

/** A text that an agent publishes. */
export const AgentOutputWriteSchema = z
  .strictObject({
    ...agentPlace,
    ...writeFields,
    force: z
      .boolean()
      .optional()
      .describe('Legacy compatibility option; explicit saved outputs are published directly.'),
  })
  .superRefine(refineOutputWrite);
export type AgentOutputWriteSchema = z.output<typeof AgentOutputWriteSchema>;
