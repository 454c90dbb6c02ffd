import { parseFrontmatter } from '@ulmira/pi-runtime/frontmatter';

export interface SkillMetadata {
  readonly name: string;
  readonly description: string;
}

/** What a skill's file says of itself, as it is written there. `path` names the file in the refusal. */
export function skillMetadata(path: string, text: string): SkillMetadata {
  const refusal = `Skill ${path} requires string name and description frontmatter.`;
  try {
    const { name, description } = parseFrontmatter(text).frontmatter;
    if (isFilled(name) && isFilled(description)) return { name, description };
  } catch (cause) {
    throw new Error(`${refusal} ${cause instanceof Error ? cause.message : cause}`, { cause });
  }
  throw new Error(refusal);
}

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';
