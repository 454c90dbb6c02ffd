export interface ComparedLine {
  change: 'same' | 'added' | 'removed';
  text: string;
}

/** Texts that differ in more than this have little in common, and finding it would hold up the page. */
const MAX_PAIRS = 4_000_000;
const CONTEXT_LINES = 3;

/** What became of each line, with the removed ones before those that stand in their place. */
export function compareLines(before: string, after: string): ComparedLine[] {
  const old = linesOf(before);
  const fresh = linesOf(after);
  const shorter = Math.min(old.length, fresh.length);
  let head = 0;
  while (head < shorter && old[head] === fresh[head]) head++;
  let tail = 0;
  while (tail < shorter - head && old.at(-1 - tail) === fresh.at(-1 - tail)) tail++;
  return [
    ...marked('same', old.slice(0, head)),
    ...changesOf(old.slice(head, old.length - tail), fresh.slice(head, fresh.length - tail)),
    ...marked('same', old.slice(old.length - tail)),
  ];
}

const linesOf = (text: string) => (text ? text.replace(/\r?\n$/, '').split(/\r?\n/) : []);
const marked = (change: ComparedLine['change'], lines: string[]) => lines.map((text) => ({ change, text }));

/** Keeps the longest row of lines that both have. */
function changesOf(old: string[], fresh: string[]): ComparedLine[] {
  const width = fresh.length + 1;
  if (old.length * width > MAX_PAIRS) return [...marked('removed', old), ...marked('added', fresh)];
  const common = new Uint16Array((old.length + 1) * width); // of what is left from here on
  const at = (i: number, j: number) => common[i * width + j] ?? 0;
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = fresh.length - 1; j >= 0; j--) {
      common[i * width + j] = old[i] === fresh[j] ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1));
    }
  }
  const lines: ComparedLine[] = [];
  for (let i = 0, j = 0; i < old.length || j < fresh.length; ) {
    const [gone = '', come = ''] = [old[i], fresh[j]];
    if (i < old.length && j < fresh.length && gone === come) {
      lines.push({ change: 'same', text: gone });
      i++;
      j++;
    } else if (i < old.length && (j === fresh.length || at(i + 1, j) >= at(i, j + 1))) {
      lines.push({ change: 'removed', text: gone });
      i++;
    } else {
      lines.push({ change: 'added', text: come });
      j++;
    }
  }
  return lines;
}

/** Leaves out what is far from any change: in its place stands how many lines that were. */
export function foldLines(lines: readonly ComparedLine[]): (ComparedLine | number)[] {
  const near = new Set<number>();
  lines.forEach(({ change }, index) => {
    if (change === 'same') return;
    for (let n = index - CONTEXT_LINES; n <= index + CONTEXT_LINES; n++) near.add(n);
  });
  const folded: (ComparedLine | number)[] = [];
  lines.forEach((line, index) => {
    const last = folded.at(-1);
    if (near.has(index)) folded.push(line);
    else if (typeof last === 'number') folded[folded.length - 1] = last + 1;
    else folded.push(1);
  });
  return folded;
}
