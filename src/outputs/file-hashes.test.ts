import { lstat, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { sha256 } from '../kernel/json.js';
import { FileHashes } from './file-hashes.js';

afterEach(() => void vi.useRealTimers());

test.each([
  ['a while after it was written', 1_000],
  ['when the clock was set back since', -3_600_000],
])('a file is read only once %s', async (_, passed) => {
  const folder = await mkdtemp(join(tmpdir(), 'hashes-'));
  const path = join(folder, 'a.md');
  await writeFile(path, 'a');
  const entry = await lstat(path, { bigint: true });
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + passed });
  const hashes = new FileHashes();
  await hashes.of(path, entry);
  await rm(folder, { recursive: true });
  expect(await hashes.of(path, entry)).toBe(sha256('a'));
});
