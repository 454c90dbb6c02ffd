import { join, relative, sep } from 'node:path';
import type { RE2JS } from 're2js';
import { readRegularFile } from '../regular-file.js';
import { projectFolders } from '../resources/project.js';
import { compileGlob } from './glob.js';

interface Rule {
  readonly expression: RE2JS;
  readonly keeps: boolean;
  readonly foldersOnly: boolean;
}

/** What the .gitignore files of a folder, and of those above it in the project, leave out. */
export class IgnoreRules {
  private constructor(
    private readonly folder: string,
    private readonly rules: readonly Rule[],
    private readonly above?: IgnoreRules,
  ) {}

  static async of(folder: string): Promise<IgnoreRules> {
    let rules = new IgnoreRules(folder, []);
    for (const each of await projectFolders(folder)) rules = await rules.below(each);
    return rules;
  }

  /** These rules with those of a folder further down. */
  async below(folder: string): Promise<IgnoreRules> {
    const text = await readRegularFile(join(folder, '.gitignore')).catch(() => ''); // most folders have none
    const rules = text.toString().split(/\r?\n/).flatMap(parseRule);
    return rules.length > 0 ? new IgnoreRules(folder, rules, this) : this;
  }

  /** The last rule that speaks of a path decides, and the nearest file before those above. */
  ignores(path: string, isFolder: boolean): boolean {
    const inside = relative(this.folder, path).split(sep).join('/');
    const rule = this.rules.findLast((each) => (isFolder || !each.foldersOnly) && each.expression.testExact(inside));
    return rule ? !rule.keeps : (this.above?.ignores(path, isFolder) ?? false);
  }
}

function parseRule(line: string): Rule[] {
  const [, exclamation, pattern = '', slash] = /^(!?)(.*?)(\/?)$/.exec(line.replace(/(?<!\\)\s+$/, '')) ?? [];
  if (!pattern || line.startsWith('#')) return [];
  const inAnyFolder = pattern.includes('/') ? '' : '**/';
  try {
    const expression = compileGlob(inAnyFolder + pattern.replace(/^\//, ''), { braces: false });
    return [{ expression, keeps: exclamation === '!', foldersOnly: slash === '/' }];
  } catch {
    return []; // git passes over patterns that it can't read, too
  }
}
