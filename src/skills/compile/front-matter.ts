import { parse } from 'yaml';

/** More is no head, but YAML that a stranger wrote to take a long time. */
const MAX_HEAD_CHARS = 16_384;

export interface DocumentText {
  readonly name?: string;
  readonly description?: string;
  readonly body: string;
}

/** What a text says of itself before it begins. Lines between "---" that are no YAML fields belong to the text. */
export function readFrontMatter(text: string): DocumentText {
  const [head, yaml = ''] = /^---\r?\n(?:([\s\S]*?)\r?\n)??---\r?\n/.exec(text) ?? [];
  const fields = head === undefined || yaml.length > MAX_HEAD_CHARS ? undefined : fieldsOf(yaml);
  if (head === undefined || fields === undefined) return { body: text };
  return { name: filled(fields.name), description: filled(fields.description), body: text.slice(head.length) };
}

function fieldsOf(yaml: string): { readonly name?: unknown; readonly description?: unknown } | undefined {
  try {
    const value: unknown = parse(yaml);
    return typeof value === 'object' && value !== null ? value : undefined;
  } catch {
    return undefined;
  }
}

const filled = (value: unknown): string | undefined => (typeof value === 'string' && value.trim()) || undefined;
