import { isTooDeep } from './depth.js';
import { type Node, parseMarkdown } from './parse.js';
import { finishBlock } from './unfinished.js';

/** What is drawn as one. A list or a table comes in parts, each with some of its items or rows. */
export type Block = readonly Node[];

/** What was parsed of a text, and need not be again. */
interface Known {
  /** Whole lines. */
  readonly lines: string;
  /** Where in `lines` the open part begins, which may still change. */
  readonly start: number;
  /** All blocks before the open part. */
  readonly finished: readonly Block[];
  /** The finished parts of the list or table to which the open part belongs. */
  readonly begun: Block;
  /** The first lines of the table to which the open part belongs: without them, a row is none. */
  readonly head: string;
  /** Of all links, wherever in the text they are used. */
  readonly definitions: readonly Node[];
  /** How many of the `definitions` stand before the open part. */
  readonly linksAbove: number;
}

const nothing: Known = { lines: '', start: 0, finished: [], begun: [], head: '', definitions: [], linksAbove: 0 };

/**
 * The blocks of a text that grows. What no further word can change keeps its objects: all but the last block, and of
 * that one all but its last item or row.
 */
export class GrowingText {
  #known = nothing;

  get definitions(): readonly Node[] {
    return this.#known.definitions;
  }

  read(grown: string, isGrowing: boolean): readonly Block[] {
    const text = grown.replace(/\r\n?/g, '\n');
    const lines = isGrowing ? text.slice(0, text.lastIndexOf('\n') + 1) : text;
    if (!lines.startsWith(this.#known.lines.trimEnd())) this.#known = nothing;
    if (lines !== this.#known.lines) this.#known = learn(this.#known, lines) ?? learn(nothing, lines) ?? nothing;

    const { start, finished, begun, head, definitions } = this.#known;
    const rest = head + text.slice(start);
    if (isTooDeep(rest)) return [...finished, begun, [{ type: 'unread', value: rest }]];
    const { nodes } = parse(isGrowing ? finishBlock(rest) : rest, definitions);
    // Notes are numbered in the order of their use, and stand below everything else.
    if (start === 0 && nodes.some(holdsNote)) return [[{ type: 'root', children: nodes }]];
    return [...finished, ...joined(begun, nodes)];
  }
}

/** Undefined when the new lines change what the links above them lead to. */
function learn(known: Known, lines: string): Known | undefined {
  const { start, finished, head } = known;
  const rest = head + lines.slice(start);
  if (isTooDeep(rest)) return { ...known, lines };
  const isWhole = start === 0;
  const { nodes, startOf } = parse(rest, isWhole ? [] : known.definitions);
  if (nodes.some(holdsNote)) return isWhole ? { ...nothing, lines } : undefined;
  const links = [...known.definitions.slice(0, known.linksAbove), ...nodes.flatMap(definitionsIn)];
  if (!isWhole && !isSame(links, known.definitions)) return undefined;
  const definitions = isWhole ? links : known.definitions;

  const [before, last] = [nodes.at(-2), nodes.at(-1)];
  if (!last) return { ...known, lines, definitions };
  const { type, children = [] } = last;
  const begun = before ? [] : [...known.begun];
  const isLong = children.length > (parted[type] ?? Number.POSITIVE_INFINITY);
  if (isLong) begun.push({ ...last, children: children.slice(0, -1) });
  const open = (begun.length && children.at(-1)) || last;
  // After an indented code or a definition, the parser takes some beginnings for mere text.
  const isBound = open === last && before && /^(?: {4}|\t| *\[)/.test(rest.slice(startOf(before)));
  if (isBound) return { ...known, lines, definitions };
  return {
    lines,
    start: start + startOf(open) - head.length,
    finished: before ? [...finished, ...joined(known.begun, nodes.slice(0, -1))] : finished,
    begun,
    head: begun.length && type === 'table' ? firstLines(rest.slice(startOf(last))) : '',
    definitions,
    linksAbove: links.length - definitionsIn(open).length,
  };
}

/** How many items or rows belong together at least; the first row of a table is its head. */
const parted: Readonly<Record<string, number>> = { list: 1, table: 2 };

/** The blocks of a part of a text, and where in it a node begins. */
function parse(text: string, definitions: readonly Node[]) {
  // A link is none without its definition. The address is looked up when it is drawn.
  const links = definitions.map(({ identifier }) => `[${identifier}]: x\n`).join('');
  const nodes = parseMarkdown(`${links}\n${text}`).slice(definitions.length);
  const startOf = ({ position }: Node): number => {
    const before = (position?.start.line ?? 0) - definitions.length - 2;
    return text.split('\n', before).reduce((length, line) => length + line.length + 1, 0);
  };
  return { nodes, startOf };
}

/** The first of the blocks goes on with what was begun. */
function joined(begun: Block, [first, ...others]: readonly Node[]): Block[] {
  const block = first ? [...begun, first] : begun;
  return [...(block.length ? [block] : []), ...others.map((node) => [node])];
}

const firstLines = (table: string): string => `${table.split('\n', 2).join('\n')}\n`;

const holdsNote = ({ type, children = [] }: Node): boolean => type === 'footnoteDefinition' || children.some(holdsNote);

const definitionsIn = (node: Node): readonly Node[] =>
  node.type === 'definition' ? [node] : (node.children ?? []).flatMap(definitionsIn);

const isSame = (links: readonly Node[], others: readonly Node[]): boolean => textOf(links) === textOf(others);

const textOf = (links: readonly Node[]): string =>
  JSON.stringify(links.map(({ identifier, url, title }) => [identifier, url, title]));
