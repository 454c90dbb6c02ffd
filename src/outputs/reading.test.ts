import { symlink, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { OutputListSchema } from '../contracts/outputs/output-listing.js';
import { sha256 } from '../kernel/json.js';
import { byAgent, byUser, OutputLab } from './output-store.fixture.js';

let lab: OutputLab;
beforeEach(async () => {
  lab = await OutputLab.open();
});
afterEach(() => lab.close());

const paths = async (input: OutputListSchema) => (await lab.store.list(lab, input)).entries.map(({ path }) => path);
const unknown = 'Unknown or mismatched output cursor.';

test('a folder that does not exist yet is empty', async () => {
  expect(await lab.store.list(lab, {})).toEqual({ directory: '', entries: [], nextCursor: null, complete: true });
  expect(await lab.store.list(lab, { directory: 'x', flat: true })).toMatchObject({ entries: [] });
  expect(await lab.store.groups(lab, {})).toEqual({ agentIds: [null], nextCursor: null, complete: true });
  await expect(lab.store.read(lab, { path: 'a.md' })).rejects.toMatchObject({ code: 'OUTPUT_NOT_FOUND' });
  await expect(lab.store.list(lab, { directory: 'x' })).rejects.toMatchObject({ code: 'OUTPUT_NOT_FOUND' });
});

test('files belong to an agent as long as they are what it published', async () => {
  await lab.write('x/b.md', 'b', { attribution: byAgent('b2') });
  await lab.write('x/a.md', 'a', { attribution: byAgent('a1') });
  await lab.write('x/a.md', 'a', { attribution: byAgent('b2'), mode: 'append' });
  await lab.write('user.md', 'u');
  await lab.place('found.md', 'f');
  await lab.place('removed/1/agents/c3/old.md', 'r');
  await lab.place('x/deleted/old.md', 'd');
  await lab.place('a:b/odd.md', 'o');
  await symlink(lab.workspace, join(lab.root, 'link'));
  await utimes(join(lab.root, 'found.md'), 0, 0);

  expect((await lab.store.groups(lab, {})).agentIds).toEqual(['b2', 'a1', '__removed__', null]);
  expect((await lab.store.groups(lab, {}, new Set(['a1']))).agentIds).toEqual(['a1', '__removed__', null]);
  expect(await paths({ flat: true, agentId: 'a1' })).toEqual(['x/a.md']);
  expect(await paths({ flat: true, agentId: null })).toEqual(['user.md', 'found.md']);
  expect(await paths({ flat: true, directory: 'removed' })).toEqual(['removed/1/agents/c3/old.md']);
  expect(await paths({ directory: 'x' })).toEqual(['x/a.md', 'x/b.md']);
  expect(await paths({ directory: 'x', agentId: 'a1' })).toEqual([]); // the last one to write was another
  expect(await paths({ agentId: 'b2' })).toEqual(['x']);
  expect(await paths({ agentId: null })).toEqual(['a:b', 'found.md', 'user.md', 'x']);

  await lab.place('x/a.md', 'A?');
  expect((await lab.store.groups(lab, {})).agentIds).toEqual(['b2', '__removed__', null]);
  expect(await lab.store.read(lab, { path: 'x/a.md' })).toMatchObject({ attribution: null, revision: null });
});

test('later pages show what the first one found, until files are moved', async () => {
  for (let index = 0; index < 25; index++) await lab.place(`${index + 10}.md`, 'x'.repeat(1_500));
  const first = await lab.store.list(lab, {});
  const cursor = `${first.nextCursor}`;
  await lab.place('0.md', '');
  const second = await lab.store.list(lab, { cursor });
  const third = await lab.store.list(lab, { cursor: `${second.nextCursor}` });
  expect([first, second, third].map(({ entries }) => entries.length)).toEqual([10, 10, 5]);
  expect(third).toMatchObject({ nextCursor: null, complete: true });
  for (const other of [{ agentId: null }, { flat: true }, { directory: 'x' }]) {
    await expect(lab.store.list(lab, { cursor, ...other })).rejects.toThrow(unknown);
  }
  await expect(lab.store.groups(lab, { cursor })).rejects.toThrow(unknown);

  const read = await lab.store.read(lab, { path: '10.md' });
  const shown = await lab.store.preview(lab, { path: '10.md', offset: 0 });
  expect(await lab.store.list(lab, { cursor })).toEqual(second);
  await lab.store.delete(lab, { path: '11.md', expectedSha256: sha256('x'.repeat(1_500)), confirm: true });
  await expect(lab.store.list(lab, { cursor })).rejects.toThrow(unknown);
  await expect(lab.store.read(lab, { path: '10.md', cursor: `${read.nextCursor}` })).rejects.toThrow(unknown);
  await expect(lab.store.preview(lab, { ...shown, offset: 0 })).rejects.toThrow('Preview expired');
});

test('a text reads in pages that split no character', async () => {
  const text = `\ufeff${'x'.repeat(698)}😀${'y'.repeat(800)}`;
  const { sha256: digest, revision } = await lab.write('a.md', text);
  let [read, cursor]: [string[], string | null | undefined] = [[], undefined];
  while (cursor !== null) {
    const page = await lab.store.read(lab, { path: 'a.md', ...(cursor && { cursor }) });
    expect(page).toMatchObject({ sha256: digest, revision, totalBytes: Buffer.byteLength(text), attribution: byUser });
    read = [...read, page.text];
    cursor = page.nextCursor;
    await lab.write('a.md', 'changed');
  }
  expect(read.map(({ length }) => length)).toEqual([699, 700, 102]);
  expect(read.join('')).toBe(text);
});

test('a preview gives any part of one version', async () => {
  const bytes = Buffer.from(Array.from({ length: 5_000 }, (_, index) => index % 251));
  await lab.place('a.PNG', bytes);
  const first = await lab.store.preview(lab, { path: 'a.PNG', offset: 0 });
  expect(first).toMatchObject({ mime: 'image/png', totalBytes: 5_000, nextOffset: 4_096, complete: false });
  await lab.place('a.PNG', '');
  const at = (offset: number) => lab.store.preview(lab, { path: 'a.PNG', cursor: first.cursor, offset });
  const last = await at(4_096);
  expect(Buffer.concat([first, last].map(({ base64 }) => Buffer.from(base64, 'base64'))).equals(bytes)).toBe(true);
  expect(last).toMatchObject({ cursor: first.cursor, nextOffset: null, complete: true });
  expect(await at(5_000)).toMatchObject({ base64: '', complete: true });
  await expect(at(5_001)).rejects.toThrow('exceeds file size');
  await expect(lab.store.preview(lab, { path: 'a.PNG', offset: 1 })).rejects.toThrow('offset zero');
  await expect(lab.store.preview(lab, { path: 'a.pdf', offset: 0 })).rejects.toThrow('not supported');
  for (let index = 0; index < 8; index++) await lab.store.preview(lab, { path: 'a.PNG', offset: 0 });
  await expect(at(0)).rejects.toThrow('Preview expired');
});

test('a preview names the accounts that a file draws on, also when somebody has changed it since', async () => {
  const connectionSources = [{ connectionId: crypto.randomUUID(), capabilities: ['mail.read'] }];
  await lab.write('a.md', 'mail', { attribution: { ...byAgent('a1'), connectionSources } });
  await lab.write('b.md', 'own', { attribution: byAgent('a1') });
  const attributionOf = async (path: string) => (await lab.store.preview(lab, { path, offset: 0 })).attribution;
  expect(await attributionOf('a.md')).toMatchObject({ agentId: 'a1', connectionSources });
  for (const path of ['a.md', 'b.md']) await lab.place(path, 'changed');
  expect(await attributionOf('a.md')).toEqual({ source: 'user', agentId: null, executionId: null, connectionSources });
  expect(await attributionOf('b.md')).toBe(null);
});
