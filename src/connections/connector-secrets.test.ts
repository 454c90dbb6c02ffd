import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestSecretStorage } from '../../tests/kit/secret-storage.js';
import { ConnectorSecrets } from './connector-secrets.js';

const id = '00000000-0000-4000-8000-000000000001';
let root: string;
let folder: string;
let storage: TestSecretStorage;
let secrets: ConnectorSecrets;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'secrets-'));
  folder = join(root, 'connector-secrets');
  storage = new TestSecretStorage();
  secrets = new ConnectorSecrets(folder, storage);
});
afterEach(() => rm(root, { recursive: true }));

test('keeps secrets for the next start, encrypted and private', async () => {
  expect(await secrets.get(id)).toBeNull();
  await secrets.put(id, 'first');
  await secrets.put(id, 'pässword 🔑');
  expect(await new ConnectorSecrets(folder, storage).get(id)).toBe('pässword 🔑');
  const file = join(folder, `${id}.enc`);
  expect((await readFile(file)).includes('ssword')).toBe(false);
  expect([(await stat(folder)).mode & 0o777, (await stat(file)).mode & 0o777]).toEqual([0o700, 0o600]);
});

test('removing leaves nothing, not even what a killed process left', async () => {
  await secrets.remove(id);
  await secrets.put(id, 'secret');
  await writeFile(join(folder, `${id}.enc.${crypto.randomUUID()}.tmp`), 'sealed');
  storage.usable = false;
  await secrets.remove(id);
  expect(await readdir(folder)).toEqual([]);
});

test('what is there but cannot be read is not a missing secret', async () => {
  await secrets.put(id, 'secret');
  await writeFile(join(folder, `${id}.enc`), 'garbage');
  await expect(secrets.get(id)).rejects.toThrow('Credential unavailable');
  await expect(secrets.get('../settings')).rejects.toThrow('Credential unavailable');
  await expect(secrets.put('../settings', 'x')).rejects.toThrow();
  await expect(secrets.remove('../settings')).rejects.toThrow();

  storage.usable = false;
  await expect(secrets.get(id)).rejects.toThrow('Secure credential storage unavailable');
  await expect(secrets.put(id, 'new')).rejects.toThrow('Secure credential storage unavailable');
  expect(await readFile(join(folder, `${id}.enc`), 'utf8')).toBe('garbage');
});
