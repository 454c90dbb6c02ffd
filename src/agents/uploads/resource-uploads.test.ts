import { copyFile, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { UploadBeginSchema } from '../../contracts/agents/uploads.js';
import { sha256 } from '../../kernel/json.js';
import type { AgentStore } from '../store/agent-store.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { ResourceUploads } from './resource-uploads.js';

const OLD = 'Write briefly.';
const NEW = 'Schreibe kurz — 寫得簡短 🙂';

let agents: AgentStore;
let agent: AgentRecordSchema;
let uploads: ResourceUploads;
beforeEach(async () => {
  ({ agents } = await openTestWorkspace());
  agent = await agents.create({ name: 'Writer', instructions: OLD }, 'writer');
  uploads = new ResourceUploads(agents);
});

const announced = (changes: Partial<UploadBeginSchema> = {}): UploadBeginSchema => ({
  agentId: agent.id,
  path: 'AGENTS.md',
  expectedRevision: agent.revision,
  expectedHash: sha256(OLD),
  totalBytes: Buffer.byteLength(NEW),
  sha256: sha256(NEW),
  ...changes,
});
const instructions = () => readFile(join(agent.directory, 'AGENTS.md'), 'utf8');
const recordPath = (uploadId: string) => join(agent.directory, '.ruravo', 'uploads', `${uploadId}.json`);

/** An upload that is complete but for its commit. */
async function uploaded(changes?: Partial<UploadBeginSchema>) {
  const { uploadId } = await uploads.begin(announced(changes));
  const selected = { agentId: agent.id, uploadId };
  await uploads.chunk({ ...selected, offset: 0, content: NEW });
  return selected;
}

/** What a killed process leaves when it was about to replace the target, or had just done so. */
async function interrupted(hasReplaced: boolean) {
  const selected = await uploaded();
  const path = recordPath(selected.uploadId);
  const record = JSON.parse(await readFile(path, 'utf8'));
  await writeFile(path, JSON.stringify({ ...record, state: 'committing' }));
  if (hasReplaced) await writeFile(join(agent.directory, 'AGENTS.md'), NEW);
  return selected;
}

const changeAgent = () => agents.update({ agentId: agent.id, expectedRevision: 1, patch: { purpose: 'New' } });

test('every step can be repeated, and the target changes only at the end, as a whole', async () => {
  const { uploadId, ...begun } = await uploads.begin(announced());
  expect(begun).toEqual({ state: 'staging', receivedBytes: 0 });
  const selected = { agentId: agent.id, uploadId };
  const half = Buffer.byteLength(NEW.slice(0, 18));
  const send = (offset: number, content: string) => uploads.chunk({ ...selected, offset, content });
  expect(await send(0, NEW.slice(0, 18))).toMatchObject({ receivedBytes: half });
  expect(await send(0, NEW.slice(0, 5))).toMatchObject({ receivedBytes: half });
  await expect(send(0, NEW)).rejects.toThrow('Chunk offset does not match receivedBytes.');
  await expect(send(18, NEW.slice(18))).rejects.toThrow('Chunk offset does not match receivedBytes.');
  await expect(send(half, `${NEW.slice(18)}.`)).rejects.toThrow('Chunk exceeds declared totalBytes.');
  await expect(uploads.commit(selected)).rejects.toThrow('Upload is incomplete or its digest does not match.');
  expect(await send(half, NEW.slice(18))).toMatchObject({ receivedBytes: Buffer.byteLength(NEW) });
  expect(await instructions()).toBe(OLD);

  const saved = { path: 'AGENTS.md', sha256: sha256(NEW), totalBytes: Buffer.byteLength(NEW) };
  expect(await uploads.commit(selected)).toEqual(saved);
  expect(await instructions()).toBe(NEW);
  await writeFile(join(agent.directory, 'AGENTS.md'), 'Edited since.');
  expect(await uploads.commit(selected)).toEqual(saved);
  expect(await instructions()).toBe('Edited since.');
  await expect(uploads.discard(selected)).rejects.toThrow('Only uncommitted staging uploads can be discarded.');
  await expect(send(0, NEW)).rejects.toThrow('Upload is no longer staging.');
});

test('a model, which cannot compute size and digest, leaves them out', async () => {
  const selected = await uploaded({ totalBytes: undefined, sha256: undefined });
  const found = { sha256: sha256(NEW), totalBytes: Buffer.byteLength(NEW) };
  expect(await uploads.commit(selected)).toMatchObject(found);
  expect(await instructions()).toBe(NEW);
  expect(JSON.parse(await readFile(recordPath(selected.uploadId), 'utf8'))).toMatchObject(found); // earlier versions need it
});

test('a new file may be empty, and stands in folders of its own', async () => {
  const empty = { path: 'skills/a/notes.md', expectedHash: null, totalBytes: 0, sha256: sha256('') };
  const { uploadId } = await uploads.begin(announced(empty));
  await uploads.commit({ agentId: agent.id, uploadId });
  expect(await readFile(join(agent.directory, 'skills/a/notes.md'), 'utf8')).toBe('');
});

test.each([
  ['the file', () => writeFile(join(agent.directory, 'AGENTS.md'), 'Mine.'), 'Resource changed while uploading'],
  ['the agent', changeAgent, 'Agent configuration changed during upload.'],
])('%s that has changed meanwhile stays as it is', async (_, change, told) => {
  const selected = await uploaded();
  await change();
  const before = await instructions();
  await expect(uploads.commit(selected)).rejects.toThrow(told);
  expect(await instructions()).toBe(before);
  await uploads.discard(selected);
  await expect(uploads.commit(selected)).rejects.toThrow('Upload not found or expired.');
});

test.each([
  ['before it replaced the file', false, false],
  ['after it replaced the file', true, false],
  ['after it replaced the file, and the agent has changed since', true, true],
])('a commit that was interrupted %s is finished by repeating it', async (_, hasReplaced, hasChanged) => {
  const selected = await interrupted(hasReplaced);
  if (hasChanged) await changeAgent();
  if (hasReplaced) {
    await expect(uploads.discard(selected)).rejects.toThrow('Only uncommitted staging uploads can be discarded.');
  }
  expect(await uploads.commit(selected)).toMatchObject({ path: 'AGENTS.md' });
  expect(await instructions()).toBe(NEW);
  expect(JSON.parse(await readFile(recordPath(selected.uploadId), 'utf8')).state).toBe('committed');
});

test('a commit that can no longer be finished can be dropped', async () => {
  const selected = await interrupted(false);
  await changeAgent();
  await expect(uploads.commit(selected)).rejects.toThrow('Agent configuration changed during upload.');
  expect(await uploads.discard(selected)).toMatchObject({ discarded: true });
  expect(await instructions()).toBe(OLD);
});

test('32 uploads have room, until they are a day old; a half-written one takes none', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const committing = await interrupted(false);
  const { uploadId: first } = await uploads.begin(announced());
  for (let count = 2; count < 32; count++) await copyFile(recordPath(first), recordPath(crypto.randomUUID()));
  await writeFile(recordPath('').replace('.json', `.stage-${crypto.randomUUID()}`), 'half');
  const begin = () => uploads.begin(announced());
  await expect(begin()).rejects.toThrow('At most 32 resource uploads per Agent');
  vi.advanceTimersByTime(86_400_000);
  await expect(begin()).rejects.toThrow('At most 32');
  vi.advanceTimersByTime(1);
  const { uploadId } = await begin();
  const left = (await readdir(join(agent.directory, '.ruravo', 'uploads'))).sort();
  expect(left).toEqual([`${committing.uploadId}.json`, `${uploadId}.json`].sort());
});

test('of 32 uploads the oldest finished one makes room', async () => {
  const finished = await uploaded();
  await uploads.commit(finished);
  const { expectedHash: _, ...next } = announced();
  const more = () => uploads.begin({ ...next, expectedHash: sha256(NEW) });
  for (let count = 1; count < 32; count++) await more();
  expect(await uploads.commit(finished)).toMatchObject({ path: 'AGENTS.md' });
  await more();
  await expect(uploads.commit(finished)).rejects.toThrow('Upload not found or expired.');
  await expect(more()).rejects.toThrow('At most 32 resource uploads per Agent');
});

test('only files of the user can be replaced', async () => {
  const forAssistant = uploads.begin(announced({ agentId: 'dar-idovad', expectedHash: null }));
  await expect(forAssistant).rejects.toMatchObject({ code: 'AGENT_PROTECTED' });
  await expect(uploads.begin(announced({ expectedHash: sha256(NEW) }))).rejects.toThrow('Resource changed.');
  await expect(uploads.begin(announced({ expectedRevision: 2 }))).rejects.toMatchObject({ code: 'AGENT_CONFLICT' });
});
