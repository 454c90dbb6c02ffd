import sanitize from 'sanitize-html';
import { unescaped } from './html-text.js';

export interface HtmlLink {
  readonly words: string;
  readonly address: string;
}

const link = /<a href="([^"]*)">([^<]*)/g;

/** Where a page leads to, in its own order and each address once. `base` is the page's own address. */
export function* linksOfHtml(html: string, base: string): Generator<HtmlLink> {
  const seen = new Set([withoutPlace(new URL(base))]);
  const links = sanitize(html, { allowedTags: ['a'], allowedAttributes: { a: ['href'] } });
  for (const [, target = '', words = ''] of links.matchAll(link)) {
    const written = unescaped(target);
    if (!URL.canParse(written, base)) continue;
    const address = withoutPlace(new URL(written, base));
    if (!/^https?:/.test(address) || seen.has(address)) continue;
    seen.add(address);
    yield { words: unescaped(words).replace(/\s+/g, ' ').trim(), address };
  }
}

function withoutPlace(url: URL): string {
  url.hash = '';
  return url.href;
}
