import { mkdir, readFile, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { byAgent, byUser, OutputLab } from '../output-store.fixture.js';

let lab: OutputLab;
beforeEach(async () => {
  lab = await OutputLab.open();
});
afterEach(() => lab.close());

const prepare = (agentId: string | null) => lab.store.clean(lab, { agentId, confirm: false });
const confirm = (agentId: string | null, token: string) => lab.store.clean(lab, { agentId, confirm: true, token });
const liveFiles = async () => (await lab.files()).filter((path) => !path.startsWith('deleted/'));

test('a group is emptied of exactly the files that the user was told of', async () => {
  const byA = { attribution: byAgent('a1') };
  for (const path of ['1.md', 'x/2.md']) await lab.write(path, path, byA);
  await lab.write('mine.md', '');
  const stale = await prepare('a1');
  await lab.write('1.md', 'edited');
  await expect(confirm('a1', stale.token)).rejects.toMatchObject({ code: 'OUTPUT_MATCH_CONFLICT' });
  await expect(confirm('a1', stale.token)).rejects.toMatchObject({ code: 'OUTPUT_MATCH_CONFLICT' });

  const { count, token } = await prepare('a1');
  expect(count).toBe(2); // an agent keeps its hand in a file that others have edited
  await lab.write('late.md', '', byA);
  await expect(confirm(null, token)).rejects.toThrow('Prepare Clean All again');
  expect(await confirm('a1', token)).toEqual({ count: 2, token, cleaned: true });
  await expect(confirm('a1', token)).rejects.toThrow('Prepare Clean All again');
  expect(await liveFiles()).toEqual(['late.md', 'mine.md']);
});

test('a deleted file moves with what is known of it, and its receipt stays', async () => {
  const written = await lab.write('a.md', '1', { requestId: 'k' });
  const request = { path: 'a.md', expectedSha256: written.sha256, confirm: true as const };
  await lab.write('a.md', '2');
  await expect(lab.store.delete(lab, request)).rejects.toThrow('Refresh its preview');
  await lab.write('a.md', '1');
  const archivePath = await lab.store.delete(lab, request);
  const { files, receipts } = await lab.manifest();
  expect(files['a.md']).toBeUndefined();
  expect(files[archivePath]).toMatchObject({ path: archivePath, sha256: written.sha256 });
  expect(receipts.k).toMatchObject({ result: written });
  expect(await lab.text(archivePath)).toBe('1');
});

test('files of agents that are gone are kept apart, but for those that a living one has written to', async () => {
  await lab.place('agents/gone/notes/found.md', '');
  await lab.place('agents/living/found.md', '');
  await lab.place('plans/daily/1/result.md', '');
  await lab.place('found.md', '');
  await lab.write('agents/gone/shared.md', '', { attribution: byAgent('living') });
  await lab.write('own.md', '', { attribution: byAgent('gone') });
  await lab.write('edited.md', '', { attribution: byAgent('gone') });
  await lab.place('edited.md', 'edited');
  await mkdir(join(lab.root, 'agents/gone/empty'));

  const agents = { liveAgentIds: new Set(['living']), retiredFolders: ['plans/daily'] };
  const moved = await lab.store.archiveRemoved(lab, agents);
  expect(moved.map(({ path }) => path).sort()).toEqual([
    'agents/gone/notes/found.md',
    'own.md',
    'plans/daily/1/result.md',
  ]);
  const [place] = `${moved[0]?.archivePath}`.match(/^removed\/[^/]+\//) ?? [];
  expect(await lab.files()).toEqual(
    [
      'agents/gone/shared.md',
      'agents/living/found.md',
      'edited.md',
      'found.md',
      ...moved.map(({ path }) => place + path),
    ].sort(),
  );
  await expect(stat(join(lab.root, 'agents/gone/empty'))).rejects.toThrow('ENOENT');
  await expect(stat(join(lab.root, 'plans/daily'))).rejects.toThrow('ENOENT');
  expect((await stat(join(lab.root, 'plans'))).isDirectory()).toBe(true);

  expect(await lab.store.archiveRemoved(lab, agents)).toEqual([]);
  const { count, token } = await prepare('__removed__');
  expect(count).toBe(3);
  await confirm('__removed__', token);
  expect((await lab.store.groups(lab, {})).agentIds).toEqual(['living', null]);
});

test('a copy goes to any place outside', async () => {
  await lab.write('a.md', 'copy');
  const at = (...names: string[]) => join(lab.workspace, ...names);
  await mkdir(at('mine'));
  await writeFile(at('mine', 'old.md'), 'old');
  await symlink(at('mine', 'old.md'), at('mine', 'link.md'));
  const save = (destination: string) => lab.store.saveAs(lab, 'a.md', destination);
  expect(await save(at('mine', 'new\\old.md'))).toBe(at('mine', 'new\\old.md'));
  expect(await readFile(at('mine', 'old.md'), 'utf8')).toBe('old');
  await save(at('mine', 'old.md'));
  expect(await readFile(at('mine', 'old.md'), 'utf8')).toBe('copy');
  await expect(save('old.md')).rejects.toThrow('absolute destination');
  await expect(save(join(lab.root, 'b.md'))).rejects.toThrow('outside the Output folder');
  await expect(save(at('mine', 'link.md'))).rejects.toMatchObject({ code: 'OUTPUT_PATH_INVALID' });
  await expect(save(at('nowhere', 'a.md'))).rejects.toMatchObject({
    code: 'OUTPUT_WRITE_FAILED',
    amend: { partialState: 'unknown' },
  });
});

test('accounts are told of a file, of what lies below a folder, and of files that were changed since', async () => {
  const [first, second] = [crypto.randomUUID(), crypto.randomUUID()];
  await lab.write('x/a.md', 'a', { attribution: byAgent('a1', first) });
  await lab.write('x-b.md', 'b', { attribution: byAgent('a1', second) });
  await lab.place('x/a.md', 'edited');
  const ids = async (sources: Promise<{ connectionId: string }[]>) =>
    (await sources).map(({ connectionId }) => connectionId);
  expect(await ids(lab.store.connectionSources(lab, 'x'))).toEqual([first]);
  expect(await ids(lab.store.connectionSources(lab, 'X/A.md'))).toEqual([first]); // on many disks it is the same file
  expect(await ids(lab.store.connectionSources(lab))).toEqual([first, second].sort());

  const ofFile = (...paths: string[]) => lab.store.connectionSourcesForFiles(paths, lab.workspace);
  expect(await ids(ofFile(join(lab.root, 'x/a.md')))).toEqual([first]);
  expect(await ids(ofFile(lab.root))).toHaveLength(2);
  const several = ['x-b.md', 'x/a.md', 'x/never.md'].map((path) => join(lab.root, path));
  expect(await ids(ofFile(...several, '/etc/hosts'))).toEqual([first, second].sort());
  expect(await ofFile(join(lab.workspace, 'else.md'))).toEqual([]);
  expect(await ofFile('/etc/hosts')).toEqual([]);
  await writeFile(join(lab.root, '.ruravo/manifest.json'), '{');
  await expect(ofFile(join(lab.root, 'x/a.md'))).rejects.toThrow('Restore .ruravo/manifest.json');
});

test('a source for a report is given as it was seen, and the report keeps its accounts', async () => {
  const { sha256, attribution } = await lab.write('a.md', 'a', { attribution: byAgent('a1', crypto.randomUUID()) });
  const source = await lab.store.reportSource(lab, 'a.md', sha256);
  expect(source).toEqual({ bytes: Buffer.from('a'), sha256, attribution });
  await lab.place('a.md', 'b');
  await expect(lab.store.reportSource(lab, 'a.md', sha256)).rejects.toThrow('Reopen the conversion dialog');
  const path = 'converted-reports/1/report.pdf';
  const options = { requestId: '1', attribution: byUser };
  const report = await lab.store.publishReport(lab, path, Buffer.from('%PDF'), options);
  expect(report).toMatchObject({ path, bytes: 4, diagnostics: { status: 'good', warnings: [] } });
});
