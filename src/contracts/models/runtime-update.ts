import { z } from 'zod';
import type { Family } from '../operation.js';
import { text } from '../text.js';

/** A release that the application can install: 1.4.0 or later, below 2. */
export const RuntimeVersion = text(0, 32).regex(/^1\.([4-9]|[1-9]\d+)\.(0|[1-9]\d*)$/);
export type RuntimeVersion = z.output<typeof RuntimeVersion>;

/** "bundled" is the version built into the application. */
export const RuntimeSelection = z.union([z.literal('bundled'), RuntimeVersion]);
export type RuntimeSelection = z.output<typeof RuntimeSelection>;

/** What the next start uses, and what that choice replaced. */
export const RuntimeState = z.strictObject({ next: RuntimeSelection, previous: RuntimeSelection.nullable() });
export type RuntimeState = z.output<typeof RuntimeState>;

export const RuntimeStatus = z.strictObject({
  bundled: z.string(),
  current: z.string(),
  next: z.string(),
  previous: z.string().nullable(),
  latest: z.string().nullable(),
  updateAvailable: z.boolean(),
  restartRequired: z.boolean(),
  phase: z.enum(['idle', 'checking', 'installing', 'validating', 'ready', 'failed']),
  message: z.string(),
});
export type RuntimeStatus = z.output<typeof RuntimeStatus>;

const plain = {
  agents: { refuse: 'Manage Pi runtime updates through Configuration or the user CLI.', everyone: true },
  input: z.strictObject({}),
  reply: RuntimeStatus,
  errors: [],
} as const;

export const piRuntime = {
  'pi.runtime.status': {
    ...plain,
    summary:
      'Inspect the Pi execution runtime: the version that ships with the application, the current and the next one, update progress and whether a restart is required. Does not contact the public package registry.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    examples: ["ruruvevev call pi.runtime.status '{}'"],
  },
  'pi.runtime.check': {
    ...plain,
    summary:
      'User only: check the public package registry for the latest compatible stable Pi release (1.x, 1.4.0 or later). Installs nothing; read latest and updateAvailable.',
    mutation: false,
    examples: ["ruruvevev call pi.runtime.check '{}'"],
  },
  'pi.runtime.install': {
    ...plain,
    summary:
      'User only: install the exact version returned by check into isolated storage without lifecycle scripts. Returns immediately; poll status until ready or failed. Validated selection applies after quitting and reopening the app; current executions remain unchanged. Retries after failure are allowed.',
    mutation: true,
    input: z.strictObject({ version: RuntimeVersion }),
    examples: [`ruruvevev call pi.runtime.install '{"version":"1.4.0"}'`],
  },
  'pi.runtime.restore': {
    ...plain,
    summary:
      'User only: select bundled or previous validated Pi for the next app restart. Does not remove versions or alter running executions. Inspect next/restartRequired, then quit after Agents finish and reopen.',
    mutation: true,
    input: z.strictObject({ target: z.enum(['bundled', 'previous']) }),
    examples: [`ruruvevev call pi.runtime.restore '{"target":"bundled"}'`],
  },
} as const satisfies Family;
