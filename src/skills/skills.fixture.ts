import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { testFolder } from './folder.fixture.js';
import { SkillImports } from './import/skill-imports.js';
import { SkillLibrary } from './library/skill-library.js';

export const skillText = (name: string, body = 'Do it.') =>
  `---\nname: ${name}\ndescription: What ${name} does.\n---\n\n${body}\n`;

/** A folder with these files. */
export async function folderOf(files: Readonly<Record<string, string | Uint8Array>>): Promise<string> {
  const folder = await testFolder();
  for (const [path, content] of Object.entries(files)) {
    await mkdir(join(folder, dirname(path)), { recursive: true });
    await writeFile(join(folder, path), content);
  }
  return folder;
}

/** An empty library, and a short way to put a skill into it. */
export async function testLibrary() {
  const path = join(await testFolder(), 'skill-library', 'skills.json');
  const library = new SkillLibrary(path);
  const imports = new SkillImports(library);
  const addSkill = async (name: string, files: Readonly<Record<string, string>> = {}) =>
    imports.import({ source: await folderOf({ 'SKILL.md': skillText(name), ...files }) });
  return { path, library, imports, addSkill };
}
