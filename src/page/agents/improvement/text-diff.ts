import { stripYamlFrontmatter } from '../settings/skill-text.js';

export interface TextDiff {
  kind: 'added' | 'removed' | 'modified';
  addedLines: string[];
  removedLines: string[];
}

const ADDED = 6;
const REMOVED = 4;

/** A few lines that tell what has become of a text. A missing one is null. */
export function summarizeTextDiff(before: string | null, after: string | null): TextDiff {
  const old = linesOf(before);
  const fresh = linesOf(after);
  if (before === null && after !== null) return { kind: 'added', addedLines: fresh.slice(0, ADDED), removedLines: [] };
  if (before !== null && after === null) {
    return { kind: 'removed', addedLines: [], removedLines: old.slice(0, REMOVED) };
  }
  return {
    kind: 'modified',
    addedLines: without(old, fresh).slice(0, ADDED),
    removedLines: without(fresh, old).slice(0, REMOVED),
  };
}

/** The lines that mean something, the head of a skill left out. */
const linesOf = (text: string | null): string[] =>
  stripYamlFrontmatter(text ?? '')
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter((line) => line !== '' && line !== '---' && !line.startsWith('```'));

function without(known: readonly string[], lines: readonly string[]): string[] {
  const others = new Set(known);
  return lines.filter((line) => !others.has(line));
}
