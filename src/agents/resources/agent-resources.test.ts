import { mkdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { wholeText } from '../../../tests/kit/whole-text.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { emptyResourceSelection } from '../../contracts/agents/resource-selection.js';
import { sha256 } from '../../kernel/json.js';
import type { AgentStore } from '../store/agent-store.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { AgentResources } from './agent-resources.js';
import { emptyLibrary } from './global-resources.fixture.js';

const skill = (name: string) => `---\nname: ${name}\ndescription: Helps.\n---\n`;
const skillId = '00000000-0000-4000-8000-000000000001';

let root: string;
let agents: AgentStore;
let resources: AgentResources;
let agent: AgentRecordSchema;
beforeEach(async () => {
  ({ root, agents } = await openTestWorkspace());
  resources = new AgentResources(agents, { library: emptyLibrary });
  agent = await agents.create({ name: 'Report', instructions: 'Be brief.' }, 'report');
});

const picture = Buffer.from([0x89, 0x50, 0xff, 0x00, 0xd8]);
const put = async (path: string, content: string | Buffer) => {
  await mkdir(join(agent.directory, path, '..'), { recursive: true });
  await writeFile(join(agent.directory, path), content);
};
const pathsOf = async (agentId: string) => [...(await resources.snapshot(agentId)).resources.keys()];
const refused = (code: string, detail?: string) => expect.objectContaining({ code, ...(detail && { detail }) });
const seen = () => ({ agentId: agent.id, expectedRevision: 1 });
const write = (path: string, expectedHash: string | null, content: string) =>
  resources.write({ ...seen(), path, expectedHash, content });

test('a run gets the files of the agent in one order, with those of its skills', async () => {
  await put('scripts/b.sh', 'b');
  await put('skills/b/SKILL.md', skill('b'));
  await put('skills/B.md', 'B');
  await put('skills/.stage-6f0f7a4e-9a53-4c36-8a39-0c1fd5b6e0aa', 'half');
  await put('skills/b/wave.png', picture);
  await put('skills/b/.git/config', 'of a clone');
  await put('work/notes.md', 'no resource');
  expect(await pathsOf(agent.id)).toEqual(['AGENTS.md', 'skills/B.md', 'skills/b/SKILL.md', 'scripts/b.sh']);

  const library = {
    ...emptyLibrary,
    snapshot: async () =>
      new Map([
        ['skills/b/SKILL.md', 'library'],
        ['skills/l', 'l'],
      ]),
  };
  const productSkills = (ids: readonly string[]) => new Map(ids.map((id) => [`predefine-skills/${id}/SKILL.md`, id]));
  resources = new AgentResources(agents, { library, productSkills });
  const resourceSelection = { ...emptyResourceSelection(), skills: [{ id: skillId, version: '0'.repeat(64) }] };
  const patch = { resourceSelection, bundledSkills: ['use-torvek' as const] };
  await agents.update({ ...seen(), patch });
  const snapshot = await resources.snapshot(agent.id);
  expect([...snapshot.resources]).toEqual([
    ['AGENTS.md', 'Be brief.'],
    ['skills/B.md', 'B'],
    ['skills/b/SKILL.md', 'library'],
    ['scripts/b.sh', 'b'],
    ['predefine-skills/use-torvek/SKILL.md', 'use-torvek'],
    ['skills/l', 'l'],
  ]);

  const folder = (await resources.materializeVersion(snapshot)) ?? '';
  expect(await readFile(join(folder, 'predefine-skills/use-torvek/SKILL.md'), 'utf8')).toBe('use-torvek');
  expect(await readFile(join(folder, 'skills/b/wave.png'))).toEqual(picture);
  const { mtimeMs } = await stat(join(folder, 'AGENTS.md'));
  await writeFile(join(folder, 'skills/l'), 'edited');
  expect(await resources.materializeVersion(snapshot)).toBe(folder);
  expect([await readFile(join(folder, 'skills/l'), 'utf8'), (await stat(join(folder, 'AGENTS.md'))).mtimeMs]).toEqual([
    'l',
    mtimeMs,
  ]);
  await put('AGENTS.md', 'Be long.');
  const later = (await resources.materializeVersion(await resources.snapshot(agent.id))) ?? '';
  expect(await readFile(join(folder, 'AGENTS.md'), 'utf8')).toBe('Be brief.');
  const pictures = await Promise.all([folder, later].map((version) => stat(join(version, 'skills/b/wave.png'))));
  expect(new Set(pictures.map(({ ino }) => ino)).size).toBe(1);
});

test('an agent that comes with the application has its own texts, whatever lies in its folder', async () => {
  const { directory } = await agents.get('dar-idovad');
  await writeFile(join(directory, 'AGENTS.md'), 'Mine.');
  expect(await pathsOf('dar-idovad')).toContain('MANIFEST.md');
  expect(await resources.read({ agentId: 'dar-idovad', path: 'AGENTS.md', offset: 0 })).not.toMatchObject({
    content: 'Mine.',
  });
  expect(await pathsOf('network-query')).toEqual([]);
  expect(await resources.materializeVersion(await resources.snapshot('dar-idovad'))).toBeUndefined();
});

test('what is wrong in its folder is named and left out, and the agent works without it', async () => {
  await put('skills/a/SKILL.md', '---\nname: a\n---\n');
  await put('skills/b/SKILL.md', skill('b'));
  await put('skills/huge', 'x'.repeat(2 ** 20 + 1));
  await symlink(root, join(agent.directory, 'scripts', 'link'));
  await Promise.all([1, 2, 3, 4, 5].map((n) => put(`scripts/${n}`, 'x'.repeat(2 ** 20 - 100))));
  const { resources: texts, warnings } = await resources.snapshot(agent.id);
  const four = [1, 2, 3, 4].map((n) => `scripts/${n}`);
  expect([...texts.keys()]).toEqual(['AGENTS.md', 'skills/b/SKILL.md', ...four]);
  expect(warnings).toEqual([
    expect.stringMatching(/^skills\/a\/SKILL\.md was left out: .* requires string name and description/),
    expect.stringMatching(/^skills\/huge was left out: .* no larger than 1 MiB/),
    'scripts/5 was left out: Agent resources exceed the 4 MiB/256 file snapshot limit.',
    expect.stringMatching(/^scripts\/link was left out: .* symbolic links/),
  ]);

  await rm(join(agent.directory, 'AGENTS.md'));
  await expect(resources.snapshot(agent.id)).rejects.toEqual(
    refused('AGENT_INVALID', 'Agent instructions resource is missing.'),
  );
});

test('a check tells whether a run would find what it needs, and what it would miss', async () => {
  expect(await resources.check(agent.id)).toMatchObject({ agent: { id: agent.id }, hasResources: true, warnings: [] });
  await put('skills/a/SKILL.md', '---\nname: a\n---\n');
  for (let count = 0; count < 2; count++) {
    expect((await resources.check(agent.id)).warnings).toEqual([expect.stringMatching(/^skills\/a\/SKILL\.md was/)]);
  }
  await put('skills/a/SKILL.md', skill('a'));
  expect((await resources.check(agent.id)).warnings).toEqual([]);
  await rm(join(agent.directory, 'AGENTS.md'));
  expect(await resources.check(agent.id)).toMatchObject({ hasResources: false });
  const library = { ...emptyLibrary, snapshot: () => Promise.reject(new Error('damaged')) };
  await put('AGENTS.md', 'Be brief.');
  await agents.update({ ...seen(), patch: { resourceSelection: emptyResourceSelection() } });
  expect(await new AgentResources(agents, { library }).check(agent.id)).toMatchObject({ hasResources: false });
  await expect(resources.check('nobody')).rejects.toEqual(refused('AGENT_NOT_FOUND'));
});

test('a link or the 257th file ends a listing', async () => {
  await symlink(root, join(agent.directory, 'scripts', 'link'));
  await expect(resources.list({ agentId: agent.id, offset: 0 })).rejects.toMatchObject({
    code: 'AGENT_INVALID',
    fields: ['scripts/link'],
  });
  await rm(join(agent.directory, 'scripts', 'link'));
  for (let count = 1; count < 256; count++) await put(`skills/${count}.md`, '');
  expect(await resources.list({ agentId: agent.id, offset: 255 })).toMatchObject({
    resources: [{ path: 'skills/99.md', bytes: 0 }],
    nextOffset: null,
    complete: true,
  });
  await put('scripts/last', '');
  await expect(resources.list({ agentId: agent.id, offset: 0 })).rejects.toEqual(
    refused('AGENT_INVALID', 'An Agent supports at most 256 resource files.'),
  );
  expect((await resources.snapshot(agent.id)).warnings).toEqual([expect.stringMatching(/^scripts\/last was left out/)]);
});

test('a text is read in pages, and only as long as it stays the same', async () => {
  const text = '📊'.repeat(1_000);
  await put('skills/long.md', text);
  const read = (offset: number, expectedHash?: string) =>
    resources.read({ agentId: agent.id, path: 'skills/long.md', offset, expectedHash });
  expect(await wholeText((offset) => read(offset, sha256(text)))).toBe(text);
  await put('skills/long.md', `${text}!`);
  await expect(read(0, sha256(text))).rejects.toEqual(refused('AGENT_CONFLICT', 'Resource changed; restart the read.'));
  for (const path of ['skills/none.md', 'predefine-skills/use-torvek/SKILL.md']) {
    await expect(resources.read({ agentId: agent.id, path, offset: 0 })).rejects.toEqual(refused('AGENT_NOT_FOUND'));
  }
});

test('a file is written and removed only by who knows what stands there', async () => {
  const conflict = refused('AGENT_CONFLICT');
  await expect(write('AGENTS.md', null, 'New.')).rejects.toEqual(conflict);
  expect(await write('skills/a/b.md', null, 'ü')).toEqual({
    path: 'skills/a/b.md',
    sha256: sha256('ü'),
    totalBytes: 2,
  });
  await write('skills/a/b.md', sha256('whatever'), 'ü');
  await expect(write('skills/a/b.md', null, 'v')).rejects.toEqual(conflict);
  await write('skills/a/b.md', sha256('ü'), 'v');
  await expect(write('skills/a/SKILL.md', null, '# Report guide')).rejects.toEqual(refused('AGENT_INVALID'));

  const remove = (path: string, expectedHash: string) => resources.remove({ ...seen(), path, expectedHash });
  await expect(remove('skills/a/b.md', sha256('ü'))).rejects.toEqual(conflict);
  await expect(remove('AGENTS.md', sha256('Be brief.'))).rejects.toEqual(refused('AGENT_INVALID'));
  await remove('skills/a/b.md', sha256('v'));
  expect(await remove('skills/a/b.md', sha256('v'))).toEqual({ path: 'skills/a/b.md', removed: true });
  expect(await agents.get(agent.id)).toMatchObject({ revision: 1 });
  await expect(
    resources.write({ agentId: 'dar-idovad', expectedRevision: 1, path: 'AGENTS.md', expectedHash: null, content: '' }),
  ).rejects.toEqual(refused('AGENT_PROTECTED'));
});
