import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { STATE_FOLDER } from './output-path.js';
import { outputFoldersOf } from './provenance.js';

test('a result is known by its place, whether that is written with the links on the way or without', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'provenance-')));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [real, linked] = [join(folder, 'real'), join(folder, 'linked')];
  const state = join(real, 'output', STATE_FOLDER);
  mkdirSync(state, { recursive: true });
  writeFileSync(join(state, 'manifest.json'), '{}');
  symlinkSync(real, linked, 'junction');
  const files = [join(real, 'output/a.md'), join(linked, 'output/b.md')];
  expect([...(await outputFoldersOf(files, linked))]).toEqual([[join(real, 'output'), ['a.md', 'b.md']]]);
});
