import { execFile } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { Workbench } from '../execution/workbench.js';
import { startApplication } from '../kit/application.js';

const SECRET = 'correct "horse" battery';

async function writeSkill(folder: string, name: string): Promise<string> {
  const path = join(folder, name);
  await mkdir(path, { recursive: true });
  await writeFile(join(path, 'SKILL.md'), `---\nname: ${name}\ndescription: About ${name}.\n---\n\nDo it.\n`);
  return path;
}

test('a skill is tried out with its credential, which stands in no file, answer or log', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const source = await writeSkill(application.directory, 'weather');
  const account = { label: 'Mine', type: 'account_password', account: 'me', password: SECRET } as const;
  const { id: credentialId } = await application.ask('skills.credentials.save', account);
  const { id } = await application.ask('skills.library.import', { source, credentialId });

  provider.otherwise(({ messages }) => {
    if (messages.at(-1)?.role !== 'tool') return [{ call: 'read', arguments: { path: 'SKILL.md' } }];
    const said = `It works with ${SECRET}: ${messages.at(-1)?.text.includes('Do it.')}`;
    return [{ text: JSON.stringify({ status: 'passed', summary: said, repairProposal: '' }) }];
  });
  const { skill, test: receipt } = await application.ask('skills.library.test', { id });
  expect(receipt).toMatchObject({
    status: 'passed',
    model: 'openai/scripted',
    summary: 'It works with [REDACTED]: true',
  });
  expect(skill.lastTest).toEqual(receipt);
  expect(provider.requests[0]?.messages[0]?.text).toContain('$WEATHER_PASSWORD');
  expect(JSON.stringify(provider.requests.map(({ body }) => body))).not.toContain('battery');

  provider.otherwise(() => ({ status: 400, body: { error: { message: `No ${SECRET}` } } }));
  const failed = await application.ask('skills.library.test', { id });
  expect(failed.test).toMatchObject({ status: 'failed', summary: expect.not.stringContaining('battery') });
  const grep = promisify(execFile)('grep', ['-rl', 'battery', application.directory]);
  await expect(grep).rejects.toMatchObject({ code: 1, stdout: '' });
  expect(application.output).not.toContain('battery');

  const oauth = await application.ask('skills.credentials.save', { label: 'Later', type: 'oauth' });
  const expectedVersion = skill.versions[0]?.version ?? '';
  await application.ask('skills.library.configure', { id, expectedVersion, enabled: true, credentialId: oauth.id });
  provider.requests.length = 0;
  const early = await application.ask('skills.library.test', { id });
  expect(early.test).toEqual({
    status: 'login_required',
    profile: 'low',
    summary: expect.stringMatching(/^OAuth credential "Later" \(https:.*\) is set to "Login when necessary"/),
    testedAt: expect.any(String),
  });
  await application.ask('skills.credentials.remove', { id: oauth.id });
  expect((await application.ask('skills.library.list', {})).items[0]?.credentialId).toBe(null);
  expect(provider.requests).toEqual([]);
});

test('the client still waits when a test gives up on a provider that is down', async () => {
  const { application, provider } = await Workbench.open();
  const source = await writeSkill(application.directory, 'weather');
  const { id } = await application.ask('skills.library.import', { source });
  provider.otherwise(() => ({ status: 503, body: { error: { message: 'Down for repairs.' } } }));
  const { test: receipt } = await application.ask('skills.library.test', { id });
  expect(receipt).toMatchObject({ status: 'failed', summary: expect.stringContaining('Down for repairs.') });
});

test('a model describes a skill from what it is for, and without one there is a description too', async () => {
  const { application, provider } = await Workbench.open();
  const describe = async (text: string) => {
    const request = { source: 'notes', content: `# ${text}`, description: 'For the garden.' } as const;
    return (await application.ask('skills.library.import', request)).versions[0]?.description;
  };
  provider.otherwise(({ prompt }) => [
    { text: `"Plan and water\n ${prompt.includes('For the garden.') ? 'a garden' : ''}."` },
  ]);
  expect(await describe('Roses')).toBe('Plan and water a garden. Read SKILL.md -> s/*.md -> c/*.md.');
  provider.otherwise(() => [{ text: 'Too short.' }]);
  expect(await describe('Tulips')).toMatch(/^For the garden — Tulips structured reference \(tulips\)/);
});

test('the agent that makes agents imports skills, but not what it may not read, nor programs of its own', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const own = await writeSkill(join(application.directory, 'agents/create-agent-system/work'), 'fresh');
  const sources = [own, '/etc', `cli:${own}/tool`];
  for (const source of sources) provider.call('ruruvevev', { operation: 'skills.library.import', input: { source } });
  provider.say('Done.');
  await bench.say('Make a skill.', 'create-agent');
  const replies = provider.requests.at(-1)?.messages.flatMap(({ role, text }) => (role === 'tool' ? [text] : []));
  expect(replies).toEqual([
    expect.stringContaining('"name":"fresh"'),
    expect.stringContaining("outside the Agent's working directory"),
    expect.stringContaining('Name a command that is installed'),
  ]);

  provider.call('ruruvevev', { operation: 'skills.library.import', input: { source: own } });
  provider.say('Done.');
  await bench.say('Make a skill.');
  expect(provider.requests.at(-1)?.messages.at(-1)?.text).toContain('belong to the user in Resources');
});

test('a damaged library stops only the agents that use it', async () => {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  const source = await writeSkill(application.directory, 'weather');
  const { id, versions } = await application.ask('skills.library.import', { source });
  const skills = [{ id, version: versions[0]?.version ?? '' }];
  const resourceSelection = { tools: [], plugins: [], connections: [], skills };
  const { id: user } = await application.ask('agents.create', { name: 'User', resourceSelection }, 'user');
  provider.otherwise(() => [{ text: 'Hello.' }]);
  expect(await bench.say('Hi', user)).toMatchObject({ status: 'succeeded' });

  for (const file of ['skill-library/skills.json', 'pi-plugins/plugins.json']) {
    await writeFile(join(application.directory, file), '[{');
  }
  expect(await bench.say('Hi')).toMatchObject({ status: 'succeeded', outputPreview: 'Hello.' });
  await expect(bench.say('Hi', user)).rejects.toThrow('skills.json');
  expect(await application.refusal('skills.library.list')).toMatchObject({ code: 'INVALID_REQUEST' });
  expect(await application.ask('global.resources.catalog', {})).toMatchObject({
    tools: expect.arrayContaining(['read']),
    unavailable: { plugins: expect.stringContaining('plugins.json'), skills: expect.stringContaining('skills.json') },
  });
  expect(await application.refusal('pi.plugins.list')).toMatchObject({
    message: expect.stringMatching(
      /^.*Pi plugin state is unavailable.*plugins\.json is not valid\. Mend it or restore/,
    ),
  });
  expect(await readFile(join(application.directory, 'skill-library/skills.json'), 'utf8')).toBe('[{');
});

test('the host answers while a large manual is compiled, and a killed one leaves the library whole', async () => {
  const application = await startApplication();
  const kept = await application.ask('skills.library.import', {
    source: await writeSkill(application.directory, 'kept'),
  });
  const manual = join(application.directory, 'manual.md');
  const chapter = (number: number) => `## Chapter ${number}\n\n${`Line ${number} of the manual.\n`.repeat(1_500)}`;
  await writeFile(manual, Array.from({ length: 100 }, (_, number) => chapter(number)).join('\n'));
  let isCompiling = true;
  const importing = application.refusal('skills.library.import', { source: manual }).finally(() => {
    isCompiling = false;
  });
  let answers = 0;
  for (; isCompiling; answers++) await application.ask('app.status');
  expect(await importing).toMatchObject({ message: expect.stringContaining('Skill exceeds 128 files or 4 MiB.') });
  expect(answers).toBeGreaterThan(10); // one that compiles by itself answers once or twice

  for (let round = 0; round < 3; round++) {
    const all = Array.from({ length: 10 }, (_, number) =>
      application.invoke('skills.library.import', { source: '-', content: `# ${round} ${number}` }),
    );
    await Promise.race([...all, wait(300 * round)]);
    await application.kill();
    await Promise.allSettled(all);
    await application.start();
    expect((await application.ask('skills.library.list', {})).items).toEqual([kept]);
  }
});
