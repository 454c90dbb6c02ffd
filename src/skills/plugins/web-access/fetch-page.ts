import { proxiedFetch } from '@ulmira/pi-runtime';
import { linksOfHtml } from '../../../formats/html-links.js';
import { textOfHtml } from '../../../formats/html-text.js';
import { FetchError, type FetchedResponse, fetchWhole, textOf } from '../../../kernel/fetch.js';
import { cutText } from '../../../kernel/text.js';
import { publicAddress, publicLookup } from './public-address.js';

const TIMEOUT_MS = 30_000;
const MAX_BYTES = 5 * 2 ** 20;
const MAX_CHARS = 30_000;
const MAX_LINKS_CHARS = 8_000;
/** Links are looked for in this much of a page: some are made to take long. */
const MAX_LINKED_CHARS = 2 ** 20;
const MAX_REDIRECTS = 5;

/** The text of a page. Whatever keeps it from being read is told by name. */
export async function fetchPage(address: string, signal?: AbortSignal): Promise<string> {
  const { url, response } = await follow(address, signal);
  if (response.status < 200 || response.status > 299) {
    throw new Error(`${url.href} answered with the status ${response.status}.`);
  }
  const [type = ''] = (response.headers.get('content-type') ?? 'text/plain').split(';');
  if (!/^text\/|[/+](?:json|xml|javascript)$/i.test(type.trim()))
    throw new Error(`${url.href} is ${type}, which is no text.`);
  const body = textOf(response);
  const isHtml = /html/i.test(type);
  const text = isHtml ? textOfHtml(body) : body;
  const links = isHtml ? listOfLinks(body, url) : '';
  if (text.length <= MAX_CHARS) return text + links;
  return `${cutText(text, { units: MAX_CHARS })}\n\n[Cut: the page has ${text.length} characters.]${links}`;
}

/** Where a page leads: without this list, whoever reads its text would have to guess. */
function listOfLinks(html: string, { href }: URL): string {
  let list = '';
  for (const { words, address } of linksOfHtml(html.slice(0, MAX_LINKED_CHARS), href)) {
    const line = `\n- ${cutText(words, { units: 100 })} ${address}`;
    if (list.length + line.length > MAX_LINKS_CHARS) return `\n\nLinks, the first ones:${list}`;
    list += line;
  }
  return list && `\n\nLinks:${list}`;
}

/** Each address on the way is judged like the first. */
async function follow(address: string, signal?: AbortSignal): Promise<{ url: URL; response: FetchedResponse }> {
  const fetch = (url: string, init: RequestInit) => proxiedFetch(url, init, publicLookup);
  let next = address;
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const url = publicAddress(next);
    const request = { timeoutMs: TIMEOUT_MS, maxBytes: MAX_BYTES, signal, fetch };
    try {
      return { url, response: await fetchWhole(url, request) };
    } catch (error) {
      const [location] = error instanceof FetchError && error.code === 'redirect' ? error.parameters : [];
      if (location === undefined)
        throw new Error(`${url.href} cannot be read: ${error instanceof Error ? error.message : error}`);
      next = new URL(location, url).href;
    }
  }
  throw new Error(`${address} leads from one redirect to the next.`);
}
