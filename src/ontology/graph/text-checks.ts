import { OntologyError } from '../ontology-error.js';

/** Finds NUL and half characters in JSON, which writes them as numbers. A backslash of the text itself is doubled. */
const broken = /(?<!\\)(?:\\\\)*\\u(?:0000|d[89a-f])/;

/** Refuses what the file could not give back as it was. */
export function checkWhole(value: object): void {
  if (!broken.test(JSON.stringify(value))) return;
  throw new OntologyError('ONTOLOGY_INVALID_INPUT', 'A text holds a NUL character or half a character.');
}

const credentials = [
  /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----/i,
  /\b(?:sk-|ghp_|github_pat_|xox[baprs]-)[\w-]{16}/i,
  /\b(?:password|api[_ -]?key|access[_ -]?token)\s*[:=]\s*\S/i,
];

/**
 * Refuses what looks like it holds a credential. JSON hides some behind its escapes and quotes, so every text is also
 * looked at as it is, line by line, and every key together with its value.
 */
export function checkNoSecrets(value: unknown): void {
  const whole = typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
  for (const text of [whole, ...linesIn(value)]) {
    if (credentials.some((credential) => credential.test(text))) {
      throw new OntologyError(
        'ONTOLOGY_SECRET_REJECTED',
        'Credentials or secret tokens must not be stored in the ontology.',
      );
    }
  }
}

function* linesIn(value: unknown): Generator<string> {
  if (typeof value === 'string') yield* value.split(/[\r\n]+/);
  if (typeof value !== 'object' || value === null) return;
  for (const [key, part] of Object.entries(value)) {
    if (!Array.isArray(value)) yield* linesIn(`${key}: ${told(part)}`);
    yield* linesIn(part);
  }
}

/** What can be a secret behind a key that says so. */
const told = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || Array.isArray(value) ? String(value).trimStart() : '';
