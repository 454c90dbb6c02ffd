import { mkdtemp, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { afterAll, onTestFinished } from 'vitest';
import { TestSecretStorage } from '../../../tests/kit/secret-storage.js';
import { type DatabaseConfigurationSchema, databaseInputs } from '../../contracts/connections/database.js';
import { accountId, openAccounts } from '../accounts/accounts.fixture.js';
import { ConnectorSecrets } from '../connector-secrets.js';
import { Databases } from './databases.js';

/** Builds the program that runs statements, from the sources as they stand. */
export async function buildStatementProgram(): Promise<URL> {
  const root = join(import.meta.dirname, '../../..');
  const outdir = await mkdtemp(join(root, 'node_modules/.statement-program-')); // its packages are found from there
  afterAll(() => rm(outdir, { recursive: true }));
  await build({
    entryPoints: { 'database-statement': join(import.meta.dirname, 'database-statement.ts') },
    outdir,
    outExtension: { '.js': '.mjs' },
    bundle: true,
    splitting: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  return pathToFileURL(join(outdir, 'database-statement.mjs'));
}

export async function openDatabases(program: URL) {
  const lab = await openAccounts();
  const { accounts } = lab;
  const folder = dirname(lab.path);
  const storage = new TestSecretStorage();
  const secrets = new ConnectorSecrets(join(folder, 'secrets'), storage);
  const databases = new Databases({ ...lab, secrets }, program);
  onTestFinished(() => databases.close());

  /** Tests the account and lets all agents use it. */
  const approve = async (id: string) => {
    await databases.check(id);
    await accounts.approveApplication(id, accounts.get(id).revision, ['database.read']);
  };
  return {
    ...{ ...lab, folder, storage, secrets, databases, approve },
    /** An account that nobody has tested. */
    async add(databaseConfiguration: DatabaseConfigurationSchema) {
      const id = accountId(accounts.list().length + 1);
      const connectorId = `sql-${databaseConfiguration.engine}`;
      await accounts.create({ id, connectorId, label: 'Database', databaseConfiguration });
      return id;
    },
    async query(id: string, sql: string, { owner = 'local', signal, ...more }: Partial<Asked> = {}) {
      return databases.query(databaseInputs['database.query'].parse({ id, sql, ...more }), { owner, signal });
    },
  };
}

interface Asked {
  owner: string;
  signal: AbortSignal;
  queryId: string;
  parameters: unknown[];
  maxRows: number;
  timeoutMs: number;
}
