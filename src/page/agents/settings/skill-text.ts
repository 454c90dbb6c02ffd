import { parse } from 'yaml';

export interface SkillText {
  /** Name and description as the front matter gives them. */
  name: string;
  description: string;
  instructions: string;
}

const head = /^---\r?\n([\s\S]*?\r?\n)?---(\r?\n|$)/;

/** What a text says below the YAML at its head. */
export const stripYamlFrontmatter = (text: string): string => text.replace(head, '').trim();

/** Takes a SKILL.md apart. What stands at its head need not be right for it to be read. */
export function readSkill(text: string): SkillText {
  const [, yaml = ''] = head.exec(text) ?? [];
  const { name, description } = readHead(yaml);
  return {
    name: typeof name === 'string' ? name.trim() : '',
    description: typeof description === 'string' ? description : '',
    instructions: stripYamlFrontmatter(text),
  };
}

function readHead(yaml: string): { name?: unknown; description?: unknown } {
  try {
    return parse(yaml) ?? {};
  } catch {
    return {};
  }
}
