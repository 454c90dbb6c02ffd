import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { AccountTraces } from './service.js';

const [mail, files] = ['mail', 'files'].map(() => [{ connectionId: crypto.randomUUID(), capabilities: ['read'] }]);
const written = async () => ({ ok: true });
const refused = async () => ({ ok: false });

let home: string;
let traces: AccountTraces;
const openAt = (workspace: string) =>
  new AccountTraces(
    (place) => (place === 'application' ? home : join(home, workspace)),
    () => files ?? [],
  );
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'traces-'));
  onTestFinished(() => rm(home, { recursive: true }));
  traces = openAt('first');
});
const among = async (...texts: string[]) => Object.fromEntries(await traces.among(new Set(texts)));

test('a text has traces before it is there, and a text that was not written leaves none', async () => {
  await traces.during('application', ['request'], mail ?? [], async () => {
    expect(await among('request', 'other')).toEqual({ request: mail });
    return written();
  });
  await traces.during('application', ['gone'], mail ?? [], refused);
  await traces.during('application', ['request'], files ?? [], refused);
  expect(Object.keys(await among('request', 'gone', '__proto__'))).toEqual(['request']);
});

test('what lies in a workspace keeps its traces wherever that goes, and the rest stays with the application', async () => {
  await traces.during('application', ['request'], mail ?? [], written);
  await traces.during('workspace', ['agent'], mail ?? [], written);
  await cp(join(home, 'first'), join(home, 'second'), { recursive: true });
  traces = openAt('second');
  expect(await among('request', 'agent')).toEqual({ request: mail, agent: mail });
  traces = openAt('third');
  expect(await among('request', 'agent')).toEqual({ request: mail });
});

test('when nobody can say any more whose data is where, it can be anywhere, and nothing writes over that', async () => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  const path = join(home, 'account-traces.json');
  await writeFile(path, '{"request":');
  expect(await among('request', 'other')).toEqual({ request: files, other: files });
  const write = traces.during('application', ['request'], mail ?? [], written);
  await expect(write).rejects.toMatchObject({ code: 'AGENT_STORAGE_FAILED', detail: expect.stringContaining(path) });
  expect(await readFile(path, 'utf8')).toBe('{"request":');
  said.mockRestore();
});
