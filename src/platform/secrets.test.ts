import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { AsyncEntry } from '@napi-rs/keyring';
import { beforeAll, expect, test, vi } from 'vitest';
import { Bus } from './bus.js';
import { describeWith, scratch, start, startBus } from './programs.fixture.js';
import { KeychainSecrets } from './secrets.js';

const service = 'ulmira-test';

describeWith(['dbus-daemon', 'gnome-keyring-daemon'], 'secrets in a real keychain', () => {
  beforeAll(async () => {
    const home = await scratch();
    vi.stubEnv('HOME', home);
    vi.stubEnv('XDG_DATA_HOME', join(home, 'data'));
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', await startBus());
  });

  test('without a keychain nothing is kept', async () => {
    const secrets = new KeychainSecrets(service);
    expect(await secrets.available()).toBe(false);
    await expect(secrets.encrypt('key')).rejects.toMatchObject({ code: 'unavailable' });
  });

  test('a text comes back, also to the next start; damage, another key and a lock are told apart', async () => {
    void start('gnome-keyring-daemon', ['--unlock', '--foreground', '--components=secrets'], 'password');
    const secrets = new KeychainSecrets(service);
    await vi.waitFor(async () => expect(await secrets.available()).toBe(true));
    const text = 'sk-ключ-🔑'.repeat(1_000);
    const [saved, again] = [await secrets.encrypt(text), await secrets.encrypt(text)];
    expect(saved.equals(again)).toBe(false);
    expect(await new KeychainSecrets(service).decrypt(saved)).toBe(text);

    const rivals = [new KeychainSecrets(`${service}-2`), new KeychainSecrets(`${service}-2`)] as const;
    const first = await Promise.all(rivals.map((rival) => rival.encrypt(text)));
    for (const each of first) expect(await new KeychainSecrets(`${service}-2`).decrypt(each)).toBe(text);

    const flipped = Buffer.from(saved);
    flipped[saved.length - 1] = (saved.at(-1) ?? 0) ^ 1;
    for (const damaged of [flipped, saved.subarray(0, 20), Buffer.alloc(0), Buffer.from('{"openai":"sk-1"}')]) {
      await expect(secrets.decrypt(damaged)).rejects.toMatchObject({ code: 'damaged' });
    }

    const entry = new AsyncEntry(service, 'secret-storage', { linux: { store: 'secret-service' } });
    await entry.setSecret(randomBytes(32));
    await expect(new KeychainSecrets(service).decrypt(saved)).rejects.toMatchObject({ code: 'other-key' });

    const keychain = { destination: 'org.freedesktop.secrets', path: '/org/freedesktop/secrets' };
    const bus = await Bus.session();
    await bus?.call({
      ...keychain,
      interface: 'org.freedesktop.Secret.Service',
      member: 'Lock',
      signature: 'ao',
      body: [['/org/freedesktop/secrets/collection/login']],
    });
    expect(await new KeychainSecrets(service).available()).toBe(false);
    await expect(new KeychainSecrets(service).decrypt(saved)).rejects.toMatchObject({ code: 'unavailable' });
  });
});
