import { capabilityDirectory, describeOperation, type discovery } from '../contracts/discovery.js';
import type { Handlers } from '../contracts/operation.js';
import type { Registry } from '../contracts/registry.js';
import type { Call } from './call.js';

/** The registry describes these two as well, so it exists only after them. */
export const discoveryHandlers = (registry: () => Registry): Handlers<typeof discovery, Call> => ({
  'capabilities.list': async (input) => capabilityDirectory(registry(), input),
  'operations.describe': async (input) => describeOperation(registry(), input),
});
