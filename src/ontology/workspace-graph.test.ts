import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { OntologyObserveInputSchema, OntologyUpsertInputSchema } from '../contracts/ontology/ontology-inputs.js';
import { Database } from '../kernel/database/database.js';
import { WorkspaceGraph } from './workspace-graph.js';

const root = mkdtempSync(join(tmpdir(), 'ontology-'));
afterAll(() => rmSync(root, { recursive: true, force: true }));

let workspace: string;
let graph: WorkspaceGraph;
const kivo = { enabled: false, choose: vi.fn(async () => null) };
const file = () => join(workspace, '.ruravo', 'ontology.sqlite');
beforeEach(() => {
  workspace = mkdtempSync(join(root, 'x'));
  graph = new WorkspaceGraph(() => workspace, kivo);
});
afterEach(() => graph.close());

const add = (id: string) => {
  const input = OntologyUpsertInputSchema.parse({ entities: [{ id, kind: 'device', name: id }] });
  return graph.invoke('ontology.upsert', input);
};
const find = async (id: string) => (await graph.invoke('ontology.resolve', { id })).resolved;

const openFilesIn = (folder: string) =>
  readdirSync('/proc/self/fd').filter((fd) => {
    try {
      return readlinkSync(`/proc/self/fd/${fd}`).startsWith(folder);
    } catch {
      return false; // it has been closed meanwhile
    }
  });

test('requests keep to the workspace in which they began, and one file is open at a time', async () => {
  const first = workspace;
  const second = mkdtempSync(join(root, 'x'));
  const all = Array.from({ length: 30 }, (_, n) => {
    workspace = n >= 10 && n < 20 ? second : first;
    return add(`device:${n}`);
  });
  await Promise.all(all);
  workspace = first;
  expect([await find('device:9'), await find('device:10'), await find('device:20')]).toEqual([true, false, true]);
  if (process.platform === 'linux') await expect.poll(() => openFilesIn(second)).toEqual([]);
});

test('of thirty equal reports at once, one is recorded', async () => {
  await add('device:1');
  const event = OntologyObserveInputSchema.parse({
    ...{ entityId: 'device:1', sourceEventId: '1', eventType: 'e', summary: 's', provenance: { source: 's' } },
  });
  const reports = await Promise.all(Array.from({ length: 30 }, () => graph.invoke('ontology.observe', event)));
  expect(new Set(reports.map(({ observation }) => JSON.stringify(observation))).size).toBe(1);
});

test('what looks on from the side creates no file', async () => {
  expect(await graph.exists()).toBe(false);
  expect(readdirSync(workspace)).toEqual([]);
  await graph.route('Make one', 'create-agent', false);
  expect(await graph.exists()).toBe(true);
});

test('says what is wrong with its file, and goes on when that is mended', async () => {
  mkdirSync(join(workspace, '.ruravo'));
  symlinkSync(join(root, 'elsewhere'), file());
  await expect(add('device:1')).rejects.toMatchObject({
    code: 'INVALID_REQUEST',
    detail: 'Ontology database path must not be a symbolic link.',
  });
  expect(existsSync(join(root, 'elsewhere'))).toBe(false);
  rmSync(file());
  await add('device:1');

  const other = new Database(file());
  let wasAnswered = 0;
  other.transaction(() => {}); // it can be written to
  other.script('BEGIN EXCLUSIVE');
  const waiting = expect(find('device:1')).rejects.toMatchObject({
    code: 'INTERNAL_ERROR',
    detail: expect.stringContaining('is in use by another program'),
  });
  const clock = setInterval(() => wasAnswered++, 10);
  await waiting;
  clearInterval(clock);
  expect(wasAnswered).toBeGreaterThan(100); // nobody else has waited
  other.close();
  expect(await find('device:1')).toBe(true);

  renameSync(file(), `${file()}.old`);
  writeFileSync(file(), 'Dear diary'.repeat(500));
  await expect(find('device:1')).rejects.toMatchObject({ detail: expect.stringContaining('is not a database') });
});

test('a task without a match goes to the chooser, never with account data', async () => {
  await add('device:1');
  const asked = { enabled: true, choose: vi.fn(async () => ({ choice: 'device:1', confidence: 0.8 })) };
  const chosen = new WorkspaceGraph(() => workspace, asked);
  const route = await chosen.route('The pump is broken', 'writer', false);
  expect(route).toMatchObject({ source: 'kivo', injectedContext: expect.stringContaining('(confidence=0.80)') });
  expect(await chosen.route('The pump is broken', 'writer', true)).toMatchObject({ reason: 'unavailable' });
  expect(asked.choose).toHaveBeenCalledTimes(1);
  asked.choose.mockRejectedValue(new Error('lost'));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await chosen.route('The pump is broken', 'writer', false)).toMatchObject({ reason: 'no-decision' });
  await chosen.close();
});
