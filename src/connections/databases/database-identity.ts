import { realpathSync, statSync } from 'node:fs';
import { isAbsolute } from 'node:path';
import { DatabaseConfigurationSchema } from '../../contracts/connections/database.js';
import { sha256 } from '../../kernel/json.js';
import { DatabaseError } from './database-error.js';

/** The file itself, behind all links. */
export function databaseFile(path: string): string {
  if (!isAbsolute(path)) throw new DatabaseError('absolute-sqlite-path-required');
  const file = realpathSync(path);
  if (!statSync(file).isFile()) throw new DatabaseError('sqlite-file-required');
  return file;
}

/** Another file at the same path is another database. */
export function fileIdentity(path: string): string {
  const file = realpathSync(path);
  const { dev, ino } = statSync(file, { bigint: true });
  return sha256(JSON.stringify([file, String(dev), String(ino)]));
}

/** `answer` is what the server says of who is signed in. */
export const serverIdentity = (config: DatabaseConfigurationSchema, answer: readonly unknown[]): string =>
  sha256(JSON.stringify([DatabaseConfigurationSchema.parse(config), answer]));
