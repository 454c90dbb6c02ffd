import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { createTransport } from 'nodemailer';
import { expect, onTestFinished, test } from 'vitest';
import { serverFaultOf } from './server-fault.js';

test('a server that waits for encryption while we wait for its greeting is not taken for a missing one', async () => {
  const silent = createServer((socket) => socket.on('error', () => {}));
  onTestFinished(() => void silent.close());
  await once(silent.listen(0, '127.0.0.1'), 'listening');
  const { port } = silent.address() as AddressInfo;
  const asked = createTransport({ host: '127.0.0.1', port, greetingTimeout: 50 }).verify();
  const error: object = await asked.then(
    () => ({}),
    (error: Error) => error,
  );
  expect(serverFaultOf(error)).toBe('encryption');
});
