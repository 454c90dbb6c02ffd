import {
  cp,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rename,
  rm,
  rmdir,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { API_KEY, Workbench } from '../execution/workbench.js';
import { Application, startApplication } from '../kit/application.js';

/** An application over a folder that is there already. */
async function applicationAt(directory: string, environment: Record<string, string> = {}): Promise<Application> {
  const application = new Application(directory, { OPENAI_API_KEY: API_KEY, ...environment });
  onTestFinished(() => application.remove());
  await application.start();
  return application;
}

async function temporary(): Promise<string> {
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'folders-')));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 10 })); // the application may still be writing
  return folder;
}

/** All files of a folder with their contents, but for what only says that somebody is there. */
async function contentsOf(folder: string): Promise<Record<string, string>> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  return Object.fromEntries(await Promise.all(files.map(async (file) => [file, await readFile(file, 'latin1')])));
}

test('a data folder goes on wherever it is moved, and so does its copy, beside the original', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const old = application.directory;
  provider.otherwise(({ prompt }) => [{ text: `You said: ${prompt.length}` }]);
  const coding = { projectDirectory: join(old, 'project'), packages: [], skills: [], extensions: [] };
  await mkdir(coding.projectDirectory);
  const agent = await application.ask(
    'agents.create',
    { name: 'Garden', inputs: [join(old, 'notes')], coding },
    'garden',
  );
  await mkdir(join(old, 'results'));
  await application.ask('settings.update', { outputDirectory: join(old, 'results') });
  await application.ask('output.write', { path: 'a.md', content: 'First' }, 'a');
  const improvement = { agentId: agent.id, summary: 'Kinder', resources: [{ path: 'AGENTS.md', content: 'Be kind.' }] };
  const expectedRevision = agent.revision;
  const { id } = await application.ask('agents.improvements.prepare', { ...improvement, expectedRevision });
  const version = { agentId: agent.id, improvementId: id };
  await application.ask('agents.improvements.apply', { ...version, expectedRevision });
  const { id: executionId } = await bench.say('Roses?', agent.id);
  await application.stop();

  const moved = await temporary();
  await rm(moved, { recursive: true });
  await cp(old, moved, { recursive: true, filter: (path) => !path.endsWith('.sock') });
  const folder = join(moved, 'agents', basename(agent.directory));
  await rm(join(folder, '.ruravo/harness.git/digests')); // some tools that copy leave out what they think is a cache
  await application.start();
  const before = await contentsOf(old);
  const copy = await applicationAt(moved);

  const { content } = await copy.ask('agents.inspect', { agentId: agent.id });
  expect(content).toContain(JSON.stringify({ inputs: [join(moved, 'notes')] }).slice(1, -1));
  expect(await copy.ask('settings.get')).toMatchObject({ outputDirectory: join(moved, 'results') });
  expect(await copy.ask('output.read', { path: 'a.md' })).toMatchObject({ text: 'First' });
  expect(await copy.ask('execution.list', {})).toMatchObject({ executions: [{ id: executionId }], incomplete: 0 });
  expect(await copy.ask('execution.status', { executionId })).toMatchObject({ agentDirectory: folder });
  await copy.ask('execution.inspect', { executionId, section: 'conversation' });
  const { messages } = await copy.ask('sessions.read', { agentId: agent.id });
  expect(messages).toMatchObject([{ text: 'Roses?' }]);
  expect(await bench.with(copy).say('Tulips?', agent.id)).toMatchObject({ status: 'succeeded' });
  await copy.ask('output.write', { path: 'b.md', content: 'Second' }, 'b');
  await copy.ask('agents.improvements.rollback', { ...version, expectedRevision: expectedRevision + 1 });
  expect(await contentsOf(old)).toEqual(before);
});

test('while the disk of a workspace is away nothing is made in its place, and it goes on when it is back', async () => {
  const application = await startApplication();
  const disk = await temporary();
  const workspaceDirectory = join(disk, 'lab');
  await application.ask('settings.update', { workspaceDirectory });
  const { id: agentId } = await application.ask('agents.create', { name: 'Garden' }, 'garden');
  await mkdir(join(workspaceDirectory, 'results'));
  await application.ask('settings.update', { outputDirectory: join(workspaceDirectory, 'results') });
  const unmount = async () => {
    await rename(workspaceDirectory, `${workspaceDirectory}.away`);
    await mkdir(workspaceDirectory);
  };
  const mount = async () => {
    await rmdir(workspaceDirectory); // fails when anything was made there
    await rename(`${workspaceDirectory}.away`, workspaceDirectory);
  };
  const isAway = async () => {
    const requests = [
      ['agents.list', {}],
      ['agents.create', { name: 'Other' }, 'other'],
      ['output.list', {}],
      ['output.write', { path: 'a.md', content: '1' }, 'a'],
      ['schedules.list', {}],
      ['ontology.search', { query: 'tower' }],
      ['syslog.history.query', {}],
      ['execution.start', { target: { id: agentId, name: 'Garden', kind: 'agent' }, prompt: 'Roses?' }],
    ] as const;
    for (const [operation, input, key] of requests) {
      const { message } = await application.refusal(operation, input, key);
      expect([operation, message]).toEqual([operation, expect.stringContaining(`${workspaceDirectory} is away`)]);
    }
    expect(await application.ask('settings.get')).toMatchObject({ workspaceDirectory });
  };
  const isThere = async () => expect(await application.ask('agents.state', { agentId })).toMatchObject({ agentId });

  await unmount();
  await isAway();
  await mount();
  await isThere();
  await application.stop();
  await unmount();
  await application.start();
  await isAway();
  await application.ask('settings.update', { workspaceDirectory: join(disk, 'other') });
  expect((await application.ask('agents.list', {})).agents).not.toHaveLength(0);
  await mount();
  await application.ask('settings.update', { workspaceDirectory });
  await isThere();
});

test('a workspace folder that only the settings name is made when it is chosen, and by nothing else', async () => {
  const application = await startApplication();
  const workspaceDirectory = join(await temporary(), 'new', 'lab');
  const settings = await application.ask('settings.get');
  await application.stop();
  await writeFile(join(application.directory, 'settings.json'), JSON.stringify({ ...settings, workspaceDirectory }));
  await application.start();
  await application.ask('settings.update', { workspaceName: 'Lab' });
  const { message } = await application.refusal('agents.list', {});
  expect(message).toContain('choose this folder or another one in Configuration');
  await application.ask('settings.update', { workspaceDirectory });
  expect((await application.ask('agents.list', {})).agents).not.toHaveLength(0);
});

test('only one of two applications works in a workspace', async () => {
  const [first, second] = await Promise.all([startApplication(), startApplication()]);
  const workspaceDirectory = await temporary();
  await first.ask('settings.update', { workspaceDirectory });
  const refusal = { message: expect.stringContaining(`works in the workspace folder ${workspaceDirectory}`) };
  expect(await second.refusal('settings.update', { workspaceDirectory })).toMatchObject(refusal);
  await second.ask('agents.list', {});
  await first.kill();
  await second.ask('settings.update', { workspaceDirectory });

  await first.start();
  expect(await first.refusal('agents.list', {})).toMatchObject(refusal);
  await second.ask('settings.update', { workspaceDirectory: null });
  await first.ask('agents.list', {});
});

test('agents work in folders that are reached through links, and follow none below them', async () => {
  const { application, provider, say } = await Workbench.open().then((bench) => ({
    ...bench,
    say: bench.say.bind(bench),
  }));
  const disk = await temporary();
  await mkdir(join(disk, 'real', 'lab'), { recursive: true });
  await mkdir(join(disk, 'synchronised'));
  await symlink(join(disk, 'real'), join(disk, 'link'));
  await symlink(join(disk, 'synchronised'), join(disk, 'given'));
  await writeFile(join(disk, 'synchronised', 'roses.txt'), 'Roses need sun.');
  await writeFile(join(disk, 'secret.txt'), 'Nobody reads this.');
  await symlink(join(disk, 'secret.txt'), join(disk, 'synchronised', 'way-out.txt'));
  await application.ask('settings.update', { workspaceDirectory: join(disk, 'link', 'lab') });
  const inputs = [join(disk, 'given')];
  const { id } = await application.ask('agents.create', { name: 'Garden', inputs }, 'garden');

  provider.call('write', { path: 'work/a.txt', content: 'Mine.' });
  provider.call('read', { path: 'work/a.txt' });
  provider.call('read', { path: join(disk, 'given', 'roses.txt') });
  provider.call('grep', { pattern: 'sun', path: join(disk, 'given') });
  provider.call('read', { path: join(disk, 'given', 'way-out.txt') });
  provider.call('write_output', { path: 'b.md', content: 'Published.' });
  provider.say('Done.');
  expect(await say('Read it all.', id)).toMatchObject({ status: 'succeeded' });
  const answers = provider.requests.at(-1)?.messages.flatMap(({ role, text }) => (role === 'tool' ? [text] : []));
  expect(answers).toEqual([
    expect.stringContaining('work/a.txt'),
    'Mine.',
    'Roses need sun.',
    expect.stringContaining('Roses need sun.'),
    expect.stringContaining('Symbolic link paths are not supported'),
    expect.stringContaining('b.md'),
  ]);
});
