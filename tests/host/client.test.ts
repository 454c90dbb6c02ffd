import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, onTestFinished } from 'vitest';
import { socketPath } from '../../src/contracts/paths.js';
import { Application } from '../kit/application.js';
import { runClient } from '../kit/client.js';

let application: Application;
beforeAll(async () => {
  application = await Application.create();
  await application.start();
});
afterAll(() => application.remove());

const client = (args: string[], input?: string) => runClient(args, { variables: application.variables, input });
const success = (data: object) => ({
  envelope: { ok: true, data: expect.objectContaining(data) },
  exitCode: 0,
  errors: '',
});
const failure = (code: string, message: string) => ({
  envelope: { ok: false, error: expect.objectContaining({ code, message: expect.stringContaining(message) }) },
  exitCode: 1,
  errors: '',
});

it('answers with one line and an exit code', async () => {
  expect(await client(['app', 'status'])).toEqual(success({ runtime: 'pi-sdk' }));
  expect(await client(['operations', 'describe', 'nothing'])).toEqual(failure('INVALID_REQUEST', 'invalid fields'));
});

it('reads input from an argument, from standard input and from a file', async () => {
  const file = join(application.directory, 'patch.json');
  await writeFile(file, '{"workspaceName":"三"}');
  expect(await client(['settings', 'update', '{"workspaceName":"one"}'])).toEqual(success({ workspaceName: 'one' }));
  expect(await client(['call', 'settings.update', '--stdin'], '{"workspaceName":"two"}')).toEqual(
    success({ workspaceName: 'two' }),
  );
  expect(await client(['call', 'settings.update', '--input-file', file])).toEqual(success({ workspaceName: '三' }));
});

it('takes 32,768 bytes of input and no more', async () => {
  const read = (size: number) => client(['call', 'app.status', '--stdin'], '{}'.padEnd(size));
  expect(await read(32_768)).toEqual(success({}));
  expect(await read(32_769)).toEqual(failure('INVALID_REQUEST', 'Input exceeds 32768 UTF-8 bytes.'));
  expect(await read(5_000_000)).toEqual(failure('INVALID_REQUEST', 'Input exceeds 32768 UTF-8 bytes.'));
});

it.each([['{'], ['--input-file', '/dev/null/nowhere'], ['--input-file', '/']])(
  'refuses unreadable input: %s %s',
  async (...args) => {
    expect(await client(['call', 'app.status', ...args])).toEqual(
      failure('INVALID_REQUEST', 'Invalid CLI arguments or unreadable input.'),
    );
  },
);

it('sends the password of a sign-in as it came through standard input, less one line end', async () => {
  const directory = join(application.directory, 'other');
  const server = createServer((socket) => {
    socket.once('data', (request) => socket.end(`{"ok":true,"data":${request.toString().trim()}}\n`));
  }).listen(socketPath(directory));
  onTestFinished(() => new Promise((closed) => server.close(() => closed())));
  const variables = { ...application.variables, RURAVO_DATA_DIR: directory };
  const words = ['vopra', 'auth', 'login', '--root-url', 'https://root', '--user', 'me'];
  expect(await runClient(words, { variables, input: ' geheim ü\n\r\n' })).toEqual(
    success({
      operation: 'vopra.auth.login',
      input: { rootUrl: 'https://root', account: 'me', password: ' geheim ü\n' },
    }),
  );
});

it('says the same for everything while no application runs, help included', async () => {
  const variables = { ...application.variables, RURAVO_DATA_DIR: join(application.directory, 'other') };
  for (const args of [[], ['app', 'status'], ['call', 'settings.get']]) {
    expect(await runClient(args, { variables })).toEqual(failure('APP_UNAVAILABLE', 'Open the desktop app'));
  }
});
