import { MAX_DETAIL_CHARS } from '../contracts/failure.js';
import { cutText, literally } from './text.js';

// The worker shares this file with the host: nothing here may need Node.

const REDACTED = '[REDACTED]';
const OMITTED = '[OMITTED]';
const MAX_DEPTH = 32;
const apiKey = 'api[-_]?key';
const loginToken = '(?:access|refresh)[-_]?token';

const credentialKey = new RegExp(
  `^(?:authorization|cookie|set-cookie|(?:x-)?${apiKey}|${loginToken}|password|secret|signature|thinkingSignature|redactedThinking|thinking|reasoning|reasoning_content|reasoning_details|encrypted_content)$`,
  'i',
);
const privateThought: ReadonlySet<unknown> = new Set(['thinking', 'redacted_thinking', 'reasoning']);

/** What credentials look like in plain text, and pictures, which tell a reader nothing. The order matters. */
const shapes: readonly (readonly [RegExp, string])[] = [
  [/(data:image\/[\w.+-]+;base64,)[\w+/=]+/g, `$1${OMITTED}`],
  [/\bsk-[\w-]{12,}/g, REDACTED],
  [/Bearer\s+[\w.~+/=-]+/gi, `Bearer ${REDACTED}`],
  [/(cookie["']?\s*[=:]\s*)[^\s,;"'{}[\]]+(?:;\s*[^\s,;"'{}[\]]+)+/gi, `$1"${REDACTED}"`],
  [
    new RegExp(
      `((?:authorization|cookie|${apiKey}|password|secret|${loginToken})["']?\\s*[=:]\\s*)` +
        `(?:"(?:\\\\.|[^"\\\\])*"|'[^']*'|(?:Basic\\s+)?[^\\s,;"'{}[\\]]+)`,
      'gi',
    ),
    `$1"${REDACTED}"`,
  ],
];

export interface Evidence {
  data: string;
  truncated: boolean;
}

/**
 * A value as text that may be kept and shown: without credentials, private thoughts or the bytes of pictures, at most
 * `limit` characters.
 */
export function safeEvidence(value: unknown, secrets: Iterable<string> = [], limit = 128_000): Evidence {
  const safe = sanitize(value, { hide: hider(secrets, REDACTED), left: limit }, 0);
  const text = typeof safe === 'string' ? safe : (JSON.stringify(safe) ?? 'null');
  return { data: cutText(text, { units: limit }), truncated: text.length > limit };
}

/** A text as it is, without these secrets: what a model says can repeat one. */
export const hideSecrets = (text: string, secrets: Iterable<string>): string => hider(secrets, REDACTED)(text);

/** One line for the user about a failure. Every known credential goes before the cut, so that none survives in part. */
export function redactDetail(text: string, credentials: Iterable<string> = []): string {
  const line = hider(
    credentials,
    '[redacted]',
  )(text)
    .replace(/\b[sp]k-[\w-]{8,}/g, '[redacted]')
    .replace(/\s+/g, ' ')
    .trim();
  return cutText(line, { units: MAX_DETAIL_CHARS });
}

/** Hides every known secret in a text. */
type Hide = (text: string) => string;

interface Cleaning {
  readonly hide: Hide;
  /** Characters until the cut. What comes behind it is never seen, so a long conversation costs no more than its head. */
  left: number;
}

function sanitize(value: unknown, cleaning: Cleaning, depth: number): unknown {
  if (cleaning.left < 0) return null;
  if (depth > MAX_DEPTH) return '[REDACTED: nested evidence]';
  if (typeof value === 'string') return sanitizeText(value, cleaning, depth);
  if (Array.isArray(value)) return value.map((part) => sanitize(part, cleaning, depth + 1));
  if (typeof value !== 'object' || value === null) return value;
  if (ArrayBuffer.isView(value)) return OMITTED;
  if ('type' in value && privateThought.has(String(value.type))) return { type: value.type, omitted: true };
  const picture = 'data' in value && typeof value.data === 'string' && Object.values(value).some(isImageType);
  return Object.fromEntries(
    Object.entries(value).map(([key, part]) => {
      if (credentialKey.test(key)) return [key, REDACTED];
      return [key, picture && key === 'data' ? OMITTED : sanitize(part, cleaning, depth + 1)];
    }),
  );
}

const isImageType = (part: unknown): boolean => typeof part === 'string' && /^image\/[\w.+-]+$/.test(part);

/** Text that is JSON is cleaned as the value that it stands for; its keys say more than any pattern. */
function sanitizeText(text: string, cleaning: Cleaning, depth: number): string {
  if (/^\s*["'[{]/.test(text)) {
    let parsed: unknown;
    try {
      parsed = JSON.parse(text);
    } catch {
      return scrub(text, cleaning);
    }
    return JSON.stringify(sanitize(parsed, cleaning, depth + 1));
  }
  return scrub(text, cleaning);
}

function scrub(text: string, cleaning: Cleaning): string {
  const clean = shapes.reduce((rest, [shape, safe]) => rest.replace(shape, safe), cleaning.hide(text));
  cleaning.left -= clean.length;
  return clean;
}

/**
 * Looks for all secrets in one pass, which is many times faster than one after the other. Short ones are words like any
 * other and stay.
 */
function hider(secrets: Iterable<string>, safe: string): Hide {
  const known = [...secrets].filter((secret) => secret.length > 5);
  if (known.length === 0) return (text) => text;
  known.sort((left, right) => right.length - left.length); // one can begin with another, whose end would stay
  const any = anyOf(known);
  return (text) => text.replace(any, () => safe);
}

/** Finds each of the texts as it is written; of those that begin alike, the first in the list. */
export const anyOf = (texts: readonly string[]): RegExp => new RegExp(texts.map(literally).join('|'), 'g');
