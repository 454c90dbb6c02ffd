import { cutText } from '../../kernel/text.js';
import { MAX_MISSING, MAX_MISSING_CHARS, MAX_NOTES } from './bundle-format.js';
import { NOTICE } from './notice.js';

/** The explanation with what was left out and why, as far as a bundle has room for it. */
export function bundleNotes(notes: readonly string[]): string {
  const head = `${NOTICE}\n## Export notes`;
  const lines = notes.map((note) => `\n- ${note}`);
  const whole = head + lines.join('');
  if (whole.length <= MAX_NOTES) return whole;
  const kept: string[] = [];
  let room = MAX_NOTES - head.length - `\n- ${leftOut(lines.length)}`.length;
  for (const line of lines) {
    room -= line.length;
    if (room < 0) break;
    kept.push(line);
  }
  return `${head}${kept.join('')}\n- ${leftOut(lines.length - kept.length)}`;
}

/** What the agent will miss, so that its importer can look for it. */
export function missingResources(notes: readonly string[]): string[] {
  const missing = notes.filter((note) => note.startsWith('Missing'));
  const cut = (note: string) => cutText(note, { units: MAX_MISSING_CHARS });
  if (missing.length <= MAX_MISSING) return missing.map(cut);
  const kept = missing.slice(0, MAX_MISSING - 1).map(cut);
  return [...kept, leftOut(missing.length - kept.length)];
}

const leftOut = (count: number): string => `${count} more notes have no room here.`;
