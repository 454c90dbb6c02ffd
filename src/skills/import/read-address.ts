import { FetchError, fetchWhole, textOf } from '../../kernel/fetch.js';
import { MAX_SKILL_BYTES } from '../limits.js';

const TIMEOUT_MS = 15_000;

/** What stands at an address of the public web. */
export async function readAddress(address: string, signal?: AbortSignal): Promise<Uint8Array> {
  const url = new URL(address);
  if (url.protocol !== 'https:' || url.username || url.password) {
    throw new Error(
      'Use a public HTTPS SKILL.md or documentation URL, a cli:<executable> source, or an absolute local path.',
    );
  }
  const response = await fetchWhole(rawFile(url), { timeoutMs: TIMEOUT_MS, maxBytes: MAX_SKILL_BYTES, signal }).catch(
    (error) => {
      throw error instanceof FetchError && error.code === 'too-large' ? new Error('Skill exceeds 4 MiB.') : error;
    },
  );
  if (response.status < 200 || response.status > 299 || response.body.length === 0) {
    throw new Error('Could not fetch the skill or document. Use a public HTTPS URL or a local path.');
  }
  return Buffer.from(textOf(response));
}

/** The file itself, where the address is that of a page about it. */
function rawFile(url: URL): URL {
  if (url.hostname !== 'github.com' || !url.pathname.includes('/blob/')) return url;
  const raw = new URL(url);
  raw.hostname = 'raw.githubusercontent.com';
  raw.pathname = url.pathname.replace('/blob/', '/');
  return raw;
}
