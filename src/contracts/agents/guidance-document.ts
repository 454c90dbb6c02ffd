import { type Document, isMap, parseDocument, visit } from 'yaml';
import { z } from 'zod';
import { hasRepeats } from '../identifiers.js';
import { jsonBytes } from '../request.js';
import { trimmedText } from '../text.js';
import { GuidanceGroupSchema, GuidanceItemSchema } from './guidance.js';

const CategorySchema = z.strictObject({
  icon: GuidanceGroupSchema.shape.icon.default('message-square'),
  items: z
    .array(GuidanceItemSchema.omit({ icon: true }).partial({ id: true }))
    .min(1)
    .max(24),
});
/** Pairs, not a record: a category may be called `__proto__`. */
const MenuSchema = z.array(z.tuple([trimmedText(1, 160), CategorySchema]));

/** Reads the sample prompts of an agent from YAML: category titles, each with an icon and its prompts. */
export function parseGuidance(source: string): GuidanceGroupSchema[] {
  if (source.length > 65_536) throw new Error('Prompt YAML is too large.');
  const document = parseDocument(source, { uniqueKeys: false, logLevel: 'error' });
  if (document.errors.length > 0 || repeatsKey(document)) throw new Error('Invalid prompt YAML.');
  const content = document.toJS({ maxAliasCount: 0 }); // throws at the first alias
  const menu = MenuSchema.parse(isMap(document.contents) ? Object.entries(content) : undefined);

  const groups = menu.map(([title, { icon, items }]) => ({
    title,
    icon,
    items: items.map(({ id, ...sample }) => ({ id: id ?? promptId(sample.prompt), ...sample, icon })),
  }));
  const ids = groups.flatMap(({ items }) => items.map(({ id }) => id));
  if (groups.length > 8 || ids.length > 24 || hasRepeats(ids)) {
    throw new Error('Use at most 8 categories and 24 prompts, with unique IDs.');
  }
  if (jsonBytes(groups) > 6_800) throw new Error('Prompt content exceeds the guidance response budget.');
  return groups;
}

/**
 * The parser's own test compares each key with all others, which takes seconds for a file of short lines, and would
 * let `1` and `"1"` pass, of which only one remains.
 */
function repeatsKey(document: Document): boolean {
  let repeated = false;
  visit(document, {
    Map(_, { items }) {
      if (new Set(items.map(({ key }) => String(key))).size === items.length) return;
      repeated = true;
      return visit.BREAK;
    },
  });
  return repeated;
}

/** FNV-1a over code points, so that a prompt without an id has the same one everywhere. */
export function promptId(prompt: string): string {
  let hash = 2_166_136_261;
  for (const character of prompt) hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 16_777_619);
  return `prompt-${(hash >>> 0).toString(16)}`;
}

/** The ids of the two prompts that were sent most; among equals the first in the menu. */
export function rankPrompts(
  groups: readonly GuidanceGroupSchema[],
  counts: Readonly<Record<string, number>> = {},
): string[] {
  const count = (id: string) => (Object.hasOwn(counts, id) ? (counts[id] ?? 0) : 0);
  return groups
    .flatMap(({ items }) => items.map(({ id }) => id))
    .sort((left, right) => count(right) - count(left))
    .slice(0, 2);
}
