import { applyReplacements, type Replacement } from './replace.js';

const CONTEXT = 3;

/** Neighbouring lines that changed, with the index of the first. */
interface Block {
  readonly line: number;
  readonly before: readonly string[];
  readonly after: readonly string[];
}

/** The unified diff that the replacements make; they are in order and don't overlap. */
export function describeReplacements(text: string, replacements: readonly Replacement[]): string {
  const lines = linesOf(text);
  const blocks = changedBlocks(text, replacements);
  const hunks: { start: number; end: number; newStart: number; newEnd: number; body: string[] }[] = [];
  let growth = 0;
  for (const [index, { line, before, after }] of blocks.entries()) {
    let hunk = hunks.at(-1);
    const start = Math.max(0, line - CONTEXT);
    if (!hunk || start > hunk.end) {
      hunk = { start, end: start, newStart: start + growth, newEnd: 0, body: [] };
      hunks.push(hunk);
    }
    const next = line + before.length;
    const end = Math.min(next + CONTEXT, blocks[index + 1]?.line ?? lines.length, lines.length);
    hunk.body.push(
      ...lines.slice(hunk.end, line).map(show(' ')),
      ...before.map(show('-')),
      ...after.map(show('+')),
      ...lines.slice(next, end).map(show(' ')),
    );
    growth += after.length - before.length;
    hunk.end = end;
    hunk.newEnd = end + growth;
  }
  const range = (start: number, end: number) => `${end > start ? start + 1 : start},${end - start}`;
  return hunks
    .flatMap((hunk) => [`@@ -${range(hunk.start, hunk.end)} +${range(hunk.newStart, hunk.newEnd)} @@`, ...hunk.body])
    .join('\n');
}

function changedBlocks(text: string, replacements: readonly Replacement[]): Block[] {
  const blocks: Block[] = [];
  let line = 0;
  let counted = 0;
  for (let index = 0; index < replacements.length; ) {
    const start = text.slice(0, replacements[index]?.start).lastIndexOf('\n') + 1;
    let end = start;
    const inBlock: Replacement[] = [];
    // Replacements that share a line are one change.
    for (let next = replacements[index]; next && (next.start < end || inBlock.length === 0); ) {
      inBlock.push({ ...next, start: next.start - start, end: next.end - start });
      end = text.indexOf('\n', next.end) + 1 || text.length;
      index += 1;
      next = replacements[index];
    }
    line += text.slice(counted, start).split('\n').length - 1;
    counted = start;
    const before = text.slice(start, end);
    blocks.push(trimmed(line, linesOf(before), linesOf(applyReplacements(before, inBlock))));
  }
  return blocks;
}

/** A block without the lines that are the same at both ends. */
function trimmed(line: number, before: readonly string[], after: readonly string[]): Block {
  const shorter = Math.min(before.length, after.length);
  let same = 0;
  while (same < shorter && before[same] === after[same]) same += 1;
  let sameEnd = 0;
  while (sameEnd < shorter - same && before.at(-1 - sameEnd) === after.at(-1 - sameEnd)) sameEnd += 1;
  return {
    line: line + same,
    before: before.slice(same, before.length - sameEnd),
    after: after.slice(same, after.length - sameEnd),
  };
}

/** With their line ends, so that a missing last one is a difference too. */
const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? [];

const show = (sign: string) => (line: string) =>
  sign + (line.endsWith('\n') ? line.replace(/\r?\n$/, '') : `${line}\n\\ No newline at end of file`);
