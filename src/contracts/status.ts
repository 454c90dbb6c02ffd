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

export const app = {
  'app.status': {
    summary: 'Inspect the running application: version, platform, agent runtime, current time and time zone.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    input: z.strictObject({}),
    reply: AppStatusSchema,
    errors: [],
    examples: ['ruruvevev app status'],
  },
} as const satisfies Family;
