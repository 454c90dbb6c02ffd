import { parse } from 'yaml';

export interface SkillText {
  /** Both as the front matter gives them. */
  name: string;
  description: string;
  instructions: string;
}

/** Takes a SKILL.md apart. What stands at its head need not be right for it to be read. */
export function readSkill(text: string): SkillText {
  const [head = '', yaml = ''] = /^---\r?\n([\s\S]*?\r?\n)?---(\r?\n|$)/.exec(text) ?? [];
  const { name, description } = readHead(yaml);
  return {
    name: typeof name === 'string' ? name.trim() : '',
    description: typeof description === 'string' ? description : '',
    instructions: text.slice(head.length).trim(),
  };
}

function readHead(yaml: string): { name?: unknown; description?: unknown } {
  try {
    return parse(yaml) ?? {};
  } catch {
    return {};
  }
}
