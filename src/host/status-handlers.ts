import type { Handlers } from '../contracts/operation.js';
import type { AppStatusSchema, app } from '../contracts/status.js';
import type { Call } from './call.js';

export type StatusFacts = Pick<AppStatusSchema, 'version' | 'platform' | 'arch' | 'runtime'>;

export const statusHandlers = (facts: StatusFacts): Handlers<typeof app, Call> => ({
  'app.status': async () => ({
    ...facts,
    currentTime: new Date().toISOString(),
    timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
  }),
});
