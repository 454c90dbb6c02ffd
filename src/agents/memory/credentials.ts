import { AgentStoreError } from '../../kernel/errors.js';

const credential = new RegExp(
  [
    '-----BEGIN [A-Z0-9 ]*PRIVATE KEY',
    '\\b(?:sk-|ghp_|github_pat_|xox[a-z]-|xapp-)[\\w-]{16}',
    '\\b(?:password|api[ _-]?key|access[ _-]?token)\\s*[:=]\\s*\\S',
  ].join('|'),
  'i',
);

export const holdsCredential = (text: string): boolean => credential.test(text);

/** What an agent remembers goes into every prompt, so no credential may ever get there. */
export function refuseCredentials(...texts: readonly string[]): void {
  if (texts.some(holdsCredential)) {
    throw new AgentStoreError('AGENT_INVALID', 'Do not save credentials in Agent memory.');
  }
}
