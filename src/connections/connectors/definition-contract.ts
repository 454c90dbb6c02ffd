import { z } from 'zod';
import {
  InputFieldSchema,
  ResponseContractSchema,
  TransportOperationSchema,
  transportDefinitionFields,
} from '../../contracts/connections/transport-definition.js';
import { jsonSchema } from '../../contracts/discovery.js';

const record = z.record(z.string(), z.unknown());

/** What a definition is made of, in parts that a model can read one by one. */
const sections = {
  definition: z.strictObject({
    ...transportDefinitionFields,
    operations: z.array(record).min(1).max(12).describe('See operation section; definition limit 5000 bytes'),
  }),
  operation: z.strictObject({
    ...TransportOperationSchema.shape,
    parameters: z.array(record).describe('See parameter section'),
    response: record.describe('See response section'),
  }),
  parameter: InputFieldSchema,
  response: ResponseContractSchema,
};

export const definitionContract = (section: keyof typeof sections): Record<string, unknown> =>
  jsonSchema(sections[section], 'input');
