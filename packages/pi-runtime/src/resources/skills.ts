import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { readRegularFile } from '../regular-file.js';
import { parseFrontmatter } from './frontmatter.js';

/** Instructions for one kind of task. The model sees name and description, and reads the file when it needs it. */
export interface Skill {
  readonly name: string;
  readonly description: string;
  readonly filePath: string;
  /** Relative paths in the skill's text start here. */
  readonly baseDir: string;
  readonly sourceInfo: {
    readonly path: string;
    readonly source: string;
    readonly scope: 'user' | 'project';
    readonly origin: 'package' | 'folder';
  };
  /** Kept from the model's list. */
  readonly disableModelInvocation: boolean;
}

/** Something that was left out, and why. */
export interface Diagnostic {
  readonly path: string;
  readonly message: string;
}

export interface LoadedSkills {
  readonly skills: readonly Skill[];
  readonly diagnostics: readonly Diagnostic[];
}

export interface SkillSource {
  /** A skill's file, or a folder with skills in it; it need not exist. */
  readonly path: string;
  readonly scope: 'user' | 'project';
}

/** Of several skills with one name the first is kept. */
export async function findSkills(sources: readonly SkillSource[]): Promise<LoadedSkills> {
  const skills = new Map<string, Skill>();
  const diagnostics: Diagnostic[] = [];
  for (const { path, scope } of sources) {
    for (const filePath of await skillFiles(path, 3)) {
      try {
        const skill = await readSkill(filePath, scope);
        const earlier = skills.get(skill.name);
        if (earlier) throw new Error(`the name "${skill.name}" is taken by ${earlier.filePath}.`);
        skills.set(skill.name, skill);
      } catch (error) {
        diagnostics.push({ path: filePath, message: error instanceof Error ? error.message : String(error) });
      }
    }
  }
  return { skills: [...skills.values()], diagnostics };
}

async function skillFiles(path: string, depth: number): Promise<string[]> {
  const kind = await stat(path).catch(() => undefined); // missing folders are the rule
  if (kind?.isFile()) return [path];
  if (!kind) return [];
  const entries = await readdir(path, { withFileTypes: true });
  if (entries.some((entry) => entry.name === 'SKILL.md')) return [join(path, 'SKILL.md')];
  if (depth === 0) return [];
  const folders = entries.filter((entry) => !entry.isFile() && !/^\.|^node_modules$/.test(entry.name));
  const names = folders.map((entry) => entry.name).sort();
  return (await Promise.all(names.map((name) => skillFiles(join(path, name), depth - 1)))).flat();
}

async function readSkill(filePath: string, scope: 'user' | 'project'): Promise<Skill> {
  const { frontmatter } = parseFrontmatter((await readRegularFile(filePath)).toString());
  const { name, description } = frontmatter;
  if (typeof name !== 'string' || !name.trim()) throw new Error('the front matter needs a name.');
  if (typeof description !== 'string' || !description.trim()) throw new Error('the front matter needs a description.');
  return {
    name,
    description,
    filePath,
    baseDir: dirname(filePath),
    sourceInfo: { path: filePath, source: 'local', scope, origin: 'folder' },
    disableModelInvocation: frontmatter['disable-model-invocation'] === true,
  };
}
