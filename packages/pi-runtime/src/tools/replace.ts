export interface Edit {
  readonly oldText: string;
  readonly newText: string;
}

/** A piece of the text, from `start` up to `end`, and what stands there afterwards. */
export interface Replacement {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/**
 * Finds the one place of each edit in the text as it is now. Line ends don't matter for finding, and new text gets
 * those of the file. Throws, in words from which a model can correct the call, when any edit has no clear place.
 */
export function findReplacements(text: string, edits: readonly Edit[]): Replacement[] {
  const lineEnd = /\r?\n/.exec(text)?.[0] ?? '\n';
  const plain = text.replaceAll('\r\n', '\n');
  const returns: number[] = [];
  for (let at = text.indexOf('\r\n'); at >= 0; at = text.indexOf('\r\n', at + 2)) returns.push(at - returns.length);
  /** Where a place in the text without carriage returns stands in the real one. */
  const real = (position: number) => {
    const before = returns.findIndex((at) => at >= position);
    return position + (before < 0 ? returns.length : before);
  };

  const replacements = edits
    .map((edit, index) => {
      const name = edits.length > 1 ? `edits[${index}].oldText` : 'oldText';
      const wanted = edit.oldText.replaceAll('\r\n', '\n');
      const start = findOnce(plain, wanted, name);
      const newText = edit.newText.replaceAll('\r\n', '\n').replaceAll('\n', lineEnd);
      return { start: real(start), end: real(start + wanted.length), text: newText };
    })
    .sort((one, other) => one.start - other.start);
  for (const [index, { start }] of replacements.entries()) {
    const before = replacements[index - 1];
    if (before && start < before.end) throw new Error('Two edits overlap. Make one edit of them.');
  }
  return replacements;
}

export function applyReplacements(text: string, replacements: readonly Replacement[]): string {
  let result = '';
  let position = 0;
  for (const { start, end, text: newText } of replacements) {
    result += text.slice(position, start) + newText;
    position = end;
  }
  return result + text.slice(position);
}

function findOnce(text: string, wanted: string, name: string): number {
  if (wanted === '')
    throw new Error(`${name} is empty. To add text, name the text beside it; to fill a file, use write.`);
  const places: number[] = [];
  for (let at = text.indexOf(wanted); at >= 0 && places.length < 10; at = text.indexOf(wanted, at + 1)) places.push(at);
  const [place] = places;
  if (place === undefined) throw new Error(`${name} was not found${nearMiss(text, wanted)}`);
  if (places.length > 1) {
    const lines = [...new Set(places.map((at) => lineAt(text, at)))].join(', ');
    const count = places.length < 10 ? places.length : 'at least 10';
    throw new Error(`${name} stands in the file ${count} times (lines ${lines}). Include more of the text around it.`);
  }
  return place;
}

const lineAt = (text: string, position: number) => text.slice(0, position).split('\n').length;

const EXACT = '. It must match the file exactly: read the place again.';

/** Models retype white space, quotes and dashes; the place they meant is then easy to show. */
function nearMiss(text: string, wanted: string): string {
  const simple = (line: string) =>
    line
      .replace(/[‘’‚‛]/g, "'")
      .replace(/[“”„‟]/g, '"')
      .replace(/[‐‑‒–—−]/g, '-')
      .replace(/\s+/g, ' ')
      .trim();
  if (text.length > 1_000_000) return EXACT; // not worth the time
  const simpleText = text.split('\n').map(simple).join('\n');
  const simpleWanted = wanted.split('\n').map(simple).join('\n').trim();
  const at = simpleWanted ? simpleText.indexOf(simpleWanted) : -1;
  if (at < 0) return EXACT;
  const line = lineAt(simpleText, at);
  const found = text.split('\n').slice(line - 1, line - 1 + simpleWanted.split('\n').length);
  return `, but line ${line} differs only in white space, quotes or dashes. The file says:\n${found.join('\n')}`;
}
