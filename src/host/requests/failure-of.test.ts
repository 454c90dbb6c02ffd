import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import { Refusal } from '../../contracts/operation.js';
import { CodedError } from '../../kernel/errors.js';
import { JsonStore } from '../../kernel/json-store.js';
import { failureOf } from './failure-of.js';

test('what the user can mend names the file and the reason; every other fault of ours says nothing', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const folder = await mkdtemp(join(tmpdir(), 'failure-'));
  onTestFinished(async () => {
    log.mockRestore();
    await rm(folder, { recursive: true });
  });
  const path = join(folder, 'memory.json');
  await writeFile(path, '{"entries": [],,}');
  const damaged = await new JsonStore({ path, schema: z.unknown(), initial: () => null })
    .read()
    .catch((error) => error);
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC', path });
  const messageOf = (error: unknown) => failureOf(error, 'agents.memory.read').error;
  expect(messageOf(damaged)).toMatchObject({
    code: 'AGENT_STORAGE_FAILED',
    message: expect.stringMatching(/memory\.json is not valid\. .*position 15/),
  });
  expect(messageOf(full)).toMatchObject({
    code: 'AGENT_STORAGE_FAILED',
    message: expect.stringMatching(/The disk is full\. Make room .*: .*memory\.json$/),
  });
  const hidden = Object.assign(new Refusal('OUTPUT_WRITE_FAILED', 'Not published.'), { cause: full });
  expect(messageOf(hidden).message).toMatch(/Not published\. The disk is full\./);
  const grown = new CodedError('database-full', 'graph.sqlite cannot grow: the disk is full.');
  expect(messageOf(grown).message).toContain(grown.detail);
  const unexpected = { code: 'INTERNAL_ERROR', message: 'The operation could not be completed.' };
  expect(messageOf(new TypeError('x is undefined'))).toMatchObject(unexpected);
});
