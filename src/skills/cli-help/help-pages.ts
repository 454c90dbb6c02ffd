import { sha256 } from '../../kernel/json.js';
import { cutText } from '../../kernel/text.js';
import { buildCliHelpNavigation, GAP_PREFIX } from '../compile/cli-navigation.js';
import { partLine } from '../compile/leaf-documents.js';
import { MAX_TITLE_CHARS, type SourceDocument } from '../compile/nav-document.js';

const PART_CHARS = 1_800;

/** What a program says of itself, or of the command that `path` leads to. */
export interface HelpPage {
  readonly path: readonly string[];
  readonly text: string;
}

/** The help of a program as documents that are small enough to read, with a map of them and a list of what is missing. */
export function helpDocuments(pages: readonly HelpPage[], gaps: readonly string[]): SourceDocument[] {
  const missing = gaps.length > 0 ? inParts(gaps.join('\n')) : [];
  const documents = [
    ...pages.flatMap(partsOf),
    ...missing.map((content, index) => {
      return { id: `${GAP_PREFIX}${index + 1}`, title: `Help coverage gaps ${index + 1}`, content };
    }),
  ];
  return buildCliHelpNavigation(documents).map(({ id, title, level, content }) => ({ id, title, level, content }));
}

export function inParts(text: string): string[] {
  const parts: string[] = [];
  for (let start = 0; start < text.length; start += parts.at(-1)?.length ?? 0) {
    parts.push(cutText(text, { units: PART_CHARS }, start));
  }
  return parts;
}

function partsOf({ path, text }: HelpPage): SourceDocument[] {
  const name = path.join(' ') || 'Root commands and global options';
  const id = `cli-help-${sha256(JSON.stringify(path)).slice(0, 16)}`;
  return inParts(text).map((content, index, parts) => {
    const part = `${index + 1}/${parts.length}`;
    return {
      id: `${id}-${index + 1}`,
      title: cutText(`${name} (${part})`, { units: MAX_TITLE_CHARS }),
      content: [
        `# ${name}`,
        `Help invocation: ${JSON.stringify([...path, '--help'])}`,
        partLine(part, `${id}-1`, 'cli-help-index', 'command'),
        content,
      ].join('\n\n'),
    };
  });
}
