import { parseDocument, visit } from 'yaml';

export interface MarkdownFile {
  readonly frontmatter: Readonly<Record<string, unknown>>;
  readonly body: string;
}

/** Twice as much YAML can take four times as long, and strangers write it. */
const MAX_CHARS = 16_384;

const HEAD = /^---\r?\n(?:([\s\S]*?)\r?\n)??---(?:\r?\n|$)/;

/** Reads a Markdown text that may begin with YAML between two lines "---". Wrong YAML throws, naming the line. */
export function parseFrontmatter(markdown: string): MarkdownFile {
  const text = markdown.replace(/^\uFEFF/, '');
  const head = HEAD.exec(text);
  if (!head) return { frontmatter: {}, body: text };

  const yaml = head[1] ?? '';
  const refuse = (offset: number, problem: string): never => {
    const line = yaml.slice(0, offset).split('\n').length + 1; // the opening "---" is line 1
    throw new Error(`Front matter, line ${line}: ${problem}`);
  };
  if (yaml.length > MAX_CHARS) refuse(0, 'more than 16 KiB.');
  const document = parseDocument(yaml, { prettyErrors: false });
  const [error] = document.errors;
  if (error?.code === 'BLOCK_AS_IMPLICIT_KEY') refuse(error.pos[0], 'a value that contains ": " needs quotes.');
  if (error) refuse(error.pos[0], `${error.message}.`);
  // A few aliases of aliases unfold into gigabytes, and no front matter needs them.
  visit(document, { Alias: (_key, alias) => refuse(alias.range?.[0] ?? 0, 'aliases are not supported.') });

  const frontmatter: unknown = document.toJS() ?? {};
  if (typeof frontmatter !== 'object' || Array.isArray(frontmatter)) refuse(0, 'expected lines like "name: value".');
  return { frontmatter: frontmatter as Record<string, unknown>, body: text.slice(head[0].length) };
}
