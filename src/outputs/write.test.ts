import { mkdir, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { sha256 } from '../kernel/json.js';
import { byAgent, byUser, OutputLab } from './output-store.fixture.js';
import { OutputStore } from './output-store.js';

let lab: OutputLab;
beforeEach(async () => {
  lab = await OutputLab.open();
});
afterEach(() => lab.close());

const account = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`;

test('a new version keeps the old one, with what was known of both', async () => {
  const first = await lab.write('notes/a.md', 'eins', { attribution: byAgent('a1', account(1)) });
  expect(first).toMatchObject({ archivePath: null, bytes: 4, sha256: sha256('eins'), contributors: ['a1'] });
  const second = await lab.write('notes/a.md', 'zwei');
  const third = await lab.write('notes/a.md', '!', { mode: 'append', attribution: byAgent('b2', account(2)) });
  expect(await lab.text('notes/a.md')).toBe('zwei!');
  expect(await lab.text(`${second.archivePath}`)).toBe('eins');
  expect(second.archivePath).toBe(`deleted/${second.revision}/notes/a.md`);
  expect(second.attribution).toEqual({ ...byUser, connectionSources: first.attribution.connectionSources });
  expect(third).toMatchObject({ contributors: ['a1', 'b2'], attribution: byAgent('b2', account(1), account(2)) });

  const { files } = await lab.manifest();
  expect(Object.entries(files)).toEqual([
    ['notes/a.md', third],
    [second.archivePath, first],
    [third.archivePath, second],
  ]);
  expect((await stat(join(lab.root, 'notes/a.md'))).mode & 0o777).toBe(0o600);
});

test.each<[string, string, Parameters<OutputLab['write']>[2], string, string]>([
  ['append', 'aaa', { mode: 'append' }, 'X', 'aaaX'],
  ['prepend', 'aaa', { mode: 'prepend' }, 'X', 'Xaaa'],
  ['edit one of overlapping matches', 'aaa', { mode: 'edit', find: 'aa' }, 'X', 'Xa'],
  ['edit three matches literally', 'a.a.a', { mode: 'edit', find: 'a', expectedMatches: 3 }, '$&', '$&.$&.$&'],
  ['keep a byte-order mark', '\ufeffa', { mode: 'append' }, 'b', '\ufeffab'],
])('can %s', async (_, before, request, content, after) => {
  await lab.place('a.md', before);
  expect(await lab.write('a.md', content, request)).toMatchObject({ sha256: sha256(after) });
  expect(await lab.text('a.md')).toBe(after);
});

test('a new file has a name that every system can open, and others stay in use', async () => {
  await lab.place('What is new?.md', 'eins');
  expect(await lab.write('What is new?.md', 'zwei')).toMatchObject({ sha256: sha256('zwei') });
  const nextActions = expect.arrayContaining([{ type: 'human', value: expect.stringContaining('"aux.md"') }]);
  await expect(lab.write('notes/aux.md', 'eins')).rejects.toMatchObject({
    code: 'OUTPUT_PATH_INVALID',
    amend: { nextActions },
  });
});

test('a repeated request gets the first result, whatever has happened since; another with its key is refused', async () => {
  const heard: OutputWriteResultSchema[] = [];
  lab.store.subscribe(() => {
    throw new Error('gone');
  });
  lab.store.subscribe((output) => heard.push(output));
  const request = { requestId: 'k', attribution: byAgent('a1', account(1)) };
  const first = await lab.write('a.md', '1', request);
  await lab.write('a.md', '2');
  expect(heard).toHaveLength(2);
  lab.reopened();
  // While a run goes on it sees more accounts.
  const repeated = { ...request, attribution: byAgent('a1', account(1), account(2)) };
  expect(await lab.write('a.md', '1', repeated)).toEqual(first);
  expect(await lab.text('a.md')).toBe('2');
  for (const other of [
    { ...request, mode: 'append' as const },
    { ...request, attribution: byAgent('b2') },
  ]) {
    await expect(lab.write('a.md', '1', other)).rejects.toThrow('already belongs to different content');
  }
});

test('a write without a key is known by the file that stands there, and takes none of the room for keys', async () => {
  const first = await lab.keep('run/result.md', 'done');
  lab.reopened();
  expect(await lab.keep('run/result.md', 'done')).toEqual(first);
  const second = await lab.keep('run/result.md', 'failed');
  expect(await lab.text(`${second.archivePath}`)).toBe('done');
  await lab.place('run/result.md', 'by hand');
  expect(await lab.keep('run/result.md', 'failed')).not.toEqual(second);
  expect(await lab.text('run/result.md')).toBe('failed');
  expect((await lab.manifest()).receipts).toEqual({});
});

test('a file is changed at the path that was told of it, and "output/" names the folder that is meant anyway', async () => {
  const own = { agentId: 'a1', attribution: byAgent('a1') };
  const { path } = await lab.write('plan.md', '1', own);
  expect(path).toBe('agents/a1/plan.md');
  for (const named of [path, `output/${path}`, 'output/plan.md']) {
    expect(await lab.write(named, named, own)).toMatchObject({ path });
    expect(await lab.text(path)).toBe(named);
  }
  expect(await lab.write('output/a.md', '')).toMatchObject({ path: 'a.md' });
  expect(await lab.write('agents/b2/plan.md', '', own)).toMatchObject({ path: 'agents/a1/agents/b2/plan.md' });
  await lab.place('output/old.md', '');
  expect(await lab.write('output/old.md', 'new')).toMatchObject({ path: 'output/old.md' });
});

test.each([
  ['page.PDF', '# Page', 'Save Markdown or HTML'],
  ['a.png', 'a cat', 'SVG'],
  ['prices.xls', 'A,B', 'CSV'],
  ['page.pdf', '%PDF-1.4 …', undefined],
  ['letter.doc', '{\\rtf1 Dear}', undefined],
])('a text saved as %s has to be one that opens', async (path, text, advice) => {
  const writing = lab.write(path, text);
  if (advice)
    await expect(writing).rejects.toMatchObject({ code: 'INVALID_REQUEST', message: expect.stringContaining(advice) });
  else expect(await writing).toMatchObject({ path });
});

const refusals: [string, () => Promise<unknown>, code: string, detail: string][] = [
  ['a place for removed agents', () => lab.write('Removed/a.md', ''), 'OUTPUT_PATH_INVALID', 'Use a relative path'],
  ['a way over a link', () => lab.write('link/a.md', ''), 'OUTPUT_PATH_INVALID', 'Use a relative path'],
  [
    'too long a way to the agent',
    () => lab.write('a'.repeat(235), '', { agentId: 'a1' }),
    'OUTPUT_PATH_INVALID',
    'Use',
  ],
  ['text for an Office file', () => lab.write('a.XLSX', ''), 'INVALID_REQUEST', 'Office files require artifact input'],
  ['a change of nothing', () => lab.write('new.md', '', { mode: 'append' }), 'OUTPUT_NOT_FOUND', 'require an existing'],
  [
    'a surprising match',
    () => lab.write('a.md', '', { mode: 'edit', find: 'a' }),
    'OUTPUT_MATCH_CONFLICT',
    '1 literal matches, found 3',
  ],
  ['text over a picture', () => lab.write('a.png', ''), 'OUTPUT_WRITE_FAILED', 'not valid UTF-8 text'],
  ['text over a large file', () => lab.write('large.md', ''), 'OUTPUT_WRITE_FAILED', 'up to 1 MiB'],
  ['growth over 1 MiB', () => lab.write('full.md', 'x', { mode: 'append' }), 'OUTPUT_WRITE_FAILED', 'exceed 1 MiB'],
  ['no report', () => lab.write('a.ui.json', '{}'), 'INVALID_REQUEST', 'Invalid interactive report'],
  ['a folder', () => lab.write('folder', ''), 'OUTPUT_WRITE_FAILED', 'Only UTF-8 text files'],
];
test.each(refusals)('refuses %s and changes nothing', async (_, write, code, detail) => {
  await lab.place('a.md', 'aaa');
  await lab.place('a.png', Buffer.from([0x89, 0x50]));
  await lab.place('large.md', 'x'.repeat(2 ** 20 + 1));
  await lab.place('full.md', 'x'.repeat(2 ** 20));
  await mkdir(join(lab.root, 'folder'));
  await symlink(lab.workspace, join(lab.root, 'link'));
  const before = await lab.files();
  await expect(write()).rejects.toMatchObject({ code, message: expect.stringContaining(detail) });
  expect(await lab.files()).toEqual(before);
});

test('a request that stops at any moment before the file is in place leaves nothing, not even its key', async () => {
  await lab.write('a.md', 'old');
  for (let asked = 0; ; asked++) {
    const files = await lab.files();
    let left = asked;
    const write = lab.write('a.md', 'new', { requestId: 'k', isCancelled: () => left-- === 0 });
    const stopped = await write.then(
      () => false,
      ({ message }) => message,
    );
    if (stopped === false) return expect(asked).toBe(3);
    expect(stopped).toBe('Execution stopped before output publication.');
    expect([await lab.text('a.md'), await lab.files()]).toEqual(['old', files]);
  }
});

test('a hundred appends at once are all there, in their order', async () => {
  await lab.write('log.md', '');
  const lines = Array.from({ length: 100 }, (_, index) => `${index}\n`);
  await Promise.all(lines.map((line) => lab.write('log.md', line, { mode: 'append' })));
  expect(await lab.text('log.md')).toBe(lines.join(''));
  expect(Object.keys((await lab.manifest()).receipts)).toHaveLength(101);
});

test('Office files are made from their description, once for each request', async () => {
  const options = { requestId: 'k', attribution: byUser };
  const request = {
    path: 'plan.docx',
    agentId: 'a1',
    artifact: { format: 'docx' as const, title: 'Plan', blocks: [{ type: 'paragraph' as const, text: 'First' }] },
  };
  const first = await lab.store.publish(lab, request, options);
  expect(first).toMatchObject({
    path: 'agents/a1/plan.docx',
    sha256: sha256('PK Plan'),
    diagnostics: { status: 'good' },
  });
  expect(await lab.store.publish(lab, request, options)).toEqual(first);
  const other = { ...request, artifact: { ...request.artifact, title: 'Other' } };
  await expect(lab.store.publish(lab, other, options)).rejects.toMatchObject({ code: 'INVALID_REQUEST' });
  await lab.place('agents/a1/plan.docx', Buffer.alloc(10 * 2 ** 20 + 1));
  await expect(lab.store.publish(lab, request, { ...options, requestId: 'l' })).rejects.toThrow(
    'regular file up to 10 MiB',
  );
});

test('a file that somebody puts there while a document is made is kept', async () => {
  const store = new OutputStore(lab.workspace, async () => {
    await lab.place('plan.docx', 'mine');
    return Buffer.from('PK');
  });
  const artifact = { format: 'docx' as const, title: 'Plan', blocks: [{ type: 'paragraph' as const, text: 'First' }] };
  const { archivePath } = await store.publish(lab, { path: 'plan.docx', artifact }, { attribution: byUser });
  expect(await lab.text(`${archivePath}`)).toBe('mine');
});

const report = (title: string, label = 'Sales') =>
  JSON.stringify({
    schemaVersion: 1,
    title,
    source: { label, reference: 'q3', sample: false },
    spec: { root: 'text', elements: { text: { type: 'Text', props: { text: title }, children: [] } } },
  });

test('reports grow by parts of the same source', async () => {
  await lab.write('q3.ui.json', report('Q3'));
  await lab.write('q3.ui.json', report('More'), { mode: 'append' });
  expect(Object.keys(JSON.parse(await lab.text('q3.ui.json')).spec.elements)).toHaveLength(3);
  await expect(lab.write('q3.ui.json', report('More', 'Costs'), { mode: 'append' })).rejects.toMatchObject({
    code: 'INVALID_REQUEST',
    message: expect.stringContaining('same task source'),
  });
});

test('a damaged manifest is left alone, and only changes wait for it', async () => {
  await lab.write('a.md', '1');
  const good = await lab.text('.ruravo/manifest.json');
  const place = join(lab.root, '.ruravo', 'manifest.json');
  await writeFile(place, good.slice(0, -1));
  await expect(lab.write('b.md', '1')).rejects.toThrow('Restore .ruravo/manifest.json');
  expect(await lab.text('.ruravo/manifest.json')).toBe(good.slice(0, -1));
  expect(await lab.store.read(lab, { path: 'a.md' })).toMatchObject({ text: '1', attribution: null });
  expect((await lab.store.list(lab, { flat: true })).entries).toMatchObject([{ path: 'a.md' }]);
  await writeFile(place, good);
  expect(await lab.write('b.md', '1')).toMatchObject({ path: 'b.md' });
});

test('of accounts that outgrow a reply it names some, and the manifest all', async () => {
  const connectionSources = Array.from({ length: 60 }, () => ({
    connectionId: crypto.randomUUID(),
    capabilities: Array.from({ length: 10 }, (_, index) => `${index}`.padStart(60, 'c')),
  }));
  const told = await lab.write('a.md', '1', { attribution: { ...byUser, connectionSources } });
  expect(told.attribution.connectionSources?.length).toBeGreaterThan(0);
  expect(await lab.store.connectionSources(lab, 'a.md')).toHaveLength(60);
  expect((await lab.store.read(lab, { path: 'a.md' })).attribution).toEqual(told.attribution);
  const { entries } = await lab.store.list(lab, { flat: true });
  expect(entries).toEqual([expect.not.objectContaining({ attribution: expect.anything() })]);
});

test('one run makes 300 files at most, and goes on with those that it has', async () => {
  const attribution = byAgent('a1');
  const known = await lab.write('0.md', '', { attribution });
  const files = Object.fromEntries(Array.from({ length: 300 }, (_, index) => [`${index}.md`, known]));
  await lab.place('.ruravo/manifest.json', JSON.stringify({ files, receipts: {} }));
  await expect(lab.write('300.md', '', { attribution })).rejects.toThrow('This run has published 300 files');
  await lab.write('0.md', 'more', { attribution });
  await lab.write('300.md', '', { attribution: byAgent('b2') });
});
