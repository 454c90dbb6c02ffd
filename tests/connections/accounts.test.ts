import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { DataOf } from '../../src/contracts/families.js';
import { type Application, startApplication } from '../kit/application.js';

type Account = DataOf<'connections.create'>;
const ROUNDS = 4;

test('after every kill all confirmed accounts are there, as they were confirmed', async () => {
  const application = await startApplication();
  const known = new Map<string, Account>();
  for (let round = 0; round < ROUNDS; round++) {
    await killWhileInUse(application, known);
    await application.start();
    const { connections } = JSON.parse(await readFile(join(application.directory, 'connections.json'), 'utf8'));
    for (const { id, label, revision } of known.values()) {
      const saved = connections.find((account: Account) => account.id === id);
      expect(saved?.revision).toBeGreaterThanOrEqual(revision);
      if (saved.revision === revision) expect(saved.label).toBe(label);
    }
  }
});

/** Six callers add, rename and remove accounts. The kill is counted in replies, so that it strikes everywhere on slow computers too. */
async function killWhileInUse(application: Application, known: Map<string, Account>): Promise<void> {
  let left = Math.floor(Math.random() * 40);
  const ask: Application['invoke'] = async (...request) => {
    const reply = await application.invoke(...request);
    if (left-- === 0) setTimeout(() => application.signal('SIGKILL'), Math.random() * 30);
    return reply;
  };
  const useAccounts = async () => {
    for (let count = 0; ; count++) {
      const id = crypto.randomUUID();
      const created = await ask('connections.create', { id, connectorId: 'standard-mail', label: 'New' });
      if (!created.ok) return;
      known.set(id, created.data as Account);
      const renamed = await ask('connections.configure', { id, expectedRevision: 1, label: `Account ${count}` });
      if (!renamed.ok) return;
      known.set(id, renamed.data as Account);
      if (count % 3 === 0) continue;
      known.delete(id); // from here on it may be there or not
      await ask('connections.remove', { id, expectedRevision: 2, confirm: true });
    }
  };
  await Promise.all(Array.from({ length: 6 }, useAccounts));
  await application.kill();
}

test('accounts that cannot be read keep the application from starting, and stay as they are', async () => {
  const application = await startApplication();
  await application.kill();
  const path = join(application.directory, 'connections.json');
  const damaged = '{"version":1,"connections":[{}]}';
  await writeFile(path, damaged);
  await expect(application.start()).rejects.toThrow(
    'Cannot open saved settings: The settings file could not be loaded. Restore or repair it before reopening. It has not been overwritten.',
  );
  expect(application.output).toContain('connections.json');
  expect(await readFile(path, 'utf8')).toBe(damaged);
});
