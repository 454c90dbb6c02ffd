import { chmod, mkdir, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { callTool, testAgent } from '../tools/agent.fixture.js';
import { bashPolicy } from './bash-policy.js';
import { createConfinedBashTool } from './confined-bash.js';

/** Of the user's accounts. */
const knowsNothing = async () => true;

/** An agent with a Bash that is confined in name only. */
async function bashAgent(more: Partial<AgentContext> = {}) {
  const { workspace, context } = await testAgent({}, { bash: true, ...more });
  const program = join(workspace, 'sandbox');
  await writeFile(program, '#!/bin/sh\nshift 2\nexec "$@"\n');
  await chmod(program, 0o700);
  const availability = async () => ({ available: true, platform: 'darwin', reason: null });
  const tool = createConfinedBashTool(context, workspace, knowsNothing, { program, availability });
  const call = (command: string, timeout?: number, signal?: AbortSignal) =>
    tool.execute('call', { command, ...(timeout !== undefined && { timeout }) }, signal);
  return { context, workspace, call, say: (command: string) => callTool([tool], 'bash', { command }) };
}

test('a command works in the folder of its agent, and sees nothing of the worker but its credentials', async () => {
  const { context, say } = await bashAgent({ skillEnv: { TEA_TOKEN: 'green', LANG: 'C' } });
  const env = Object.fromEntries((await say('pwd >&2; env')).split('\n').map((line) => line.split(/=(.*)/s)));
  for (const own of ['PWD', 'SHLVL', '_', 'OLDPWD', '']) delete env[own];
  expect(env).toEqual({
    [context.cwd]: undefined,
    PATH: '/usr/bin:/bin:/usr/sbin:/sbin:/opt/homebrew/bin',
    HOME: join(context.cwd, 'work'),
    TMPDIR: join(context.cwd, 'work/.tmp'),
    LANG: 'C',
    SSL_CERT_FILE: '/private/etc/ssl/cert.pem',
    TEA_TOKEN: 'green',
  });
});

const notice = '\n[Bash output truncated; narrow the command.]';
test.each([
  ['30,000 bytes pass', 'printf "%030000d" 0', '0'.repeat(30_000)],
  ['one more does not', 'printf "%030001d" 0', '0'.repeat(30_000) + notice],
  ['a character is whole or missing', 'printf "%029999d" 0; printf é >&2', '0'.repeat(29_999) + notice],
  ['1,000 lines pass', 'yes | head -n 1000', 'y\n'.repeat(1000).trimEnd()],
  ['not the beginning of another', 'yes | head -n 1001', 'y\n'.repeat(1000) + notice],
])('output: %s', async (_what, command, text) => {
  expect(await (await bashAgent()).say(command)).toBe(text);
});

test.each([
  ['no-such-program', 'Runtime setup guidance: The named command is unavailable'],
  ['./missing', 'Runtime setup guidance: The reported executable path'],
  ['echo x > f; ./f', 'Runtime setup guidance: The reported program could not be executed'],
  ['echo "bash: x: command not found"; exit 1', undefined],
])('the model is told what to do after %s', async (command, guidance) => {
  const { content, isError } = await (await bashAgent()).call(command);
  expect(isError).toBe(true);
  expect(content.slice(1)).toEqual(guidance ? [{ type: 'text', text: expect.stringContaining(guidance) }] : []);
});

test('a command ends in time, when it is stopped, and with all that it started', async () => {
  const { context, call } = await bashAgent();
  const ticking = 'while true; do echo >> ticks; sleep 0.01; done';
  expect(await call(ticking, 1.5)).toMatchObject({
    isError: true,
    content: [{ text: expect.stringMatching(/^Command timed out after 1\.5 seconds and was stopped/) }],
    details: { error: { code: 'BASH_TIMEOUT', timeoutSeconds: 1.5 } },
  });
  await expect(call(ticking, undefined, AbortSignal.timeout(200))).rejects.toThrow('Bash cancelled.');
  await call(`(${ticking}) & sleep 0.1`);
  const size = async () => (await stat(join(context.cwd, 'ticks'))).size;
  const before = await size();
  await sleep(100);
  expect(await size()).toBe(before);
});

test('what cannot be run is refused', async () => {
  const { call, context } = await bashAgent();
  await expect(call('é'.repeat(4097))).rejects.toThrow('Bash commands are limited to 8192 bytes.');
  expect((await call(`: ${'é'.repeat(4095)}`)).isError).toBe(false);
  await expect((await bashAgent({ bash: false })).call('ls')).rejects.toThrow('Bash is not enabled for this Agent.');
  await expect((await bashAgent({ inputs: ['gone'] })).call('ls')).rejects.toThrow('ENOENT');
  if (process.platform === 'darwin') return;
  const real = createConfinedBashTool(context, context.cwd, knowsNothing);
  await expect(real.execute('call', { command: 'ls' })).rejects.toThrow('provisioned for macOS only');
});

test('the profile opens what the agent was given, and keeps everything else closed', async () => {
  const { workspace, context } = await testAgent(
    { 'output/.ruravo/manifest.json': '{}', 'output/a/report.md': '', 'pi/agent/auth.json': '', token: '' },
    (folder) => ({
      inputs: [folder, join(folder, 'output/a')],
      resourceDirectory: join(folder, 'agents/garden/harness-resources/1'),
      sharedOutputDirectory: join(folder, 'shared'),
      skillCredentialFiles: [join(folder, 'token'), join(folder, 'gone')],
      connectionSources: [{ connectionId: 'a', capabilities: [] }],
    }),
  );
  const { profile } = await bashPolicy(context, workspace, knowsNothing);
  const shown = profile.replaceAll(workspace, '$W');
  await expect(shown).toMatchFileSnapshot('sample-profile.txt');
  const bare: AgentContext = { ...context, inputs: [], connectionSources: [], ownership: 'system' };
  const plain = await bashPolicy(bare, workspace, knowsNothing);
  expect(plain.profile).toContain('(allow network-outbound)');
  const { profile: informed } = await bashPolicy(bare, workspace, async () => false);
  expect(informed).not.toContain('(allow network-outbound');
  expect(plain.profile).toContain(`(allow file-write* (subpath "${context.cwd}/work") (literal "/dev/null"))`);
  expect(plain.profile).not.toContain(join(workspace, 'pi'));
});

test('no input leads to other agents, or through a link among own files', async () => {
  const { workspace, context } = await testAgent({ 'agents/other/notes.md': '', 'real/file': '' });
  await symlink(join(workspace, 'real'), join(workspace, 'link'));
  await mkdir(join(workspace, 'tab\there'));
  await symlink(join(workspace, 'agents/other'), join(workspace, 'theirs'));
  const policy = (input: string) =>
    bashPolicy({ ...context, inputs: [join(workspace, input)] }, workspace, knowsNothing);
  expect((await policy('link/file')).profile).toContain(`(subpath "${workspace}/real/file")`);
  await expect(policy('theirs/notes.md')).rejects.toThrow('Other Agent directories cannot be selected');
  await symlink(join(workspace, 'real'), join(context.cwd, 'own'));
  await expect(policy('agents/garden/own')).rejects.toThrow('Bash paths must not contain symbolic links.');
  await expect(policy('agents/other/notes.md')).rejects.toThrow('Other Agent directories cannot be selected');
  await expect(policy('tab\there')).rejects.toThrow('Control characters are not supported in Bash paths.');
  const { context: linked } = await testAgent();
  await symlink(join(workspace, 'real'), join(linked.cwd, 'work'));
  await expect(bashPolicy(linked, workspace, knowsNothing)).rejects.toThrow(
    'Bash paths must not contain symbolic links.',
  );
});
