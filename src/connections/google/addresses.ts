import { ConnectionReadError } from '../errors.js';

const hosts = { gmail: 'https://gmail.googleapis.com', www: 'https://www.googleapis.com' } as const;

type Query = Readonly<Record<string, string | number | boolean | undefined>>;

/**
 * The address of something at Google. Each part of the path is one name there, whatever a model has written into it.
 * `RURAVO_GOOGLE_API_URL` takes the place of all hosts, for trials.
 */
function address(host: keyof typeof hosts, path: readonly string[], query: Query = {}): URL {
  // A URL resolves these two even when they are encoded.
  if (path.some((name) => name === '.' || name === '..')) throw new ConnectionReadError('not-found');
  const url = new URL(`/${path.map(encodeURIComponent).join('/')}`, process.env.RURAVO_GOOGLE_API_URL || hosts[host]);
  for (const [name, value] of Object.entries(query)) {
    if (value !== undefined) url.searchParams.set(name, String(value));
  }
  return url;
}

export const personAddress = () => address('www', ['oauth2', 'v3', 'userinfo']);
export const gmailAddress = (path: readonly string[], query?: Query) =>
  address('gmail', ['gmail', 'v1', 'users', 'me', ...path], query);
export const calendarAddress = (path: readonly string[], query?: Query) =>
  address('www', ['calendar', 'v3', ...path], query);
export const driveAddress = (path: readonly string[], query?: Query) =>
  address('www', ['drive', 'v3', 'files', ...path], query);
