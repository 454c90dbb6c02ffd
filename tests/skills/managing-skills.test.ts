import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openTestHost } from '../../src/host/host.fixture.js';

async function openWithSkill() {
  const host = await openTestHost();
  const source = join(host.directory, 'weather');
  await mkdir(source);
  await writeFile(join(source, 'SKILL.md'), '---\nname: weather\ndescription: Tells it.\n---\nLook outside.\n');
  const skill = await host.data('skills.library.import', { source });
  return { ...host, skill, seen: { id: skill.id, expectedVersion: skill.versions[0].version } };
}

test('a skill that is removed leaves every agent that had selected it', async () => {
  const { directory, skill, ask, data, createAgent } = await openWithSkill();
  const skills = [{ id: skill.id, version: skill.versions[0].version }];
  const resourceSelection = { tools: ['read'], plugins: [], connections: [], skills };
  for (const name of ['One', 'Two']) await createAgent({ name, resourceSelection });
  const [entry] = (await data('global.resources.catalog')).skills;
  expect(entry).toMatchObject({ id: skill.id, usedBy: ['One', 'Two'] });

  await data('skills.library.remove', { id: skill.id });
  expect(await readFile(join(directory, '.ruravo', 'agents.json'), 'utf8')).not.toContain(skill.id);
  const again = await ask('skills.library.remove', { id: skill.id });
  expect(again).toMatchObject({
    error: { code: 'INVALID_REQUEST', message: expect.stringContaining('Skill not found. Refresh the library.') },
  });
});

test('the user edits a skill in their own editor', async () => {
  const { skill, seen, data, desktop } = await openWithSkill();
  desktop.answer = async () => {};
  const { path } = await data('skills.library.edit.open', seen);
  const file = join(path, 'SKILL.md');
  expect(desktop.opened.slice(-2)).toEqual([file, file]);
  await writeFile(file, (await readFile(file, 'utf8')).replace('outside', 'up'));
  const saved = await data('skills.library.edit.save', seen);
  expect(saved).toMatchObject({ id: skill.id, versions: { length: 2 } });
});

test.each([
  ['skills.library.import', { source: 'x', unknown: 1 }],
  ['skills.library.import', { source: 'x', name: '  ' }],
  ['skills.credentials.save', { label: ' ', type: 'oauth' }],
  ['pi.plugins.install', { source: 'weather' }],
] as const)('%s refuses %j', async (operation, input) => {
  const { ask } = await openTestHost();
  expect(await ask(operation, input)).toMatchObject({ ok: false, error: { code: 'INVALID_REQUEST' } });
});
