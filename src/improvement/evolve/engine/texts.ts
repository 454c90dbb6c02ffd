/** Lines that were written for one batch of tasks and help with no other. */
const OVERFITTING_PATTERNS = [/B\d+:/i, /batch \d/i, /\d+\/\d+ at/i, /\d+ claims? lost/i];

export const isOverfitting = (line: string): boolean => OVERFITTING_PATTERNS.some((pattern) => pattern.test(line));

export const linesOf = (text: string): string[] => text.split(/\r?\n/);

/** A skill's text without what it says of itself at its head. */
export function stripFrontmatter(text: string): string {
  const end = text.startsWith('---') ? text.indexOf('---', 3) : -1;
  return end < 0 ? text : text.slice(end + 3);
}
