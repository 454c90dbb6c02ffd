import { mkdtemp, readdir, readFile, rm, unlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { installTorvek, type TorvekWorld } from '../../../tests/kit/torvek.js';
import { VOPRA_CONNECTION_ID as id } from '../../contracts/connections/account.js';
import { openAccounts } from '../accounts/accounts.fixture.js';
import { vopraConnector } from './connector.js';
import { installedVopra } from './installed-vopra.js';
import { vopraTransport } from './vopra-transport.js';

const root = 'https://root.test';
const me = { rootUrl: root, account: 'admin', password: 'secret' };
const capabilities = ['vopra.manage'];

async function openVopra(world: Partial<TorvekWorld> = {}) {
  const tool = await installTorvek({ keepsAbove: 2 ** 30, ...world });
  const home = await mkdtemp(join(tmpdir(), 'vopra-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const { accounts, store } = await openAccounts({ connectors: [vopraConnector] });
  await accounts.create({ id, connectorId: 'vopra', label: 'VOPRA' });
  const vopra = installedVopra(tool.path, join(home, 'vopra'))?.open(accounts);
  if (!vopra) throw new Error('There is no adapter.');
  onTestFinished(() => vopra.close());
  const transport = vopraTransport({ accounts, store, vopra });
  const run = (args: string[], signal?: AbortSignal) => vopra.run('vopra.cli.run', { args }, signal);
  return {
    tool,
    home,
    accounts,
    vopra,
    transport,
    run,
    login: (changes = {}) => vopra.run('vopra.auth.login', { ...me, ...changes }),
  };
}

test('the account follows the session, and an approval ends with whoever gave it', async () => {
  const { tool, home, accounts, vopra, login } = await openVopra({ accounts: { admin: ' secret ', guest: 'secret' } });
  expect(await vopra.status()).toEqual({ state: 'signed-out' });
  expect(await login({ password: ' secret ' })).toMatchObject({ state: 'signed-in', account: 'admin', rootUrl: root });
  const { revision } = accounts.get(id);
  await accounts.approveApplication(id, revision, capabilities);
  await Promise.all([vopra.status(), vopra.status()]);
  expect(accounts.applicationBindings()).toEqual([{ connectionId: id, capabilities }]);
  await login({ account: 'guest' });
  expect(accounts.applicationBindings()).toEqual([]);
  expect(accounts.get(id).auth).toBe('authorized');
  await vopra.run('vopra.auth.logout', {});
  expect(accounts.get(id).auth).toBe('needs-login');

  const commands = await tool.commands();
  expect(JSON.stringify(commands)).not.toContain('secret');
  expect(commands[0]?.environment).toEqual(['HOME', 'LANG', 'PATH'].filter((name) => name in process.env));
  const files = await readdir(home, { recursive: true, withFileTypes: true });
  for (const file of files.filter((entry) => entry.isFile())) {
    expect(await readFile(join(file.parentPath, file.name), 'utf8')).not.toContain('secret');
  }
});

test('the account is checked by its session, and disconnected by signing out', async () => {
  const { tool, accounts, transport, login } = await openVopra();
  await login();
  await transport.check(id);
  await tool.change({ isReachable: false });
  const known = accounts.inspect(id).capabilities;
  await transport.check(id);
  const found = [known, accounts.inspect(id).capabilities].map(([capability]) => capability?.status);
  expect(found).toEqual(['available', 'unreachable']);

  const { revision } = accounts.get(id);
  await expect(transport.disconnect(id, revision - 1)).rejects.toThrow('conflict');
  expect(accounts.get(id).auth).toBe('authorized');
  await transport.disconnect(id, revision);
  expect(accounts.get(id).auth).toBe('needs-login');
});

test.each([
  ['VOPRA_AUTH_FAILED', { password: 'wrong' }, {}],
  ['VOPRA_AUTH_FAILED', { account: 'nobody' }, {}],
  ['VOPRA_PASSWORD_CHANGE_REQUIRED', {}, { mustChangePassword: true }],
  ['VOPRA_UNREACHABLE', {}, { isReachable: false }],
  ['INVALID_REQUEST', { rootUrl: 'https://admin:secret@root.test' }, {}],
  ['INVALID_REQUEST', { rootUrl: 'https://%' }, {}],
  ['INVALID_REQUEST', { password: 'secret\nsecond' }, {}],
] as const)('a sign-in is refused: %s %j %j', async (code, input, world) => {
  const { tool, login } = await openVopra(world);
  await expect(login(input)).rejects.toMatchObject({ code });
  expect(await tool.commands()).toHaveLength(code === 'INVALID_REQUEST' ? 0 : 1);
});

test('a tool that has gone is told from a service that cannot be reached', async () => {
  const { tool, vopra, run } = await openVopra();
  await unlink(join(tool.folder, 'world.json')); // it fails now, whatever it is asked
  await expect(vopra.status()).rejects.toMatchObject({ code: 'VOPRA_UNREACHABLE' });
  expect(await run(['device', 'list'])).toMatchObject({ status: 'failed', exitCode: 1 });
  await unlink(tool.path);
  await expect(vopra.status()).rejects.toMatchObject({ code: 'VOPRA_CLI_UNAVAILABLE' });
  await expect(run(['device', 'list'])).rejects.toMatchObject({ code: 'VOPRA_CLI_UNAVAILABLE' });
});

test.each([
  [['session', 'logout']],
  [['--version']],
  [['snmp', 'set', '--Community=public']],
  [['device', 'add', '-password', 'secret']],
])('%j never reaches the tool', async (args) => {
  const { tool, run } = await openVopra();
  await expect(run(args)).rejects.toMatchObject({ code: 'INVALID_REQUEST', fields: ['args'] });
  expect(await tool.commands()).toEqual([]);
});

test('a long output is cut where it says so, and read in pages that split no character', async () => {
  const line = `${'x'.repeat(899)}😀`;
  const { vopra, run, login } = await openVopra({ answers: { 'logs show': line.repeat(1_000) } });
  const result = await run(['logs', 'show']);
  expect(result).toMatchObject({
    status: 'output-limit',
    truncated: true,
    stdoutBytes: 2 ** 19,
    stdoutComplete: false,
  });
  const { resultId } = result;
  const read = (cursor?: string, stream: 'stdout' | 'stderr' = 'stdout') =>
    vopra.run('vopra.cli.output', { resultId, stream, ...(cursor !== undefined && { cursor }) });
  let text = '';
  let next: string | null | undefined;
  while (next !== null) {
    const page = await read(next);
    expect(page.content.length).toBeLessThanOrEqual(900);
    text += page.content;
    next = page.nextCursor;
    expect(page).toMatchObject({ complete: next === null, truncated: true });
  }
  expect(text).toBe(
    Buffer.from(line.repeat(1_000))
      .subarray(0, 2 ** 19)
      .toString(),
  );

  const { nextCursor } = await read();
  await expect(read(nextCursor ?? '', 'stderr')).rejects.toMatchObject({ fields: ['cursor'] });
  await expect(read('900.forged')).rejects.toMatchObject({ fields: ['cursor'] });
  await login();
  await expect(read()).rejects.toMatchObject({ fields: ['resultId'] }); // it belongs to the session before
});

test('four commands run at once, and whoever stops one has it ended, even if the tool does not want to', async () => {
  const { tool, vopra, run } = await openVopra({ isStubborn: true, waits: { restart: 60_000 } });
  const stop = new AbortController();
  const stopped = run(['restart', 'switch'], stop.signal);
  const others = ['1', '2', '3'].map((name) => run(['restart', name]));
  await expect(run(['restart', '4'])).rejects.toThrow('not started');
  await vi.waitFor(async () => expect(await tool.commands()).toHaveLength(4));
  stop.abort();
  expect(await stopped).toMatchObject({ status: 'cancelled', exitCode: null, signal: 'SIGKILL' });
  await vopra.close();
  for (const other of others) expect(await other).toMatchObject({ status: 'cancelled' });
  expect(await tool.commands()).toHaveLength(4);
});
