import { expect, test } from 'vitest';
import { z } from 'zod';
import { databaseInputs } from './connections/database.js';
import { mailInputs } from './connections/mail.js';
import { registry } from './families.js';

const described = [...registry.operations].map(([id, { input }]) => [id, input] as const);
const inputs = [...described, ...Object.entries({ ...mailInputs, ...databaseInputs })];

/** Models write most of what agents know and like to add fields of their own: those are dropped. */
const isOpen = (id: string) => id.startsWith('ontology.') && id !== 'ontology.candidates';
const closed = inputs.filter(([id]) => !isOpen(id));

test.each(closed)('the input of %s is published as a closed record', (_, schema) => {
  const { anyOf, oneOf, ...document } = z.toJSONSchema(schema, { io: 'input' });
  for (const record of anyOf ?? oneOf ?? [document]) expect(record).toHaveProperty('additionalProperties', false);
});
