import { z } from 'zod';
import { jsonBytes } from '../request.js';
import { text } from '../text.js';
import { definitionIssues } from './transport-rules.js';

/** Names a connector of the user's own and, in older definitions, its operations. */
export const DraftIdSchema = z
  .string()
  .regex(/^[a-z][a-z0-9-]{2,39}$/, 'Use 3 to 40 lower-case letters, digits or "-".');
export const NameSchema = z.string().regex(/^[a-z][A-Za-z0-9_-]{0,39}$/, 'Invalid name');
/** `{{name}}` stands for a value. */
const TemplateSchema = text(0, 500);
const templates = z.record(NameSchema, TemplateSchema);

export const InputFieldSchema = z.strictObject({
  name: NameSchema,
  type: z.enum(['string', 'number', 'integer', 'boolean']),
  required: z.boolean(),
  description: text(0, 120),
  choices: z
    .array(z.union([z.string(), z.number(), z.boolean()]))
    .max(12)
    .optional(),
});
export type InputFieldSchema = z.output<typeof InputFieldSchema>;

export const ResponseContractSchema = z.strictObject({
  format: z.enum(['json', 'text', 'ndjson', 'csv']),
  fields: z
    .array(
      z.strictObject({
        path: z.string().regex(/^(\$|[A-Za-z0-9_.*-]{1,120})$/, 'Invalid path'),
        type: z.enum(['string', 'number', 'integer', 'boolean', 'object', 'array', 'null']),
        required: z.boolean(),
      }),
    )
    .max(12),
});
export type ResponseContractSchema = z.output<typeof ResponseContractSchema>;

export const TransportOperationSchema = z.strictObject({
  id: NameSchema,
  description: text(1, 200),
  access: z.enum(['read', 'write']),
  parameters: z.array(InputFieldSchema).max(12),
  argv: z.array(TemplateSchema).min(1).max(40).optional(),
  method: z.enum(['GET', 'POST', 'PUT', 'PATCH', 'DELETE']).optional(),
  path: TemplateSchema.optional(),
  query: templates.optional(),
  body: templates.optional(),
  response: ResponseContractSchema,
  /** Reads back what a write has done. */
  verify: z
    .strictObject({
      operation: NameSchema,
      parameters: templates,
      equals: z.record(text(1, 120), TemplateSchema),
    })
    .optional(),
});
export type TransportOperationSchema = z.output<typeof TransportOperationSchema>;

export const transportDefinitionFields = {
  id: DraftIdSchema,
  label: text(1, 80),
  description: text(1, 400).optional(),
  transport: z.enum(['cli', 'api']),
  executable: text(1, 500).optional(),
  baseUrl: text(0, 500)
    .refine((address) => URL.canParse(address), 'Invalid URL')
    .optional(),
  auth: z.strictObject({
    kind: z.enum(['none', 'external', 'bearer', 'api-key', 'basic', 'env']),
    instructions: text(0, 300),
    command: z
      .array(text(1, 200))
      .min(1)
      .max(12)
      .optional()
      .describe('CLI login command for the user; never automatically executed'),
    key: z
      .string()
      .regex(/^[A-Za-z][A-Za-z0-9_-]{0,79}$/, 'Invalid key')
      .optional(),
    /** The operation that tells who is signed in, and where in its answer that stands. */
    probe: NameSchema.optional(),
    identityPath: z
      .string()
      .regex(/^(\$|[A-Za-z0-9_.-]{1,120})$/, 'Invalid path')
      .optional(),
  }),
};

/** A kept definition, which has passed the rules of its time: later ones must not lock the user's accounts. */
export const KeptDefinitionSchema = z.strictObject({
  ...transportDefinitionFields,
  operations: z.array(TransportOperationSchema).min(1).max(12),
});
export type DefinitionRecord = z.output<typeof KeptDefinitionSchema>;

/** A program or a web service that the user has described. Its fields keep this order: definitions are known by a digest. */
export const TransportDefinitionSchema = KeptDefinitionSchema.superRefine((definition, { addIssue }) => {
  for (const { message, path } of definitionIssues(definition)) addIssue({ code: 'custom', message, path: [...path] });
});
export type TransportDefinitionSchema = z.output<typeof TransportDefinitionSchema>;

/** What a caller gives for the parameters of an operation. */
export const ConnectorParametersSchema = z
  .record(NameSchema, z.union([text(0, 3_000), z.number(), z.boolean()]))
  .refine(
    (parameters) => Object.keys(parameters).length <= 20 && jsonBytes(parameters) <= 3_500,
    'Parameters exceed budget',
  );
export type ConnectorParametersSchema = z.output<typeof ConnectorParametersSchema>;
