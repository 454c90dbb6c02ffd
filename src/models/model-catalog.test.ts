import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DeredUrezuvo } from '@ulmira/pi-runtime';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeModelsFile } from '../../tests/kit/scripted-provider-models.js';
import { ModelCatalog } from './model-catalog.js';

let folder: string;
let catalog: ModelCatalog;
const credentials: Record<string, string> = {};
const offer = (...ids: string[]) =>
  writeModelsFile(
    folder,
    'https://models.test/v1/',
    ids.map((id) => ({ id })),
  );

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'model-catalog-'));
  const [authPath, modelsPath, modelsStorePath] = ['auth.json', 'models.json', 'models-store.json'].map((name) =>
    join(folder, name),
  ) as [string, string, string];
  vi.stubEnv('OPENAI_API_KEY', '');
  catalog = new ModelCatalog({ authPath, modelsPath, modelsStorePath }, credentials);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

test('lists what matches in pages, and a cursor goes on only with the list it was given for', async () => {
  const ids = Array.from(
    { length: 45 },
    (_, index) => `Lab/${index % 2 ? 'b' : 'B'}-${String(index).padStart(2, '0')}`,
  );
  await offer(...ids);
  const request = { provider: 'openai', query: ' LAB/ ' } as const;
  const first = await catalog.page(request);
  const sorted = ids.sort((left, right) => (left < right ? -1 : 1));
  expect(first).toEqual({
    provider: 'openai',
    models: sorted.slice(0, 20),
    nextCursor: expect.any(String),
    complete: false,
    total: 45,
  });
  const cursor = first?.nextCursor ?? '';
  expect((await catalog.page(request))?.nextCursor).toBe(cursor);
  expect(await catalog.page({ ...request, cursor, limit: 25 })).toEqual({
    provider: 'openai',
    models: sorted.slice(20),
    nextCursor: null,
    complete: true,
    total: 45,
  });

  const refusal = { code: 'INVALID_REQUEST', fields: ['cursor'] };
  await expect(catalog.page({ ...request, cursor, query: 'lab' })).rejects.toMatchObject(refusal);
  await expect(catalog.page({ ...request, cursor, provider: 'xai' })).rejects.toMatchObject(refusal);
  catalog.invalidate();
  await expect(catalog.page({ ...request, cursor })).rejects.toMatchObject(refusal);
  expect(await catalog.page({ provider: 'openai', query: 'no such model' })).toMatchObject({ models: [], total: 0 });
});

test('an unreadable catalogue knows nothing, which is not the same as an unknown model', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  await writeFile(join(folder, 'models.json'), '{"providers": ');
  expect([await catalog.has('openai', 'lab'), await catalog.page({ provider: 'openai' })]).toEqual([null, null]);
  expect(errors).toHaveBeenCalledOnce();
  await offer('lab');
  expect(await catalog.has('openai', 'lab')).toBeNull();
  catalog.invalidate();
  expect([await catalog.has('openai', 'lab'), await catalog.has('openai', 'la')]).toEqual([true, false]);
});

test('a list that changed while it was read is read again', async () => {
  const create = DeredUrezuvo.create.bind(DeredUrezuvo);
  vi.spyOn(DeredUrezuvo, 'create').mockImplementationOnce(async (options) => {
    const early = await create(options);
    await offer('late');
    catalog.invalidate();
    return early;
  });
  expect(await catalog.has('openai', 'late')).toBe(true);
});

test('tells where requests go only for a model with a key and a fixed HTTPS address', async () => {
  await offer('lab');
  expect(await catalog.destination('openai', 'lab')).toBeNull();
  credentials.OPENAI_API_KEY = 'sk-1';
  const baseUrl = 'https://models.test/v1';
  const destination = { provider: 'openai', model: 'lab', api: 'openai-completions', baseUrl };
  expect(await catalog.destination('openai', 'lab')).toEqual(destination);
  expect(await catalog.destination('openai', 'other')).toBeNull();
  await writeModelsFile(folder, 'http://models.test/v1', [{ id: 'lab' }]);
  expect(await catalog.destination('openai', 'lab')).toBeNull();
});
