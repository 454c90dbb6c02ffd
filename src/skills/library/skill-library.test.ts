import { readFile, writeFile } from 'node:fs/promises';
import { expect, test } from 'vitest';
import { sha256 } from '../../kernel/json.js';
import { folderOf, skillText, testLibrary } from '../skills.fixture.js';
import { SkillLibrary } from './skill-library.js';

const versionIn = ({ versions }: { versions: readonly { version: string }[] }) => versions.at(-1)?.version ?? '';

test('a version is the digest of its files, whole numbers first and then as people sort names', async () => {
  const { addSkill, path } = await testLibrary();
  const names = ['10', 's/01.md', 'c/001.md', 'B.md', 'b.md', 'a b', 'a_b', 'a-b', 'a.b', '9', '01'];
  const skill = await addSkill('a', Object.fromEntries(names.map((name) => [name, 'é\u2028"\u0001'])));
  const order = ['9', '10', '01', 'a b', 'a_b', 'a-b', 'a.b', 'b.md', 'B.md', 'c/001.md', 's/01.md', 'SKILL.md'];
  const json = `{${order.map((name) => `"${name}":${name === 'SKILL.md' ? JSON.stringify(skillText('a')) : '"é\u2028\\"\\u0001"'}`).join()}}`;
  expect(versionIn(skill)).toBe(sha256(json));
  const stored = await readFile(path, 'utf8');
  expect(stored).toContain(`"contents":{"${sha256(json)}":${json}}}]`);
  expect(stored).toMatch(
    /^\[{"id":"[^"]+","enabled":true,"method":"folder","credentialId":null,"lastTest":null,"versions":\[{"version"/,
  );
});

test('pages through skills and texts', async () => {
  const { addSkill, library } = await testLibrary();
  expect(await library.list()).toEqual({ items: [], nextOffset: null });
  const first = await addSkill('a', { long: 'x'.repeat(1_201), exact: 'x'.repeat(1_200) });
  const second = await addSkill('b');
  expect(await library.list()).toEqual({ items: [first], nextOffset: 1 });
  expect(await library.list(1)).toEqual({ items: [second], nextOffset: null });
  expect(await library.list(2)).toEqual({ items: [], nextOffset: null });
  const page = (path: string, offset?: number) => library.read(first.id, versionIn(first), path, offset);
  expect(await page('long')).toMatchObject({ paths: ['exact', 'long', 'SKILL.md'], nextOffset: 1_200 });
  expect(await page('long', 1_200)).toMatchObject({ content: 'x', nextOffset: null });
  expect(await page('exact')).toMatchObject({ nextOffset: null });
  await expect(page('none')).rejects.toThrow('Skill version or file not found.');
});

test('a run gets the enabled skills, with a note on how to sign in', async () => {
  const { addSkill, library } = await testLibrary();
  const [used, disabled] = [await addSkill('a', { 'x.sh': 'ls' }), await addSkill('b')];
  const credentialId = '1b4e28ba-2fa1-41d2-883f-0016d3cca427';
  await library.configure(used.id, versionIn(used), { enabled: true, credentialId });
  await library.configure(disabled.id, versionIn(disabled), { enabled: false });
  const gone = { id: 'gone', version: versionIn(used) };
  const skills = [...[used, disabled].map((skill) => ({ id: skill.id, version: versionIn(skill) })), gone];

  const texts = await library.snapshot({ skills });
  expect([...texts.keys()]).toEqual([`skills/library-${used.id}/SKILL.md`, `skills/library-${used.id}/x.sh`]);
  expect(texts.get(`skills/library-${used.id}/SKILL.md`)).toMatch(
    /\n---\n\n> \*\*Authentication Policy\*\*: This skill is bound to credential `1b4e28ba-[\w-]+`\. .*\n\nDo it\.\n$/,
  );
  expect(
    (await library.transfer({ skills })).map(({ enabled, source, files }) => [enabled, source, files?.size]),
  ).toEqual([
    [true, used.versions[0]?.source, 2],
    [false, disabled.versions[0]?.source, 1],
    [false, 'unknown', undefined],
  ]);
  await expect(library.validate({ skills })).rejects.toThrow('Skill not found. Refresh the library.');
  await library.clearCredential(credentialId);
  expect((await library.listAll())[0]?.credentialId).toBe(null);
});

test('selected skills must be told apart', async () => {
  const { addSkill, library } = await testLibrary();
  const skills = [await addSkill('a'), await addSkill('a', { more: '' })].map((skill) => ({
    id: skill.id,
    version: versionIn(skill),
  }));
  await expect(library.validate({ skills })).rejects.toThrow('Selected skills must have distinct names.');
  await library.validate({ skills: skills.slice(1) });
  const old = skills.map((skill) => ({ ...skill, version: '0'.repeat(64) }));
  await expect(library.validate({ skills: old })).rejects.toThrow('Selected skill version is unavailable.');
});

test('a damaged library fails whoever uses it, keeps its bytes, and works again once it is mended', async () => {
  const { addSkill, library, path } = await testLibrary();
  const skill = await addSkill('a');
  const good = await readFile(path, 'utf8');
  for (const damaged of [good.slice(0, -1), '[{"id":1}]']) {
    await writeFile(path, damaged);
    await expect(library.list()).rejects.toThrow();
    await expect(library.remove(skill.id)).rejects.toThrow();
    expect(await readFile(path, 'utf8')).toBe(damaged);
    await library.validate({ skills: [] });
    expect(await library.snapshot({ skills: [] })).toEqual(new Map());
  }
  await writeFile(path, good);
  expect(await library.remove(skill.id)).toEqual({ removed: true, id: skill.id });
  await expect(library.remove(skill.id)).rejects.toThrow('Skill not found. Refresh the library.');
});

test('a change needs the version that the user has seen', async () => {
  const { addSkill, library } = await testLibrary();
  const skill = await addSkill('a');
  const changing = library.configure(skill.id, 'old', { enabled: false });
  await expect(changing).rejects.toThrow('Skill changed. Refresh before retrying.');
  expect(await library.listAll()).toEqual([skill]);
});

test('of 20 versions, the oldest that no agent uses makes room, and never the one that was current', async () => {
  const { library, imports, addSkill } = await testLibrary();
  let skill = await addSkill('a');
  const update = async (body: string, versionsInUse = new Set<string>()) => {
    const source = await folderOf({ 'SKILL.md': skillText('a', body) });
    skill = await imports.import({ source, id: skill.id, expectedVersion: versionIn(skill), versionsInUse });
  };
  for (let count = 1; count < 20; count++) await update(`${count}`);
  const versions = skill.versions.map(({ version }) => version);
  await update('new', new Set(versions.slice(0, 1)));
  expect(skill.versions.map(({ version }) => version)).toEqual([versions[0], ...versions.slice(2), versionIn(skill)]);
  await expect(library.read(skill.id, versions[1] ?? '')).rejects.toThrow('Skill version or file not found.');
  await expect(update('newer', new Set(versions))).rejects.toThrow('Agents use all 20 versions of this skill.');
});

test('a long proposal is kept whole and shown as far as a reply holds it', async () => {
  const { addSkill, library, path } = await testLibrary();
  const { id } = await addSkill('a');
  const repairProposal = '字'.repeat(12_000);
  const receipt = { status: 'failed', profile: 'low', summary: 'Bad.', testedAt: 'now', repairProposal } as const;
  const skill = await library.recordTest(id, receipt);
  expect(Buffer.byteLength(JSON.stringify(skill))).toBeLessThan(20_000);
  expect(await readFile(path, 'utf8')).toContain(repairProposal);
  expect((await new SkillLibrary(path).listAll())[0]).toEqual(skill);
});
