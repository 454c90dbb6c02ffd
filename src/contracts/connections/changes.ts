/*
 * Defines how a write at an outside service travels from proposal to outcome. A caller prepares it
 * under an id of its own choosing, the user executes it by that id, and inspect or list then tell
 * what became of it. Prepare, execute and inspect all reply with the same record, which repeats
 * the proposed fields and adds state, revision and receipt. The revision in a reply is what the
 * next execute has to name.
 */
import { z } from 'zod';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { jsonBytes } from '../request.js';
import { text, trimmedText } from '../text.js';
import { RevisionSchema } from './account.js';
import { call, connectionErrors, exampleId, nextCursor, selectOne, selectPageOfAccount } from './family.js';
import { NameSchema } from './transport-definition.js';

/**
 * Spread into both the request and the stored record, so a limit changed here changes for both.
 * Parameters are flat: a nested object, a list or null is refused. Two budgets hold at once: 21
 * tiny parameters fail on the count, and a single string of 4,000 characters fails on the bytes.
 * Parameters at their full 3,500 bytes leave 2,100 of the record's 5,600 for everything else.
 */
const proposal = {
  id: UuidSchema,
  connectionId: UuidSchema,
  operation: text(1, 40),
  purpose: trimmedText(1, 300),
  parameters: z
    .record(NameSchema, z.union([z.string(), z.number(), z.boolean()]))
    .refine(
      (parameters) => Object.keys(parameters).length <= 20 && jsonBytes(parameters) <= 3_500,
      'Change exceeds review budget',
    ),
};

/**
 * Being strict, it refuses a request that brings its own state, revision or receipt.
 */
export const ChangePrepareSchema = z.strictObject(proposal);
export type ChangePrepareSchema = z.output<typeof ChangePrepareSchema>;

/** One write at an outside service: exactly what the user has read, and done at most once. */
export const ChangeSchema = z
  .strictObject({
    ...proposal,
    capabilityId: text(1, 100),
    connectionRevision: RevisionSchema,
    definitionHash: DigestSchema,
    /** "unknown": it was sent, and nobody can say what became of it. */
    state: z.enum(['prepared', 'running', 'succeeded', 'unknown', 'cancelled']),
    revision: RevisionSchema,
    createdAt: z.iso.datetime(),
    updatedAt: z.iso.datetime(),
    receipt: z.strictObject({ url: text(0, 1_000).optional(), number: z.number().optional() }).nullable(),
  })
  .refine((change) => jsonBytes(change) <= 5_600, 'Change exceeds the transport budget');
/**
 * The receipt key is required but may be null, and both of its fields are optional. Code that
 * shows a receipt has to allow for null first and then for a missing url or number.
 */
export type ChangeSchema = z.output<typeof ChangeSchema>;

/**
 * Carries no parameters, and strictness refuses any sent along, so what runs can only come from
 * the record stored under the id. The expected revision ties the confirmation to the state that
 * the user has read.
 */
export const ChangeExecuteSchema = z.strictObject({
  id: UuidSchema,
  expectedRevision: RevisionSchema,
  confirm: z.literal(true),
});
/**
 * Here confirm has the type true, not boolean, so a caller that passes a mere flag already fails
 * to compile.
 */
export type ChangeExecuteSchema = z.output<typeof ChangeExecuteSchema>;

/** Writes at outside services, each read by the user before it is done. */
export const connectionChanges = {
  'connections.changes.prepare': {
    summary:
      'Prepare a declared write for exact user review. Requires app write access. UUID retries reuse the same immutable purpose/target/parameters. No provider mutation occurs. Read connections.tools for declared write operations and typed parameters; targets can be chosen per task.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'shared',
    input: ChangePrepareSchema,
    reply: ChangeSchema,
    errors: connectionErrors,
    examples: [
      call('connections.changes.prepare', {
        id: exampleId.third,
        connectionId: exampleId.second,
        operation: 'create-issue',
        purpose: 'Create the requested work item',
        parameters: {
          repository: 'example/project',
          title: 'Requested task',
          body: 'Description reviewed by the user',
        },
      }),
    ],
  },
  'connections.changes.execute': {
    summary:
      'User-only execution of an exact reviewed proposal. Rechecks definition/account revision and grants. Records dispatch before provider I/O; interrupted/unknown writes never auto-retry. Inspect receipt and verify provider state before creating a new attempt. Succeeded means provider acknowledgement and declared read-back verification; independent task acceptance remains separate.',
    mutation: true,
    agents: { refuse: 'The user executes the exact reviewed change from Connections or CLI.', everyone: true },
    patience: LONG_WAIT_MS,
    input: ChangeExecuteSchema,
    reply: ChangeSchema,
    errors: connectionErrors,
    examples: [call('connections.changes.execute', { id: exampleId.third, expectedRevision: 1, confirm: true })],
  },
  'connections.changes.inspect': {
    summary:
      'Inspect an exact write proposal and its dispatch outcome. unknown requires reconciliation, not retry. This record grants no access.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectOne,
    reply: ChangeSchema,
    errors: connectionErrors,
    examples: [call('connections.changes.inspect', { id: exampleId.third })],
  },
  'connections.changes.list': {
    summary: 'List paged write proposals and outcomes for user review, optionally for one connection.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: selectPageOfAccount,
    reply: z.strictObject({ changes: z.array(ChangeSchema), nextCursor }),
    errors: connectionErrors,
    examples: [call('connections.changes.list', {})],
  },
} as const satisfies Family;
