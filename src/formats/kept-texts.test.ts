import { randomBytes } from 'node:crypto';
import { appendFile, mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { keepTexts, readKept } from './kept-texts.js';

test('a text that changes in places costs these places, whatever a killed process has left behind', async () => {
  const directory = await mkdtemp(join(tmpdir(), 'texts-'));
  onTestFinished(() => rm(directory, { recursive: true }));
  const folder = join(directory, '.ruravo/executions/texts');
  const size = async (name: string) => (await stat(join(folder, name))).size;
  const noise = (bytes: number) => randomBytes(bytes / 2).toString('hex');

  const [start, end] = [noise(200_000), noise(200_000)];
  const texts = [`${start}${end}`, `${start}🌹 and more${end}`, 'x'.repeat(50_000), ''];
  const kept = await keepTexts(directory, texts);
  expect(await size('1')).toBeLessThan(440_000);
  await appendFile(join(folder, '1'), noise(1_000)); // half a write
  kept.push(...(await keepTexts(directory, [`${start}…${end}`])));
  expect(await size('1')).toBeLessThan(450_000);

  kept.push(...(await keepTexts(directory, [noise(5_000_000)])), ...(await keepTexts(directory, [start])));
  expect(await readdir(folder)).toEqual(['1', '2']);
  expect((await readKept(directory, kept)).map((text) => text?.length)).toEqual([
    ...texts.map(({ length }) => length),
    400_001,
    5_000_000,
    200_000,
  ]);
});
