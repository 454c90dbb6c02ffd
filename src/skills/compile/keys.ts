import { sha256 } from '../../kernel/json.js';
import type { NavigationNames, NavigationOptions } from './nav-document.js';

export const shortHash = (text: string, length = 12): string => sha256(text).slice(0, length);

/** Begins the ids of everything that is made from one source. */
export function sourceNavPrefix(sourceId: string): string {
  const key = sourceId.toLowerCase().replace(/[^a-z0-9]/g, '');
  return `src-${key.slice(0, 12) || shortHash(sourceId)}`;
}

/** A key that can be read, where the text allows it. */
export function slugKey(text: string, prefix = 'doc'): string {
  const key = text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  return key && key.length <= 49 ? key : `${prefix}-${shortHash(text)}`;
}

interface DefaultNames {
  readonly rootId: string;
  readonly sectionPrefix: string;
  readonly title: string;
}

export function navigationNames(
  { rootId, rootTitle, sectionPrefix, sourceId, title }: NavigationOptions,
  otherwise: DefaultNames,
): NavigationNames {
  const source = sourceId && sourceNavPrefix(sourceId);
  return {
    rootId: rootId ?? (source ? `${source}-index` : otherwise.rootId),
    rootTitle: rootTitle ?? `${title ?? otherwise.title} — section map`,
    sectionPrefix: sectionPrefix ?? (source ? `${source}-section` : otherwise.sectionPrefix),
  };
}

/** Names for a reference that has no other: they follow from its text. */
export function namesFromText(stem: string, title: string, text: string): DefaultNames {
  const key = `${stem}-${shortHash(text, 8)}`;
  return { rootId: `${key}-index`, sectionPrefix: `${key}-section`, title };
}
