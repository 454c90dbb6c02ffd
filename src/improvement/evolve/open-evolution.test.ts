import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { removeCopiedSignIns } from './open-evolution.js';

test('copies of sign-ins that a killed application has left behind go, and nothing else', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'leftovers-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, 'ruravo-evolve-high-aB3', 'agent'), { recursive: true });
  await writeFile(join(folder, 'ruravo-evolve-high-aB3', 'agent', 'auth.json'), '{}');
  await mkdir(join(folder, 'ruravo-evaluation-x'));
  await removeCopiedSignIns(folder);
  expect(await readdir(folder)).toEqual(['ruravo-evaluation-x']);
});
