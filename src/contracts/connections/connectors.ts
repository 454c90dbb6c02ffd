import { z } from 'zod';
import type { Family } from '../operation.js';
import { text } from '../text.js';
import { CapabilitySchema, ConnectorSchema } from './connector.js';
import { call, connectionErrors, nextCursor, selectPage, selectPageOf } from './family.js';

const description = ConnectorSchema.omit({ capabilities: true });

/** The outside services for which accounts can be had. */
export const connectors = {
  'connectors.list': {
    summary:
      'List active bundled and created external-system connector descriptions. Listing does not sign in or check the network.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectPage,
    reply: z.strictObject({ connectors: z.array(description), nextCursor }),
    errors: connectionErrors,
    examples: [call('connectors.list', {})],
  },
  'connectors.inspect': {
    summary:
      'Inspect a bundled, active or draft connector and its paged capability requirements. Draft descriptions do not enable execution. A registered description does not prove live readiness.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectPageOf({ connectorId: text(1, 100) }),
    reply: z.strictObject({ connector: description, capabilities: z.array(CapabilitySchema), nextCursor }),
    errors: connectionErrors,
    examples: [call('connectors.inspect', { connectorId: 'standard-mail' })],
  },
} as const satisfies Family;
