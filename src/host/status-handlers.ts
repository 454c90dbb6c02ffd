import { serve } from '../contracts/serve.js';
import { type AppStatusSchema, app } from '../contracts/status.js';

export type StatusFacts = Pick<AppStatusSchema, 'version' | 'platform' | 'arch' | 'runtime'>;

export const statusHandlers = ({ status }: { readonly status: StatusFacts }) =>
  serve(app, {
    'app.status': async () => ({
      ...status,
      currentTime: new Date().toISOString(),
      timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    }),
  });
