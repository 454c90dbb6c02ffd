import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { TestSecretStorage } from '../../../tests/kit/secret-storage.js';
import { accountId } from './accounts.fixture.js';
import { ConnectionCredentials } from './connection-credentials.js';

const id = accountId(1);
const credential = {
  ...{ clientId: 'app', accessToken: 'token-1', refreshToken: 'refresh-1', expiresAt: 1 },
  ...{ scopes: ['mail'], subject: 'me' },
};

async function openCredentials() {
  const folder = await mkdtemp(join(tmpdir(), 'credentials-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const storage = new TestSecretStorage();
  return { folder, storage, credentials: new ConnectionCredentials(folder, storage), file: join(folder, `${id}.enc`) };
}

test('whoever comes second uses the token that the first one has renewed', async () => {
  const { credentials, file } = await openCredentials();
  expect(await credentials.get(id)).toBeNull();
  await credentials.put(id, credential);
  expect((await readFile(file)).includes('token-1')).toBe(false);
  const renew = () =>
    credentials.use(id, async (current) => ({
      ...credential,
      accessToken: current?.accessToken === 'token-1' ? 'token-2' : (current?.accessToken ?? ''),
    }));
  const removal = Promise.all([renew(), renew()]).then((used) => used.map(({ accessToken }) => accessToken));
  expect(await removal).toEqual(['token-2', 'token-2']);

  const last = credentials.use(id, () => ({ ...credential, accessToken: 'token-3' }));
  await Promise.all([last, credentials.remove(id)]);
  expect(await credentials.get(id)).toBeNull();
});

test('nothing is kept in the clear, and no failure quotes a secret', async () => {
  const { credentials, storage, folder, file } = await openCredentials();
  await expect(credentials.put('../other', credential)).rejects.toThrow('Invalid UUID');
  await writeFile(file, await storage.encrypt('{"accessToken":"token-1" and more}'));
  const failure = await credentials.get(id).catch((error: Error) => error);
  expect(failure).toMatchObject({ code: 'credential-unreadable', cause: undefined });
  await writeFile(file, Buffer.alloc(131_073));
  await expect(credentials.get(id)).rejects.toThrow('credential-unreadable');

  storage.usable = false;
  await expect(credentials.get(id)).rejects.toThrow('secure-storage-unavailable');
  await expect(credentials.put(id, credential)).rejects.toThrow('secure-storage-unavailable');
  await credentials.remove(id);
  expect(await readdir(folder)).toEqual([]);
});
