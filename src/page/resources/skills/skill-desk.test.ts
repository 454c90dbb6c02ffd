import { expect, onTestFinished, test } from 'vitest';
import { refusal } from '../../shared/bridge.fixture.js';
import { SkillDesk } from './skill-desk.js';
import { receipt, SkillHost } from './skill-host.fixture.js';

async function openDesk(...names: string[]) {
  const host = new SkillHost();
  for (const name of names) host.add(name);
  const desk = new SkillDesk(host.api);
  onTestFinished(desk.start());
  await expect.poll(() => desk.state.skills).toHaveLength(names.length);
  return { host, desk };
}

test('a refused skill stays in the form, with the step that it had come to', async () => {
  const { host, desk } = await openDesk();
  host.answers['skills.library.import'] = () => {
    desk.advance();
    return refusal('INVALID_REQUEST', 'skills.library.import', 'Library is full (100 skills).');
  };
  desk.change({ source: '/roof' });
  await desk.create();
  expect(desk.state).toMatchObject({
    busy: undefined,
    draft: { source: '/roof' },
    workflow: { step: 2, state: 'failed' },
  });
  expect(desk.state.error).toContain('Library is full');
  desk.advance();
  expect(desk.state.workflow?.step).toBe(2);
});

test('a new skill is saved and shown whole, and counts as saved when its text cannot be read', async () => {
  const { host, desk } = await openDesk();
  desk.change({ source: '/skills/roof' });
  await desk.create();
  expect(desk.state).toMatchObject({
    ...{ draft: { source: '' }, workflow: { step: 4, state: 'passed', target: 'roof' }, content: { text: host.text } },
    skills: [{ id: desk.state.created?.id }],
  });
  host.answers['skills.library.read'] = () => refusal('INTERNAL_ERROR', 'skills.library.read');
  desk.change({ source: '/skills/yard' });
  await desk.create();
  expect(desk.state).toMatchObject({ workflow: { state: 'passed' }, content: { text: host.text } });
  expect([desk.state.notice, desk.state.error]).toEqual([expect.stringMatching(/^Skill created/), expect.any(String)]);
});

test('the result of a test is in the list at once; a skill that is gone meanwhile fails it', async () => {
  const { host, desk } = await openDesk('roof');
  const [skill] = host.skills;
  if (!skill) throw new Error('There is none.');
  host.answers['global.resources.catalog'] = () => new Promise(() => {});
  await desk.test(skill);
  expect(desk.state).toMatchObject({
    ...{ testResult: receipt('passed', 'It works.'), workflow: { state: 'passed' }, testing: undefined },
    skills: [{ lastTest: { status: 'passed' } }],
  });
  host.skills = [];
  await desk.test(skill);
  expect(desk.state).toMatchObject({ testResult: undefined, workflow: { state: 'failed', step: 1 } });
});

test('a removed skill takes along what is shown of it', async () => {
  const { host, desk } = await openDesk('roof', 'yard');
  const [roof, yard] = host.skills;
  if (!roof || !yard) throw new Error('There are none.');
  await desk.read(yard.id, '0');
  desk.select(roof.id);
  await desk.remove(roof);
  expect(desk.state).toMatchObject({ selected: undefined, content: { id: yard.id }, skills: [{ id: yard.id }] });
  desk.beginUpdate(yard);
  await desk.remove(yard);
  expect(desk.state).toMatchObject({ content: undefined, updating: undefined, skills: [] });
});

test('an update of what another has changed goes on after a look at it', async () => {
  const { host, desk } = await openDesk('roof');
  const [skill] = desk.state.skills ?? [];
  if (!skill) throw new Error('There is none.');
  desk.beginUpdate(skill);
  const { id, versions } = skill;
  const source = '/skills/roof';
  await host.api.invoke('skills.library.import', { source, id, expectedVersion: versions[0]?.version });
  await desk.create();
  expect(desk.state.error).toContain('Skill changed.');
  await desk.refresh();
  await desk.create();
  expect(desk.state).toMatchObject({ error: '', updating: undefined, created: { id } });

  desk.beginUpdate(skill);
  host.skills = [];
  await desk.refresh();
  expect(desk.state.updating).toBeUndefined();
});

test('credentials that cannot be read leave the last ones, and a library that cannot be read too', async () => {
  const { host, desk } = await openDesk('roof');
  await host.api.invoke('skills.credentials.save', { label: 'Mine', type: 'user_login' });
  await desk.reload();
  host.answers['skills.credentials.list'] = () => refusal('INTERNAL_ERROR', 'skills.credentials.list');
  host.answers['global.resources.catalog'] = () => refusal('INTERNAL_ERROR', 'global.resources.catalog', 'Damaged.');
  await desk.reload();
  expect(desk.state).toMatchObject({
    credentials: [{ label: 'Mine' }],
    skills: [{}],
    unread: expect.stringContaining('Damaged.'),
  });
});
