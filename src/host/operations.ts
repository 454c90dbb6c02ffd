import { capabilityDirectory, describeOperation, discovery } from '../contracts/discovery.js';
import { registry } from '../contracts/families.js';
import { serve } from '../contracts/serve.js';
import { type AppStatusSchema, app } from '../contracts/status.js';

export const discoveryHandlers = serve(discovery, {
  'capabilities.list': async (input) => capabilityDirectory(registry, input),
  'operations.describe': async (input) => describeOperation(registry, input),
});

export type StatusFacts = Pick<AppStatusSchema, 'version' | 'platform' | 'arch' | 'runtime'>;

export const statusHandlers = ({ status }: { readonly status: StatusFacts }) =>
  serve(app, {
    'app.status': async () => ({
      ...status,
      currentTime: new Date().toISOString(),
      timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    }),
  });
