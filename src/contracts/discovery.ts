/*
 * Tells callers what the application offers, reading it from the registry and the contracts in it.
 * `capabilityDirectory` lists the groups and the operations of one of them. `describeOperation`
 * looks up a single operation, fills in the common fields and lets the entry of `details` for the
 * requested section add the rest. Schemas become JSON Schema documents through a cache that the
 * sections share. Both operations have contracts of the same kind themselves, so they can be
 * described like the others.
 */
import { z } from 'zod';
import { groupsOf, type OperationId, operationIds } from './catalogue.js';
import { type ErrorCode, errorCodes, errorMetadata } from './failure.js';
import { MAX_JSON_BYTES } from './limits.js';
import { type Family, notOffered, type Operation } from './operation.js';
import type { Registry } from './registry.js';
import { OperationIdSchema } from './request.js';

const docDefinition = z.strictObject({ summary: z.string(), mutation: z.boolean() });
const jsonSchemaDocument = z.record(z.string(), z.unknown());

/**
 * The accepted groups come from the ids of the catalogue and not from a registry. A group without
 * operations may therefore be asked for, while an unknown word is refused.
 */
export const capabilitySchema = z.strictObject({ group: z.enum(groupsOf(operationIds)).optional() });
export type capabilitySchema = z.output<typeof capabilitySchema>;

/**
 * `operations` is left out when no group was asked for; an empty record means that the group holds
 * nothing in this registry.
 */
export const CapabilityDirectorySchema = z.strictObject({
  groups: z.array(z.string()),
  operations: z.record(z.string(), docDefinition).optional(),
  next: z.string(),
  invocation: z.string(),
  help: z.string(),
  transport: z.string(),
  maxResponseBytes: z.number(),
});
export type CapabilityDirectorySchema = z.output<typeof CapabilityDirectorySchema>;

/**
 * The default makes `section` optional for callers but always present after parsing, so
 * `details[section]` finds its entry.
 */
export const describe = z.strictObject({
  operation: OperationIdSchema,
  section: z.enum(['summary', 'input', 'output', 'errors', 'examples']).default('summary'),
});
export type describe = z.output<typeof describe>;

/** The first five fields are always there; each section adds its own. */
export const OperationDescriptionSchema = z.strictObject({
  operation: z.string(),
  section: z.string(),
  summary: z.string(),
  mutation: z.boolean(),
  maxResponseBytes: z.number(),
  prerequisites: z.string().optional(),
  inputSchema: jsonSchemaDocument.optional(),
  envelope: z.string().optional(),
  schema: jsonSchemaDocument.optional(),
  constraints: z.array(z.string()).optional(),
  errors: z
    .union([
      z.array(z.string()),
      z.record(z.string(), z.strictObject({ message: z.string(), retryable: z.boolean(), action: z.string() })),
    ])
    .optional(),
  examples: z.array(z.string()).optional(),
  verify: z.string().optional(),
  sections: z.array(z.string()).optional(),
  next: z.string().optional(),
  invoke: z.string().optional(),
});
export type OperationDescriptionSchema = z.output<typeof OperationDescriptionSchema>;

/**
 * The `errors` section of each description publishes this schema, so it has to match the failures
 * that are sent, field by field.
 */
export const OperationErrorSchema = z.strictObject({
  code: z.enum(errorCodes),
  operation: z.string(),
  message: z.string(),
  retryable: z.boolean(),
  invalidParameters: z.array(z.string()),
  partialState: z.enum(['unchanged', 'unknown']),
  correlationId: z.string(),
  documentation: z.string(),
  nextActions: z.array(z.strictObject({ type: z.enum(['operation', 'human']), value: z.string() })),
});
export type OperationErrorSchema = z.output<typeof OperationErrorSchema>;

export const discovery = {
  'capabilities.list': {
    summary: 'Discover delivered application operations.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    labels: [
      'Finding available application actions…',
      'Available application actions listed',
      'Could not list application actions',
    ],
    input: capabilitySchema,
    reply: CapabilityDirectorySchema,
    errors: [],
    examples: ['ruruvevev --help', 'ruruvevev capabilities list --group execution'],
  },
  'operations.describe': {
    summary: 'Read an operation contract without executing it.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    labels: [
      'Reading application instructions…',
      'Application instructions read',
      'Could not read application instructions',
    ],
    input: describe,
    reply: OperationDescriptionSchema,
    errors: [],
    examples: [
      'ruruvevev operations describe execution.start',
      'ruruvevev operations describe execution.start --section input',
    ],
  },
} as const satisfies Family;

/** Answers "capabilities.list": the groups and, when one is asked for, what it holds. */
export function capabilityDirectory(registry: Registry, { group }: capabilitySchema): CapabilityDirectorySchema {
  // Spreading `undefined` adds nothing, so without a group the key `operations` is absent. The
  // groups are copied into a new array, which keeps the registry's own out of the reply.
  return {
    groups: [...registry.groups],
    ...(group && { operations: listGroup(registry, group) }),
    next: group ? 'ruruvevev operations describe <operation>' : 'ruruvevev capabilities list --group <group>',
    invocation: "ruruvevev call <operation> '<JSON input>' | --input-file <path> | --stdin",
    help: 'ruruvevev <group> [<command>] --help; voprascli operations describe <operation> --section input|output|errors|examples',
    transport:
      'Desktop app must be running with the same RURAVO_DATA_DIR. JSON stdin/file input supports every API field. No automatic retries. Use --idempotency-key for execution.start/provider.check/provider.auth.login/provider.auth.submit retries during this app lifetime.',
    maxResponseBytes: MAX_JSON_BYTES,
  };
}

/**
 * The dot in the prefix keeps a group from taking in a longer name: `app.` matches `app.status`
 * but would not match `apple.list`.
 */
const listGroup = ({ operations }: Registry, group: string) =>
  Object.fromEntries(
    [...operations]
      .filter(([id]) => id.startsWith(`${group}.`))
      .map(([id, { summary, mutation }]) => [id, { summary: firstSentence(summary), mutation }]),
  );

/**
 * Cuts at the first blank that follows a full stop, and the `s` flag lets the cut run across line
 * breaks: `Read it. Then go.` becomes `Read it.` A summary without such a place stays whole. An
 * abbreviation followed by a blank would end the sentence too early.
 */
const firstSentence = (text: string): string => text.replace(/(?<=\.)\s.*/s, '');

/** Answers "operations.describe". */
export function describeOperation(registry: Registry, { operation, section }: describe): OperationDescriptionSchema {
  const contract = registry.operations.get(operation);
  // The input schema accepts ids of the catalogue, and this registry may hold fewer of them, so
  // the lookup can fail for a valid id.
  if (!contract) throw notOffered(operation);
  const { summary, mutation } = contract;
  // The fields of the section are spread last, so an entry of `details` that returned `summary` or
  // `mutation` would replace the common value.
  return {
    operation,
    section,
    summary,
    mutation,
    maxResponseBytes: MAX_JSON_BYTES,
    ...details[section](contract, operation),
  };
}

/**
 * The record is keyed by the section names, so a section added to the enum does not compile until
 * it has an entry here. The entries use constants declared further down, which works because they
 * run only when a description is asked for.
 */
const details: Record<
  describe['section'],
  (contract: Operation, id: OperationId) => Partial<OperationDescriptionSchema>
> = {
  // The start for a caller, with the codes by name alone; their messages and actions come with the
  // `errors` section. That is why `errors` in the description schema is a union of an array and a
  // record.
  summary: ({ constraints = [], errors, verify = inspect }, id) => ({
    prerequisites:
      'Desktop app running with the same local data folder. provider/execution operations require the Pi runtime; running a model also requires the selected provider credential.',
    constraints: [...constraints],
    errors: codesOf(errors),
    verify,
    sections: ['input', 'output', 'errors', 'examples'],
    next: `ruruvevev operations describe ${id} --section input`,
    invoke: `ruruvevev call ${id} --stdin`,
  }),
  // Described as callers may send it: a field with a default is not listed as required.
  input: ({ input, constraints = [] }) => ({
    inputSchema: jsonSchema(input, 'input'),
    constraints: [...constraints],
  }),
  // Described as it arrives: a field with a default is required here, because parsing has filled
  // it in.
  output: ({ reply }) => ({
    envelope: 'Success: {ok:true,data:<schema below>}; failure: {ok:false,error:<errors section schema>}',
    schema: jsonSchema(reply, 'output'),
  }),
  // `schema` gives the shape that all failures share, and `errors` maps each code of this
  // operation to its metadata.
  errors: ({ errors }) => ({
    schema: jsonSchema(OperationErrorSchema, 'output'),
    errors: Object.fromEntries(codesOf(errors).map((code) => [code, errorMetadata[code]])),
  }),
  examples: ({ examples, verify = inspect }) => ({ examples: [...examples], verify }),
};

const inspect = 'Inspect returned data.';

/**
 * A set keeps the first place of a repeated code. Own codes `SAVE_FAILED` and `INTERNAL_ERROR`
 * give `INVALID_REQUEST`, `SAVE_FAILED`, `INTERNAL_ERROR`, `APP_UNAVAILABLE`: the common code
 * stays where the operation put it.
 */
const codesOf = (own: readonly ErrorCode[]): ErrorCode[] => [
  ...new Set<ErrorCode>(['INVALID_REQUEST', ...own, 'APP_UNAVAILABLE', 'INTERNAL_ERROR']),
];

/**
 * One schema can have two different documents, as defaults change what is required, so each
 * direction has its own map. Weak keys let a schema that is no longer used be collected with its
 * document.
 */
const documents = {
  input: new WeakMap<z.ZodType, Record<string, unknown>>(),
  output: new WeakMap<z.ZodType, Record<string, unknown>>(),
};

/** A schema never changes, so neither does its document: each is made once. */
export function jsonSchema(schema: z.ZodType, io: 'input' | 'output'): Record<string, unknown> {
  // The cache goes by the identity of the schema, so an equal schema built anew is converted
  // again. The stored object itself is returned, and a caller that changed it would change later
  // descriptions.
  const document = documents[io].get(schema) ?? z.toJSONSchema(schema, { io });
  documents[io].set(schema, document);
  return document;
}
