import { z } from 'zod';
import type { Family } from '../operation.js';

/** What an agent's tools can do on this machine. */
export const ToolsStatusSchema = z.strictObject({
  platform: z.string(),
  basic: z.array(z.string()),
  application: z.array(z.string()),
  bash: z.strictObject({
    available: z.boolean(),
    /** Why not. */
    reason: z.string().nullable(),
    executable: z.string().nullable(),
    confinement: z.string().nullable(),
  }),
});
export type ToolsStatusSchema = z.output<typeof ToolsStatusSchema>;

export const tools = {
  'tools.status': {
    summary: 'Inspect which tools Agents have on this computer, and whether it can confine Bash.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    input: z.strictObject({}),
    reply: ToolsStatusSchema,
    errors: [],
    constraints: [
      'bash says what this computer offers. An Agent has Bash only when its own setting allows it too; without it, the basic tools and the application operations remain.',
    ],
    examples: ['ruruvevev call tools.status'],
  },
} as const satisfies Family;
