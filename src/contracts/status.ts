import { z } from 'zod';
import type { Family } from './operation.js';

export const AppStatusSchema = z.strictObject({
  version: z.string(),
  platform: z.string(),
  arch: z.string(),
  runtime: z.enum(['not-connected', 'pi-sdk']),
  currentTime: z.iso.datetime(),
  timeZone: z.string(),
});
export type AppStatusSchema = z.output<typeof AppStatusSchema>;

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

export const app = {
  'app.status': {
    summary: 'Inspect the running application: version, platform, agent runtime, current time and time zone.',
    mutation: false,
    input: z.strictObject({}),
    reply: AppStatusSchema,
    errors: [],
    examples: ['ruruvevev app status'],
  },
} as const satisfies Family;
