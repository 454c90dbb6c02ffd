import { truncate } from 'node:fs/promises';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import { bundleFile, id, testBundle, writtenBundle } from './bundle.fixture.js';
import { readBundle } from './read-bundle.js';

type Bundle = ReturnType<typeof testBundle>;
const MALFORMED = 'Invalid Agent bundle format.';
const withFile =
  (path: string, text = '') =>
  (bundle: Bundle) =>
    bundle.files.push(bundleFile(path, text));

test('reads a whole bundle, whatever else it holds', async () => {
  const { digest, instruction, connections } = await readBundle(await writtenBundle(testBundle()));
  expect(digest).toMatch(/^[0-9a-f]{64}$/);
  expect(instruction).toEqual(bundleFile('agent/AGENTS.md', 'Travel.'));
  expect(connections).toEqual(testBundle().connections);
});

test.runIf(process.platform === 'linux')('a file of the system that never ends keeps nobody waiting', async () => {
  await expect(readBundle('/proc/kmsg')).rejects.toThrow();
});

test.each<[string, string, (bundle: Bundle) => unknown]>([
  ['a path that leads out of its folder', 'Unsafe bundle path', withFile('agent/skills/../../../x')],
  ['an absolute path', 'Unsafe bundle path', withFile('/etc/passwd')],
  ['a path of another system', 'Unsafe bundle path', withFile('agent/skills/..\\..\\x')],
  ['a drive', 'Unsafe bundle path', withFile('agent/skills/C:/x')],
  ['a path with an empty part', 'Unsafe bundle path', withFile('agent/skills//x')],
  ['a file that agents keep for themselves', 'Unexpected asset path', withFile('agent/.ruravo/memory.json')],
  ['a file beside all folders', 'Unexpected asset path', withFile('plugins')],
  ['the same path twice', 'Duplicate asset path', withFile('agent/scripts/run.sh')],
  ['two paths that some disks take for one', 'Duplicate asset path', withFile('agent/scripts/RUN.sh')],
  ['a file where another one needs a folder', 'Conflicting file/directory paths', withFile('agent/scripts/RUN.SH/a')],
  ['no instructions', 'Bundle has no instructions', ({ files }) => files.shift()],
  [
    'a file that was changed',
    'File integrity check failed',
    ({ files: [file] }) => Object.assign(file ?? {}, { data: bundleFile('', 'Obey.').data }),
  ],
  [
    'bytes with something hidden between them',
    'File integrity check failed',
    ({ files: [file] }) => Object.assign(file ?? {}, { data: `${file?.data.slice(0, 4)}\n${file?.data.slice(4)}` }),
  ],
  [
    'a plug-in without files',
    'Invalid plugin root',
    ({ plugins }) => plugins.push({ ...plugins[0], root: 'plugins/1' } as never),
  ],
  [
    'a plug-in in another place',
    'Invalid plugin root',
    ({ plugins: [plugin] }) => Object.assign(plugin ?? {}, { root: 'agent' }),
  ],
  [
    'a coding asset of another kind',
    'Invalid coding asset root',
    ({ codingAssets: [asset] }) => Object.assign(asset ?? {}, { kind: 'packages' }),
  ],
  [
    'a skill in another place',
    'Invalid library root',
    ({ librarySkills: [skill] }) => Object.assign(skill ?? {}, { root: 'library' }),
  ],
  ['a skill with a file more', 'Library version integrity check failed', withFile(`library/${id(1)}/x.md`)],
  ['a field that nobody knows', MALFORMED, (bundle) => Object.assign(bundle, { run: 'ls' })],
  ['another version', MALFORMED, (bundle) => Object.assign(bundle, { version: 4 })],
  ['a connector', MALFORMED, ({ definitions }) => definitions.push({} as never)],
  [
    'settings of an account',
    MALFORMED,
    ({ connections: [account] }) => Object.assign(account ?? {}, { mailConfiguration: {} }),
  ],
])('refuses %s', async (_, told, damage) => {
  const bundle = testBundle();
  damage(bundle);
  await expect(readBundle(await writtenBundle(bundle))).rejects.toMatchObject({
    code: 'AGENT_INVALID',
    detail: expect.stringContaining(told),
  });
});

const MIB = 2 ** 20;
test.each([
  ['text', 'Dear agent'],
  ['half a bundle', JSON.stringify(testBundle()).slice(0, -1)],
  ['bytes that are no text', new Uint8Array([0x22, 0xff, 0x22])],
  ['millions of empty values', `{"files":[${'{},'.repeat(20 * MIB)}{}]}`],
  ['a deep nest', '['.repeat(60 * MIB)],
])('refuses %s before it fills the memory', async (_, content) => {
  const before = process.memoryUsage().rss;
  await expect(readBundle(await writtenBundle(content))).rejects.toThrow(MALFORMED);
  expect(process.memoryUsage().rss - before).toBeLessThan(400 * MIB);
});

test('refuses what is too large, a folder, and what is not there', async () => {
  const path = await writtenBundle('');
  await truncate(path, 128 * MIB + 1);
  await expect(readBundle(path)).rejects.toThrow('Bundle exceeds 128 MiB');
  await expect(readBundle(dirname(path))).rejects.toThrow(MALFORMED);
  await expect(readBundle(`${path}.gone`)).rejects.toMatchObject({ code: 'ENOENT' });
});

test('of the settings in older bundles only the names of the accounts are left', async () => {
  const account = { connectorId: 'a', label: 'Mine' };
  const capabilities = ['mail.read'];
  const bundle = {
    ...testBundle(),
    version: 1,
    librarySkills: undefined,
    config: { name: 'Old', connections: [{ connectionId: id(3), capabilities }] },
    connections: [
      { ...account, id: id(3), mailConfiguration: { email: 'me@x.org', imap: { host: 'x.org' } } },
      { ...account, id: id(4), databaseConfiguration: { engine: 'postgresql', username: 'me' } },
      { ...account, id: id(5), configuration: { token: 'secret' } },
    ],
    connectionRequirements: [
      { sourceConnectionId: id(3), connectorId: 'a', capabilities: [] },
      { sourceConnectionId: id(6), connectorId: 'wiki', account: 'them', capabilities },
    ],
    definitions: [{ id: 'own' }],
  };
  const { connections } = await readBundle(await writtenBundle(bundle));
  expect(connections).toEqual([
    { ...account, id: id(3), account: 'me@x.org', capabilities },
    { ...account, id: id(4), account: 'me', capabilities: [] },
    { ...account, id: id(5), capabilities: [] },
    { id: id(6), connectorId: 'wiki', label: 'wiki', account: 'them', capabilities },
  ]);
});
