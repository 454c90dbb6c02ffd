import { z } from 'zod';
import type { OperationId } from '../catalogue.js';
import type { ErrorCode } from '../failure.js';
import { UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { RevisionSchema } from './account.js';

/** What every operation on connections, connectors and their packages can answer. */
export const connectionErrors = [
  'CONNECTION_NOT_FOUND',
  'CONNECTION_CONFLICT',
  'CONNECTOR_UNAVAILABLE',
  'CONNECTION_STORAGE_FAILED',
  'CONNECTION_LOGIN_UNAVAILABLE',
  'CONNECTION_READ_FAILED',
  'AGENT_PROTECTED',
] as const satisfies readonly ErrorCode[];

/** Adding, removing and granting are the user's own acts, so not even the agent that creates agents may do them. */
export const usersAccounts = {
  refuse:
    'Use connections.connect to reuse the application account. Only the user can explicitly add another account or remove an unused entry through connector management or CLI.',
  everyone: true,
  after: 'size',
} as const;
export const usersAccess = {
  refuse: 'Only the user can confirm or revoke app access in the Connect card or CLI.',
  everyone: true,
} as const;

export const selectOne = z.strictObject({ id: UuidSchema });
export const selectRevision = z.strictObject({ id: UuidSchema, expectedRevision: RevisionSchema });

const cursor = text(0, 200).optional();
export const selectPage = z.strictObject({ cursor });
export const selectPageOfAccount = z.strictObject({ connectionId: UuidSchema.optional(), cursor });
export const selectPageOf = <Fields extends z.ZodRawShape>(fields: Fields) => z.strictObject({ ...fields, cursor });
export const nextCursor = z.string().nullable();

/** Any object. Who receives it checks it. */
export const FreeRecordSchema = z.record(z.string(), z.unknown());

const idOf = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`;
export const exampleId = { first: idOf(1), second: idOf(2), third: idOf(3) };
export const call = (operation: OperationId, input: object): string =>
  `ruruvevev call ${operation} '${JSON.stringify(input)}'`;
