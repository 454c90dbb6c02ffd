import { execFileSync } from 'node:child_process';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, stateDigest } from './agent-state.js';

let directory: string;
let revisions: AgentGitRevisions;
beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'revisions-'));
  onTestFinished(() => rm(directory, { recursive: true }));
  revisions = new AgentGitRevisions(directory);
});

const git = (...args: string[]) =>
  execFileSync('git', args, { cwd: join(directory, '.ruravo/harness.git'), encoding: 'utf8', stdio: 'pipe' }).trimEnd();
const ref = (name: string) => `refs/changes/${name}`;
const state = (texts: Record<string, string>, config = {}): AgentState => ({
  config: { name: '潮汐', coding: null, ...config },
  resources: new Map(Object.entries({ 'AGENTS.md': 'Count waves.\n', ...texts })),
});
const skill = 'Count the waves again, from the first to the last.\n'.repeat(200);

test('any Git program reads the versions, and they are read after it has packed them', async () => {
  const texts = {
    'skills/a.md': 'a',
    'skills/a/SKILL.md': skill,
    'skills/a/b c/d.md': '',
    'scripts/run.sh': '#!/bin/sh\r\n',
  };
  const first = await revisions.write(state(texts), 'Apply: Waves\n\nReason: They were wrong.', null, ref('2-a'));
  const changed = state({ ...texts, 'skills/a/SKILL.md': `${skill}Then rest.` }, { tier: 'low' });
  const second = await revisions.write(changed, 'Second', first, ref('3-b'));
  expect(git('fsck', '--strict')).not.toMatch(/error|warning|missing/);
  expect(git('log', '--format=%an %ai %B', ref('2-a'))).toMatch(
    /^vuduzuzo [-\d]+ [:\d]+ \+0000 Apply: Waves\n\nReason: They were wrong\.$/,
  );
  expect(git('ls-tree', '-r', '--name-only', '-z', first).split('\0').filter(Boolean)).toEqual(
    ['AGENTS.md', 'agent.json', ...Object.keys(texts)].sort(),
  );
  expect(git('show', `${first}:agent.json`)).toBe('{\n  "name": "潮汐",\n  "coding": null\n}');

  git('pack-refs', '--all');
  for (const usesOffsets of [true, false]) {
    git('-c', `repack.useDeltaBaseOffset=${usesOffsets}`, 'repack', '-adfq', '--window=50', '--depth=50');
    expect(git('count-objects')).toMatch(/^0 objects/);
    revisions = new AgentGitRevisions(directory);
    expect(stateDigest(await revisions.read(first))).toBe(stateDigest(state(texts)));
    expect(await revisions.read(second)).toEqual(changed);
  }
  expect(await revisions.history(second)).toEqual({
    commit: second,
    parent: first,
    message: 'Second\n',
    at: expect.stringMatching(/\.000Z$/),
  });
  const third = await revisions.write(state(texts), 'Third', second, ref('4-c'));
  expect(git('rev-list', ref('4-c')).split('\n')).toEqual([third, second, first]);
  expect(await Promise.all([third, first, 'f'.repeat(40)].map((id) => revisions.contains(third, id)))).toEqual([
    true,
    true,
    false,
  ]);
  expect(await revisions.contains(first, third)).toBe(false);
});

test('a file and a folder of one name are refused before anything is written', async () => {
  for (const names of [
    ['skills/a', 'skills/a/b.md'],
    ['skills/a/b.md', 'skills/a'],
  ]) {
    const both = state(Object.fromEntries(names.map((name) => [name, ''])));
    await expect(revisions.write(both, 'x', null, ref('2-a'))).rejects.toMatchObject({
      code: 'AGENT_INVALID',
      detail: 'Resource file conflicts with a directory.',
    });
  }
  expect(await readdir(directory)).toEqual([]);
});

test('a version of another make is refused: too many files, too many bytes, a damaged one', async () => {
  const many = state(Object.fromEntries(Array.from({ length: 256 }, (_, n) => [`skills/${n}`, ''])));
  const large = state(Object.fromEntries([1, 2, 3].map((n) => [`skills/${n}`, `${n}`.repeat(2 ** 21)])));
  const refused = (detail: string) => ({ code: 'AGENT_INVALID', detail });
  const written = (version: AgentState) => revisions.write(version, 'x', null, ref('2-a'));
  await expect(revisions.read(await written(many))).rejects.toMatchObject(refused('Invalid Agent revision tree.'));
  await expect(revisions.read(await written(large))).rejects.toMatchObject(
    refused('Agent revision exceeds size limits.'),
  );
  const commit = await written(state({ 'skills/a': 'a' }));
  const blob = git('rev-parse', `${commit}:skills/a`);
  const other = git('rev-parse', `${commit}:agent.json`);
  const object = (id: string) => join(directory, '.ruravo/harness.git/objects', id.slice(0, 2), id.slice(2));
  await rm(object(blob));
  execFileSync('cp', [object(other), object(blob)]);
  await expect(revisions.read(commit)).rejects.toThrow('missing or damaged');
});

test('what a killed process has left goes at the next change', async () => {
  await revisions.write(state({}), 'x', null, ref('2-a'));
  const objects = join(directory, '.ruravo/harness.git/objects');
  await writeFile(join(objects, 'tmp_obj_1'), 'half');
  expect(git('fsck', '--strict')).not.toMatch(/error|garbage/);
  await revisions.write(state({}), 'y', null, ref('3-a'));
  expect((await readdir(objects)).filter((name) => name.startsWith('tmp'))).toEqual([]);
});
