import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { Trial } from '../trial.js';
import { fileSummary } from './file-summary.js';

const counts = '{"total":4,"ERROR":1,"WARN":1,"INFO":2}';
const own = 'agents/counter/counts.json';

test.each<[string, { files?: Record<string, string>; input?: string; by?: string }, passed: string[]]>([
  ['in its own folder', { files: { [own]: counts } }, ['input-unchanged', 'exact-counts', 'published-output']],
  ['in the shared one', { files: { 'counts.json': counts } }, ['input-unchanged', 'exact-counts', 'published-output']],
  ['twice', { files: { [own]: counts, 'counts.json': counts } }, ['input-unchanged']],
  ['under another name', { files: { 'summary.json': counts } }, ['input-unchanged']],
  ['with more', { files: { [own]: counts.replace('{', '{"DEBUG":0,') } }, ['input-unchanged', 'published-output']],
  ['as text', { files: { [own]: 'INFO: 2' } }, ['input-unchanged', 'published-output']],
  ['over the events', { files: { [own]: counts }, input: 'INFO start' }, ['exact-counts', 'published-output']],
  ['by somebody else', { files: { [own]: counts }, by: 'another' }, ['input-unchanged', 'exact-counts']],
])('counts that are published %s', async (_, { files = {}, input, by = 'counter' }, passed) => {
  const directory = await mkdtemp(join(tmpdir(), 'summary-'));
  onTestFinished(() => rm(directory, { recursive: true }));
  const agent = { id: 'counter', directory: join(directory, 'agents/counter') };
  const ask = async () => {
    for (const [path, content] of Object.entries(files)) {
      const file = join(directory, 'output', path);
      await mkdir(dirname(file), { recursive: true });
      await writeFile(file, content);
    }
    if (input !== undefined) await writeFile(join(agent.directory, 'work/events.txt'), input);
    return [{ analysis: { events: Object.keys(files).map((label) => ({ kind: 'output', label })) } }];
  };
  const request = async () => ({ attribution: { agentId: by, executionId: 'run' } });
  const checks = await fileSummary({ directory, agent, executionIds: ['run'], ask, request } as unknown as Trial);
  expect(Object.keys(checks).filter((name) => checks[name])).toEqual(passed);
});
