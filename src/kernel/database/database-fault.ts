import { CodedError, failedWith } from '../errors.js';

export type DatabaseFaultCode =
  'database-link' | 'database-newer' | 'database-locked' | 'database-full' | 'database-damaged' | 'database-unusable';

/**
 * What keeps a database of our own from being used. The detail is for the user; the first parameter is the path. From a
 * thread it arrives as a `CodedError` with the same code.
 */
export class DatabaseFault extends CodedError<DatabaseFaultCode> {}

/** By the words of the engine: not all of its errors carry their number. */
const failures: readonly (readonly [words: string, code: DatabaseFaultCode, reason: string])[] = [
  ['is locked', 'database-locked', 'is in use by another program'],
  ['disk is full', 'database-full', 'cannot grow: the disk is full'],
  ['is malformed', 'database-damaged', 'is damaged'],
  ['is not a database', 'database-damaged', 'is not a database'],
  ['readonly database', 'database-unusable', 'may not be written to'],
  ['unable to open', 'database-unusable', 'cannot be opened'],
  ['permission denied', 'database-unusable', 'may not be opened'],
  ['disk I/O error', 'database-unusable', 'cannot be read or written'],
];

/** Tells what the user can mend. Other errors, such as a broken constraint, come back as they are. */
export function databaseFault(error: unknown, path: string): unknown {
  if (!failedWith(error, 'ERR_SQLITE_ERROR')) return error;
  const [, code, reason] = failures.find(([words]) => error.message.includes(words)) ?? [];
  return code ? new DatabaseFault(code, `${path} ${reason}.`, [path], { cause: error }) : error;
}
