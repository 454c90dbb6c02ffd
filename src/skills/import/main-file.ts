import { skillMetadata } from '../../formats/skill-metadata.js';
import { descriptionLine, nameLine, plainName } from '../compile/skill-name.js';

/** What "SKILL.md" says of the skill. */
export const mainMetadata = (text: string) => skillMetadata('SKILL.md', text);

/** "SKILL.md" with the name that the user wants; as it is when nothing of that name can be used. */
export function renamed(text: string, wanted: string): string {
  const name = plainName(wanted, 64);
  return name ? withField(text, 'name', nameLine(name)) : text;
}

export const redescribed = (text: string, description: string): string =>
  withField(text, 'description', descriptionLine(description));

/**
 * Puts `line` in the place of a field of the front matter, with all lines over which its value goes on. A text without
 * that field stays as it is.
 */
function withField(text: string, key: string, line: string): string {
  const [head] = /^---\r?\n[\s\S]*?\n---(?=\r?\n|$)/.exec(text) ?? [];
  if (head === undefined) return text;
  const field = new RegExp(`^${key}[ \\t]*:[^\\r\\n]*(?:(?:\\r?\\n[ \\t]*)*\\r?\\n[ \\t]+[^\\s][^\\r\\n]*)*`, 'm');
  return head.replace(field, () => line) + text.slice(head.length);
}
