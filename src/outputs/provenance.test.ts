import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { STATE_FOLDER } from './output-path.js';
import { outputFoldersOf } from './provenance.js';

test('a result is known by its place, whatever links lead there', async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), 'provenance-')));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [real, linked, other] = ['real', 'linked', 'other'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  const state = join(real, 'output', STATE_FOLDER);
  mkdirSync(state, { recursive: true });
  writeFileSync(join(state, 'manifest.json'), '{}');
  symlinkSync(real, linked, 'junction');
  symlinkSync(join(real, 'output'), other, 'junction');
  const files = [join(real, 'output/a.md'), join(linked, 'output/b.md'), join(other, 'c.md')];
  expect([...(await outputFoldersOf(files, linked))]).toEqual([[join(real, 'output'), ['a.md', 'b.md', 'c.md']]]);
});
