import { expect, test } from 'vitest';
import { z } from 'zod';
import { guidanceInputs } from './agents/guidance.js';
import { databaseInputs } from './connections/database.js';
import { mailInputs } from './connections/mail.js';
import { families } from './families.js';
import { createRegistry } from './registry.js';

const described = [...createRegistry(families).operations].map(([id, { input }]) => [id, input] as const);
const inputs = [...described, ...Object.entries({ ...guidanceInputs, ...mailInputs, ...databaseInputs })];

test.each(inputs)('the input of %s is published as a closed record', (_, schema) => {
  const { anyOf, oneOf, ...document } = z.toJSONSchema(schema, { io: 'input' });
  for (const record of anyOf ?? oneOf ?? [document]) expect(record).toHaveProperty('additionalProperties', false);
});
