import { capabilityDirectory, describeOperation, discovery } from '../contracts/discovery.js';
import type { Registry } from '../contracts/registry.js';
import { serve } from '../contracts/serve.js';

/** The registry describes these two as well, so it exists only after them. */
export const discoveryHandlers = (registry: () => Registry) =>
  serve(discovery, {
    'capabilities.list': async (input) => capabilityDirectory(registry(), input),
    'operations.describe': async (input) => describeOperation(registry(), input),
  });
