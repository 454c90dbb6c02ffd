import { parse } from 'yaml';
import { cutText } from '../../kernel/text.js';
import { shortHash } from './keys.js';

/** A name that a skill may have, made of whatever the source is called. */
export function sanitizeSkillName(raw: string, fallback = 'reference-skill'): string {
  return plainName(raw, 80) || `${fallback}-${shortHash(raw, 8)}`;
}

/** Small letters, digits, "_" and "-"; empty when nothing of the text is left. */
export const plainName = (raw: string, limit: number): string =>
  raw
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+|(?<!-)-+$/g, '')
    .slice(0, limit);

/** A name as front matter says it; "2024" and "true" would be read as something else without quotes. */
export const nameLine = (name: string): string => `name: ${parse(name) === name ? name : JSON.stringify(name)}`;

export const descriptionLine = (description: string): string => `description: ${escapeYamlScalar(description)}`;

/** One line in double quotes, as YAML and JSON both read it. */
const escapeYamlScalar = (text: string): string =>
  JSON.stringify(cutText(text.replace(/\s+/g, ' ').trim(), { units: 280 }));
