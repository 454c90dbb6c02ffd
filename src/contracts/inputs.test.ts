import { expect, test } from 'vitest';
import { z } from 'zod';
import { databaseInputs } from './database.js';
import { guidanceInputs } from './guidance.js';
import { mailInputs } from './mail.js';
import { memoryInputs } from './memory.js';
import { organizationInputs } from './organization.js';

const inputs = { ...organizationInputs, ...guidanceInputs, ...memoryInputs, ...mailInputs, ...databaseInputs };

test.each(Object.entries(inputs))('the input of %s is published as a closed record', (_, schema) => {
  const { anyOf, oneOf, ...document } = z.toJSONSchema(schema, { io: 'input' });
  for (const record of anyOf ?? oneOf ?? [document]) expect(record).toHaveProperty('additionalProperties', false);
});
