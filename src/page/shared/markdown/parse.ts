import ReactMarkdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { easeEmphasis } from './emphasis.js';

/** A part of a parsed text, as far as it is looked at here. */
export interface Node {
  readonly type: string;
  readonly children?: readonly Node[];
  readonly position?: { readonly start: { readonly line: number } };
  /** Of a list or an item: there are blank lines in it. */
  readonly spread?: boolean;
  readonly ordered?: boolean;
  readonly start?: number | null;
  /** Of an item with a box to tick. */
  readonly checked?: boolean | null;
  /** Of the definition of a link or a note. */
  readonly identifier?: string;
  readonly url?: string;
  readonly title?: string | null;
  readonly value?: string;
}

/** The blocks of a text, parsed by the component that draws all others. */
export function parseMarkdown(text: string): readonly Node[] {
  let blocks: readonly Node[] = [];
  const take = () => (tree: Node) => {
    blocks = tree.children ?? [];
    return { type: 'root', children: [] };
  };
  ReactMarkdown({ children: easeEmphasis(text), remarkPlugins: [remarkGfm, take] });
  return blocks;
}
