import { mkdir, readdir, readFile, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, it } from 'vitest';
import { SYSTEM_AGENT_IDS } from '../../src/contracts/agents/agent.js';
import type { AgentSummarySchema } from '../../src/contracts/agents/agent-list.js';
import { type Application, startApplication } from '../kit/application.js';

const registryOf = (workspace: string) => join(workspace, '.ruravo', 'agents.json');
const idsIn = async (application: Application) =>
  (await application.ask('agents.list', { limit: 10 })).agents.map(({ id }) => id);

it('switches to another workspace while others ask, and mixes nothing up', async () => {
  const application = await startApplication();
  const old = application.directory;
  const workspaceDirectory = join(old, 'lab');
  const creations = Array.from({ length: 20 }, (_, index) =>
    application.invoke('agents.create', { name: `Agent ${index}` }, `${index}`),
  );
  const others = Array.from({ length: 20 }, () => application.invoke('agents.list'));
  await application.ask('settings.update', { workspaceDirectory });
  expect(await idsIn(application)).toEqual(expect.arrayContaining([...SYSTEM_AGENT_IDS]));

  for (const reply of await Promise.all([...creations, ...others])) {
    if (!reply.ok) expect(reply.error).toMatchObject({ code: 'EXECUTION_BUSY' });
  }
  const made = (await Promise.all(creations)).flatMap((reply) =>
    reply.ok ? [(reply.data as AgentSummarySchema).directory] : [],
  );
  for (const workspace of [old, workspaceDirectory]) {
    const { agents } = JSON.parse(await readFile(registryOf(workspace), 'utf8'));
    const folders = agents.map(({ directory }: AgentSummarySchema) => directory);
    expect(folders).toEqual(
      expect.arrayContaining(made.filter((folder) => folder.startsWith(join(workspace, 'agents')))),
    );
    expect((await readdir(join(workspace, 'agents'))).sort()).toEqual(
      folders.map((path: string) => basename(path)).sort(),
    );
  }

  await application.ask('settings.update', { workspaceDirectory: null });
  expect((await application.ask('agents.list', { limit: 10 })).agents[0]?.directory).toContain(join(old, 'agents'));
});

it('does not switch to a workspace whose agents cannot be read', async () => {
  const application = await startApplication();
  const workspaceDirectory = join(application.directory, 'lab');
  await mkdir(join(workspaceDirectory, '.ruravo'), { recursive: true });
  await writeFile(registryOf(workspaceDirectory), '{');
  expect(await application.refusal('settings.update', { workspaceDirectory })).toMatchObject({
    code: 'AGENT_STORAGE_FAILED',
  });
  expect(await application.ask('settings.get')).not.toHaveProperty('workspaceDirectory');
  expect(await readFile(registryOf(workspaceDirectory), 'utf8')).toBe('{');
  expect(await idsIn(application)).toHaveLength(SYSTEM_AGENT_IDS.length);
});

it('follows a workspace that is edited, damaged and repaired by hand', async () => {
  const application = await startApplication();
  const agent = await application.ask('agents.create', { name: 'Report', instructions: 'Be brief.' }, 'report');
  const inspect = () => application.invoke('agents.inspect', { agentId: agent.id });
  const file = registryOf(application.directory);
  const sound = await readFile(file, 'utf8');

  await writeFile(file, sound.replace('"name": "Report"', '"name": "Weekly"'));
  expect((await application.ask('agents.list', { offset: 6 })).agents).toMatchObject([
    { id: agent.id, name: 'Weekly' },
  ]);
  await writeFile(join(agent.directory, 'AGENTS.md'), 'Be long.');
  expect(await application.ask('resources.read', { agentId: agent.id, path: 'AGENTS.md' })).toMatchObject({
    content: 'Be long.',
  });

  const damaged = sound.replace('"name": "Ask vopras"', '"name": "Mine"');
  await writeFile(file, damaged);
  expect(await inspect()).toMatchObject({ error: { code: 'AGENT_STORAGE_FAILED' } });
  await application.stop();
  await expect(application.start()).rejects.toThrow('ended with 1');
  expect(application.output).toMatch(
    /^Cannot open the Agents of the workspace: .*agents\.json.*dar-idovad: name must be "Ask vopras"\.\n$/,
  );
  expect(await readFile(file, 'utf8')).toBe(damaged);
  await writeFile(file, sound);
  await application.start();

  await rename(agent.directory, `${agent.directory}.away`);
  expect(await inspect()).toMatchObject({
    error: { code: 'AGENT_STORAGE_FAILED', message: expect.stringContaining('Restore it, or delete the Agent.') },
  });
  await symlink(`${agent.directory}.away`, agent.directory);
  expect(await inspect()).toMatchObject({ error: { code: 'AGENT_INVALID' } });
  await rm(agent.directory);
  await rename(`${agent.directory}.away`, agent.directory);
  expect(await inspect()).toMatchObject({ ok: true });

  await rm(agent.directory, { recursive: true });
  const request = { agentId: agent.id, expectedRevision: 1, confirm: true } as const;
  expect(await application.ask('agents.delete', request)).toEqual({ agentId: agent.id, deleted: true });
  expect(await inspect()).toMatchObject({ error: { code: 'AGENT_NOT_FOUND' } });
});
