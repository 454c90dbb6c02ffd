/*
 * Checks the typed database account without a browser: which drafts have faults and in which
 * words, which port an engine brings along, and how a refusal by the host becomes a text for the
 * form. The cases of the table are laid over one complete draft, so a case names only what it
 * changes. A draft without faults must also pass the contract, which keeps the form and the schema
 * from drifting apart.
 */
import { expect, test } from 'vitest';
import { DatabaseConfigurationSchema } from '../../../contracts/connections/database.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { HostRefusal } from '../../shared/bridge.js';
import { type DatabaseDraft, databaseDraftOf, databaseFaults, databaseSettings, withEngine } from './database-draft.js';
import { namingFields } from './database-failure.js';

const lab: DatabaseDraft = { ...databaseDraftOf(undefined), label: 'Lab', database: 'lab', username: 'reader' };
const required = 'This field is required.';
const address = 'Enter only a hostname or IP address. Put the port in the Port field.';
const number = 'Enter a whole number from 1 to 65535.';

// The limits are tried on both sides: a name of 100 characters passes and one of 101 does not, and
// likewise 4000 and 4001 for the certificate. The host of 300 letters gets the address text and
// not one about length, because databaseFaults asks addressFault first.
test.each<[Partial<DatabaseDraft>, Partial<Record<keyof DatabaseDraft, string>>]>([
  [{}, {}],
  [{ host: '::1', ca: 'c'.repeat(4_000), label: 'n'.repeat(100) }, {}],
  [
    { label: ' ', host: '', username: '\t' },
    { label: required, host: required, username: required },
  ],
  [{ label: 'n'.repeat(101) }, { label: 'Use at most 100 characters.' }],
  [{ ca: 'c'.repeat(4_001) }, { ca: 'Use at most 4000 characters.' }],
  [{ host: 'db.example.com:5432' }, { host: address }],
  [{ host: `${'h'.repeat(300)} ` }, { host: address }],
  [{ port: 0 }, { port: number }],
  [{ port: 65_536 }, { port: number }],
  [{ port: 5432.5 }, { port: number }],
  [{ port: Number.NaN }, { port: number }],
  // Only the fields that are there count.
  [{ engine: 'sqlite', host: '', port: 0, database: '' }, { path: required }],
])('%j can be saved, or says what is wrong', (typed, expected) => {
  const draft = { ...lab, ...typed };
  // databaseFaults also has entries for fields that are fine, with a value that is not truthy, so
  // these are dropped before comparing.
  const faults = Object.entries(databaseFaults(draft)).filter(([, fault]) => fault);
  expect(Object.fromEntries(faults)).toEqual(expected);
  const { success } = DatabaseConfigurationSchema.safeParse(databaseSettings(draft));
  if (faults.length === 0) expect(success).toBe(true);
});

test('each engine begins with its own port', () => {
  const sqlServer = withEngine(lab, 'mssql');
  // The draft starts with 5432, so going to SQL Server and back shows that the port is replaced
  // both ways.
  expect([sqlServer.port, withEngine(sqlServer, 'postgresql').port]).toEqual([1_433, 5_432]);
});

test('a password that cannot be kept says what to do first', () => {
  const detail = 'credential-storage-unavailable: Unlock the keyring.';
  const { error } = refusal('CONNECTION_READ_FAILED', 'connections.credential.save', detail) as {
    error: HostRefusal['failure'];
  };
  expect(() => namingFields(new HostRefusal(error))).toThrow(/^This computer cannot keep the password\. Unlock/);
});

test('fields that the host refuses have the names of the form', () => {
  const { error } = refusal('INVALID_REQUEST', 'connections.create') as { error: HostRefusal['failure'] };
  // The first two are found by what follows the last dot. There is no form name for id, so it has
  // to appear as the host wrote it.
  const invalidParameters = ['databaseConfiguration.host', 'databaseConfiguration.port', 'id'];
  expect(() => namingFields(new HostRefusal({ ...error, invalidParameters }))).toThrow(
    `Check these fields: Host, Port, id. ${error.message}`,
  );
});
