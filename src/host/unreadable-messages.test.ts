import { spawnSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { buildProgram } from '../../tests/kit/build-program.js';

/** Starts itself as a worker that writes rubbish and then a message, and at last fails of itself. */
const program = `
  import { fork } from 'node:child_process';
  import { writeSync } from 'node:fs';
  import { outliveUnreadableMessages } from './unreadable-messages.js';
  if (process.send) {
    process.on('message', () => process.send('A message', () => process.disconnect()));
    writeSync(3, Buffer.from([0, 0, 0, 4, 1, 2, 3, 4]));
  } else {
    outliveUnreadableMessages();
    const worker = fork(process.argv[1], { serialization: 'advanced' });
    process.on('uncaughtException', () => worker.send('Go on'));
    worker.on('message', (message) => console.log(message));
    worker.on('disconnect', () => {
      setTimeout(() => console.log('Still here'));
      throw new Error('Our own fault');
    });
  }`;

test('the host goes on after what is no message, and ends at any other exception', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'unreadable-'));
  try {
    const outfile = await buildProgram(join(folder, 'program.mjs'), program, import.meta.dirname);
    const { status, stdout, stderr } = spawnSync(process.execPath, [outfile], { encoding: 'utf8' });
    expect({ status, stdout }).toEqual({ status: 1, stdout: 'A message\n' });
    expect(stderr).toContain('Our own fault');
  } finally {
    await rm(folder, { recursive: true });
  }
});
