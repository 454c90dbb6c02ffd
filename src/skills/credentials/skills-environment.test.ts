import { expect, test } from 'vitest';
import type { LibrarySkillSchema } from '../../contracts/skills/skills.js';
import { envPrefix } from './runtime-environment.js';
import { resolveSkillsRuntimeContext } from './skills-environment.js';

const skill = (name: string, source = '', credentialId: string | null = null): LibrarySkillSchema => ({
  id: name,
  enabled: true,
  credentialId,
  versions: [{ version: '', name, description: '', source, createdAt: '', files: 1 }],
});

const credentials = {
  resolveRuntimeEnv: async (id: string, name: string) =>
    id === 'none'
      ? undefined
      : { env: { SHARED: id, [`${envPrefix(name)}_TOKEN`]: id }, files: ['/f'], summary: `${name}.` },
};

test('shared variables hold the last value, and each skill has its own', async () => {
  const skills = [skill('one', '', 'a'), skill('two', '', 'b'), skill('three', '', 'none')];
  expect(await resolveSkillsRuntimeContext(skills, credentials)).toEqual({
    skillEnv: { SHARED: 'b', ONE_TOKEN: 'a', TWO_TOKEN: 'b' },
    skillCredentialFiles: ['/f'],
    skillCredentialSummary: ['one.', 'two.'],
  });
});

test.each([
  ['a program', skill('x', 'cli:gh'), 'host'],
  ['a program by its path', skill('x', 'cli:/usr/bin/GH'), 'host'],
  ['a name', skill('my gh tool'), 'host'],
  ['another program', skill('ghost', 'cli:ghq'), undefined],
  ['a credential of that name', skill('gh', '', 'own'), 'own'],
])('asks for the token of this computer where nothing else gives one: %s', async (_case, gh, token) => {
  const { skillEnv } = await resolveSkillsRuntimeContext([gh, gh], credentials, async () => 'host');
  expect(skillEnv.GH_TOKEN).toBe(token);
});

test.each([
  ['My API tool', 'MY_API_TOOL'],
  ['!?', 'CUSTOM_SKILL'],
  ['a'.repeat(60), 'A'.repeat(40)],
])('variables of "%s" begin with %s', (name, prefix) => {
  expect(envPrefix(name)).toBe(prefix);
});
