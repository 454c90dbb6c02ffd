import { Refusal } from '../../contracts/operation.js';

const key = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY|\b(?:sk-|ghp_|github_pat_|xox[a-z]-|xapp-)[\w-]{16}/i;
const assignment = /\b(?:password|api[ _-]?key|access[ _-]?token)\s*[:=]\s*\S/i;

/** Whether something in the text looks like a key itself. */
export const holdsKey = (text: string): boolean => key.test(text);

/** Whether something in the text looks like a key, or is said to be a password. */
export const holdsCredential = (text: string): boolean => holdsKey(text) || assignment.test(text);

/** What an agent remembers goes into every prompt, so no credential may ever get there. */
export function refuseCredentials(...texts: readonly string[]): void {
  if (texts.some(holdsCredential)) {
    throw new Refusal('AGENT_INVALID', 'Do not save credentials in Agent memory.');
  }
}
