import { expect, test } from 'vitest';
import { z } from 'zod';
import { databaseInputs } from './connections/database.js';
import { mailInputs } from './connections/mail.js';
import { registry } from './families.js';

const described = [...registry.operations].map(([id, { input }]) => [id, input] as const);
const inputs = [...described, ...Object.entries({ ...mailInputs, ...databaseInputs })];

test.each(inputs)('the input of %s is published as a closed record', (_, schema) => {
  const { anyOf, oneOf, ...document } = z.toJSONSchema(schema, { io: 'input' });
  for (const record of anyOf ?? oneOf ?? [document]) expect(record).toHaveProperty('additionalProperties', false);
});
