import type { DatabaseConfigurationSchema, DatabaseEngine } from '../../../contracts/connections/database.js';
import { type Faults, faultOf } from '../../shared/kit/faults.js';
import { t } from '../../shared/language/translate.js';
import { addressFault } from './server-address.js';
import type { SavedAccount } from './use-account.js';

/** A database account as it is typed. */
export interface DatabaseDraft {
  engine: DatabaseEngine;
  label: string;
  path: string;
  host: string;
  /** `NaN` while it is no number. */
  port: number;
  database: string;
  username: string;
  password: string;
  tls: 'verify-full' | 'disable';
  ca: string;
}

const fresh: DatabaseDraft = {
  engine: 'postgresql',
  label: '',
  path: '',
  host: 'localhost',
  port: 5_432,
  database: '',
  username: '',
  password: '',
  tls: 'verify-full',
  ca: '',
};

/** An account that was begun in a conversation has no settings yet; its connector says the engine. */
export function databaseDraftOf(saved: SavedAccount | undefined): DatabaseDraft {
  if (!saved) return fresh;
  const { label, connectorId, databaseConfiguration } = saved;
  return { ...fresh, engine: engineOf(connectorId), label, ...databaseConfiguration };
}

const engineOf = (connectorId: string): DatabaseEngine =>
  connectorId === 'sql-sqlite' ? 'sqlite' : connectorId === 'sql-mssql' ? 'mssql' : 'postgresql';

export const withEngine = (draft: DatabaseDraft, engine: DatabaseEngine): DatabaseDraft => ({
  ...draft,
  engine,
  port: engine === 'mssql' ? 1_433 : 5_432,
});

export function databaseSettings(draft: DatabaseDraft): DatabaseConfigurationSchema {
  const { engine, path, host, port, database, username, tls, ca } = draft;
  if (engine === 'sqlite') return { engine, path };
  return { engine, host, port, database, username, tls, ...(ca && { ca }) };
}

/** The name of a field that must not be empty. */
export const requiredName = (name: string): string => t('{name} ({required})', { name, required: t('Required') });

/** What the user has to change before the account can be saved. */
export function databaseFaults(draft: DatabaseDraft): Faults<keyof DatabaseDraft> {
  const { engine, label, path, host, port, database, username, ca } = draft;
  const name = lengthFault(label, 100);
  if (engine === 'sqlite') return { label: name, path: lengthFault(path, 1_000) };
  return {
    label: name,
    host: addressFault(host) || lengthFault(host, 253),
    port: !(Number.isInteger(port) && port >= 1 && port <= 65_535) && t('Enter a whole number from 1 to 65535.'),
    database: lengthFault(database, 128),
    username: lengthFault(username, 128),
    ca: lengthFault(ca, 4_000, false),
  };
}

const lengthFault = (value: string, maxLength: number, required = true) =>
  faultOf({ value, required, maxLength, validity: {} });
